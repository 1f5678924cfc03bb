import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startDesktop, writeTree, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { againstPeers } from './transfer/againstPeers';
import { deepTree, largeFile, smallFiles } from './transfer/loads';
import { filesIn } from './transfer/onDisk';
import { serveAsForUsers, serviceAtRest } from './transfer/ownService';
import { takeBlocks, watchBlocking } from './upload/blocks';
import { dropAndWait } from './upload/drop';
import { longQueue } from './upload/longQueue';
import { looseFiles } from './upload/looseFiles';

const ROWS_TO_SCROLL = 90;

const loads = [
  { key: 'small', name: '2,000 files of 20 KB', aim: 0.8, make: smallFiles },
  { key: 'tree', name: '1,500 files in 258 folders', aim: 0.8, make: deepTree },
  { key: 'large', name: 'one file of 2 GiB', aim: 1, make: largeFile },
];

/** Folders dropped on the window of the built client, beside `rclone` on the same disk. Cases: small, tree, large, queue, loose. */
export async function measure(isWanted: (name: string) => boolean): Promise<Figure[]> {
  const desktop = await startDesktop();
  for (let row = 0; row < ROWS_TO_SCROLL; row += 1) {
    desktop.service.addFile(desktop.user.mainFolder, `row ${row}`);
  }
  const service = await serveAsForUsers(desktop);
  try {
    const page = await (await desktop.start()).window('app');
    writeTree(desktop.home, { 'first/a': randomBytes(3_000_000) });
    await dropAndWait(desktop, page, join(desktop.home, 'first'), 1);
    await watchBlocking(page);
    const figures: Figure[] = [];
    for (const load of loads.filter(({ key }) => isWanted(key))) {
      figures.push(...(await compare(desktop, page, join(desktop.home, load.key), load)));
    }
    if (isWanted('queue')) figures.push(...(await longQueue(desktop, page)));
    if (isWanted('loose')) figures.push(...(await looseFiles(desktop, page)));
    return figures;
  } finally {
    service.kill('SIGKILL');
    await desktop.remove();
  }
}

async function compare(
  desktop: TestDesktop,
  page: Page,
  folder: string,
  { name, aim, make }: (typeof loads)[number],
): Promise<Figure[]> {
  const count = make(folder);
  // What was just written would else reach the disk in the time of whoever goes first.
  execFileSync('sync', ['--file-system', folder]);
  await takeBlocks(page);
  const ours = await dropAndWait(desktop, page, count === 1 ? filesIn(folder)[0]! : folder, count);
  const blocked = (await takeBlocks(page)).reduce((sum, time) => sum + time, 0);
  await serviceAtRest(desktop);
  const result = await againstPeers(ours, folder, 'up');
  rmSync(folder, { recursive: true });
  return [
    { name: `drop ${name}, times SFTP`, aim, better: 'higher', ...result },
    {
      name: '  the page is blocked meanwhile',
      figure: (blocked * 1000) / ours,
      aim: 50,
      better: 'lower',
      note: 'ms a second',
    },
  ];
}
