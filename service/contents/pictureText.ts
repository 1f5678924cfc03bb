import { execFile } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { smallPicture } from './smallPicture';

/** Print on a photographed page is still legible; time and memory grow with the area. */
const LONGEST_SIDE = 2400;
const LONGEST_TEXT = 20_000;
/** In per cent. Leaves and gravel are read as letters too, with less. */
const LEAST_CONFIDENCE = 45;

/** The Chinese and English words that are seen in a picture; nothing when the program is missing. */
export async function pictureText(path: string): Promise<string | undefined> {
  // The program gets pixels only: it would take any other file for a list of pictures to open.
  const pixels = await sharp(await smallPicture(path, LONGEST_SIDE))
    .flatten({ background: 'white' })
    .greyscale()
    .png({ compressionLevel: 1 })
    .toBuffer();
  const table = await recognise(pixels);
  return table && linesOf(table).join('\n').slice(0, LONGEST_TEXT);
}

async function recognise(pixels: Buffer): Promise<string | undefined> {
  const run = promisify(execFile)(
    'tesseract',
    ['stdin', 'stdout', '-l', 'chi_sim+eng', '-c', 'tessedit_create_tsv=1'],
    { env: { ...process.env, OMP_THREAD_LIMIT: '1' }, maxBuffer: 8 << 20 },
  );
  const { pid, stdin } = run.child;
  if (pid) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  stdin?.on('error', () => {}).end(pixels);
  const lacksLanguage = (messages = '') => messages.includes('Failed loading language');
  try {
    const { stdout, stderr } = await run;
    return lacksLanguage(stderr) ? undefined : stdout;
  } catch (error) {
    const { code, stderr } = error as { code?: unknown; stderr?: string };
    if (code === 'ENOENT' || lacksLanguage(stderr)) return undefined;
    throw error;
  }
}

/** The program's table has a row for each word, and sets blanks between Chinese ones too. */
function linesOf(table: string): string[] {
  const lines = new Map<string, { word: string; confidence: number }[]>();
  for (const cells of table
    .split('\n')
    .slice(1)
    .map((row) => row.split('\t'))) {
    const word = cells[11]?.trim();
    if (!word) continue;
    const line = cells.slice(1, 5).join();
    lines.set(line, [...(lines.get(line) ?? []), { word, confidence: Number(cells[10]) }]);
  }
  return [...lines.values()]
    .filter(
      (words) =>
        words.reduce((sum, { confidence }) => sum + confidence, 0) >=
        LEAST_CONFIDENCE * words.length,
    )
    .map((words) => words.map(({ word }) => word).join(' '))
    .map((line) => line.replace(/(?<=\p{Script=Han}) | (?=\p{Script=Han})/gu, ''));
}
