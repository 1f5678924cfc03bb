import { randomBytes } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { dropPaths, startDesktop, writeTree, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { deepTree, largeFile, smallFiles } from './transfer/loads';
import { rcloneCopy } from './transfer/rclone';

const LONGEST_UPLOAD = 10 * 60_000;

const loads = [
  { key: 'small', name: '2,000 files of 20 KB', aim: 4, make: smallFiles },
  { key: 'tree', name: '1,500 files in 258 folders', aim: 2.5, make: deepTree },
  { key: 'large', name: 'one file of 2 GiB', aim: 1, make: largeFile },
];

/** `npm run bench upload tree queue` measures only these cases. */
const named = ['small', 'tree', 'large', 'queue'].filter((key) => process.argv.includes(key));
const isWanted = (key: string) => named.length === 0 || named.includes(key);

/** Folders dropped on the window of the built client, beside `rclone` on the same disk. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    const page = await (await desktop.start()).window('app');
    writeTree(desktop.home, { 'first/a': randomBytes(3_000_000) });
    await dropAndWait(desktop, page, join(desktop.home, 'first'), 1);
    await watchBlocking(page);
    const figures: Figure[] = [];
    for (const load of loads.filter(({ key }) => isWanted(key))) {
      figures.push(...(await compare(desktop, page, join(desktop.home, load.key), load)));
    }
    if (isWanted('queue')) figures.push(await longQueue(desktop, page));
    return figures;
  } finally {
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
  await takeBlocks(page);
  const ours = await dropAndWait(desktop, page, folder, count);
  const blocked = (await takeBlocks(page)).reduce((sum, time) => sum + time, 0);
  const webdav = await rcloneCopy(folder, 'webdav');
  const sftp = await rcloneCopy(folder, 'sftp');
  rmSync(folder, { recursive: true });
  const times = `${Math.round(ours)} ms against ${Math.round(webdav)} ms`;
  const note = `${times}; ${(sftp / ours).toFixed(2)} times SFTP`;
  return [
    { name: `drop ${name}, times WebDAV`, figure: webdav / ours, aim, better: 'higher', note },
    {
      name: '  the page is blocked meanwhile',
      figure: (blocked * 1000) / ours,
      aim: 50,
      better: 'lower',
      note: 'ms a second',
    },
  ];
}

async function longQueue(desktop: TestDesktop, page: Page): Promise<Figure> {
  const folder = join(desktop.home, 'many');
  for (let index = 0; index < 99_000; index += 1) {
    writeTree(folder, { [`${index % 4}/${index}`]: String(index) });
  }
  await takeBlocks(page);
  await dropAndWait(desktop, page, folder, 100);
  const queueing = Math.max(0, ...(await takeBlocks(page)));
  const before = countFiles(desktop);
  await delay(5000);
  const afterwards = Math.max(0, ...(await takeBlocks(page)));
  const rate = Math.round((countFiles(desktop) - before) / 5);
  return {
    name: 'longest block of the page with 99,000 files queued',
    figure: Math.max(queueing, afterwards),
    aim: 100,
    better: 'lower',
    note: `ms; ${Math.round(afterwards)} ms in the 5 s after they were queued; ${rate} files a second`,
  };
}

/** Milliseconds from the drop until the service has so many files more. */
async function dropAndWait(desktop: TestDesktop, page: Page, folder: string, count: number) {
  const wanted = countFiles(desktop) + count;
  const started = performance.now();
  await dropPaths(page, page.locator('.item-view-body'), [folder]);
  while (countFiles(desktop) < wanted) {
    if (performance.now() - started > LONGEST_UPLOAD) throw new Error(`${folder} never arrived`);
    await delay(20);
  }
  return performance.now() - started;
}

function countFiles({ service }: TestDesktop): number {
  return service.store.database.prepare('SELECT count(*) FROM files').pluck().get() as number;
}

/** Notes long tasks, and calls that wait for the main process. */
async function watchBlocking(page: Page): Promise<void> {
  await page.evaluate(`{
    window.blocks = [];
    new PerformanceObserver((tasks) => blocks.push(...tasks.getEntries().map((task) => task.duration)))
      .observe({ type: 'longtask' });
    const { send } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.send = function (body) {
      const started = performance.now();
      send.call(this, body);
      blocks.push(performance.now() - started);
    };
    undefined;
  }`);
}

function takeBlocks(page: Page): Promise<number[]> {
  return page.evaluate('blocks.splice(0)');
}
