/*
 * Uploads 2,000 files of 20,000 bytes from the client's main window and reports for how many
 * milliseconds of each second the page was blocked. The files are made before the window opens,
 * and the transfer starts only once the window shows its toolbar, so neither step counts in the
 * figure.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startDesktop, transferInPage } from '../e2e/harness';
import type { Figure } from './index';

const COUNT = 2_000;
const SIZE = 20_000;

/** What a stream of small uploads costs the main window of the built client. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    const paths = makeFiles(join(desktop.dataFolder, 'small'));
    const { mainFolder: folder } = await desktop.service.signInUser('mira');
    const page = await (await desktop.start()).window('app');
    await page.getByRole('button', { name: '缩略图' }).waitFor();
    const { milliseconds, blocked, questions } = await transferInPage(page, { paths, folder });
    // Spreads a total over the time of the transfer: 400 ms blocked in 8,000 ms are 50 ms a
    // second, just the aim.
    const perSecond = (amount: number): number => (amount * 1000) / milliseconds;
    const note = [
      'ms a second',
      `${Math.round(perSecond(COUNT))} files a second`,
      `${questions} calls waited`,
    ].join(', ');
    const name = 'the bridge blocks the page during 2,000 small uploads';
    return [{ name, figure: perSecond(blocked), aim: 50, better: 'lower', note }];
  } finally {
    await desktop.remove();
  }
}

/** Every fourth is named like a video, as in a folder of sources. */
function makeFiles(folder: string): string[] {
  // Indexes 0, 4, 8 and so on get the ending `ts`, 500 files in all. Random bytes keep the
  // contents different from one another.
  mkdirSync(folder);
  return Array.from({ length: COUNT }, (_, index) => {
    const path = join(folder, `${index}.${index % 4 === 0 ? 'ts' : 'dat'}`);
    writeFileSync(path, randomBytes(SIZE));
    return path;
  });
}
