import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import type { TestService, TestUser } from '../../../service/testing';
import { pdfWithSlowPages } from '../../samples/pdfs';

/** Of each kind and account. */
const DOCUMENTS = 12;

/** Gives the attackers small documents that take as much time or memory as they get, in a team as well. */
export async function addGreedyDocuments(
  service: TestService,
  attackers: TestUser[],
  team: string,
): Promise<void> {
  const greedy = {
    'film.mp4': hugeFrames(),
    'pages.pdf': pdfWithSlowPages(5000),
    'print.png': await densePrint(),
  };
  const { files, folders } = service.store;
  for (const { mainFolder, tickets } of attackers) {
    for (let number = 0; number < DOCUMENTS; number += 1) {
      for (const [name, content] of Object.entries(greedy)) {
        const mark = `${tickets.uin} ${number} `;
        const own = Buffer.concat([content, Buffer.from(mark)]);
        const file = service.addFile(mainFolder, mark + name, own);
        files.copy(file, folders.byKey(team)!, file.name, tickets.uin);
      }
    }
  }
}

/** Asks for all that readers make of the account's documents. */
export async function askForReadings({ command, mainFolder }: TestUser): Promise<void> {
  const { dir_list } = await command('DiskDirBatchList', { dir_list: [{ dir_key: mainFolder }] });
  const wishes = dir_list![0]!.file_list!.map((file) =>
    file.filename!.endsWith('.pdf')
      ? command('PdfConvertOffice', { file_item: file })
      : fetch(`${file.ext_info!.thumb_url}?size=256`),
  );
  const searches = [8, 9, 10].map((type) => command('FileSearchbyKeyWord', { keyword: 'a', type }));
  await Promise.allSettled([...wishes, ...searches]);
}

/** None of its frames can be dropped before the last one is read. */
function hugeFrames(): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'film-'));
  const film = join(folder, 'film.mp4');
  const source = ['-f', 'lavfi', '-i', 'color=size=8192x4608', '-frames:v', '25'];
  const coding = ['-c:v', 'libx264', '-pix_fmt', 'yuv444p10le', '-preset', 'ultrafast'];
  try {
    execFileSync('ffmpeg', ['-v', 'error', ...source, ...coding, '-x264-params', 'ref=16', film]);
    return readFileSync(film);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Letters without sense, each of which is looked at for long. */
function densePrint(): Promise<Buffer> {
  const letter = () => String.fromCharCode(0x4e00 + Math.random() * 5000);
  const line = () => Array.from({ length: 130 }, letter).join('');
  const text = Array.from({ length: 130 }, line).join('\n');
  return sharp({ text: { text, font: 'Noto Sans CJK SC 6', dpi: 150 } })
    .negate()
    .png()
    .toBuffer();
}
