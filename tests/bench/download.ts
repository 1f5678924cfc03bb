import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import {
  askForDownload,
  dropPaths,
  openTransferList,
  startDesktop,
  type TestDesktop,
} from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureScrolling } from './lists/measureList';
import { deepTree, largeFile, smallFiles } from './transfer/loads';
import { rcloneCopy } from './transfer/rclone';

const LONGEST_WAIT = 10 * 60_000;
const LONG_LIST = 30_000;

const loads = [
  { name: '2,000 files of 20 KB', aim: 2, make: smallFiles },
  { name: '1,500 files in 258 folders', aim: 0.35, make: deepTree },
  { name: 'one file of 2 GiB', aim: 1.3, make: largeFile },
];

/** Folders downloaded from the menu of the built client, beside `rclone`; and a long transfer list. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    const page = await (await desktop.start()).window('app');
    const figures: Figure[] = [];
    for (const [index, { name, aim, make }] of loads.entries()) {
      const folder = join(desktop.home, `load${index}`);
      const ours = await sendAndFetch(desktop, page, folder, make(folder));
      const webdav = await rcloneCopy(folder, 'webdav', 'down');
      rmSync(folder, { recursive: true });
      const note = `${Math.round(ours)} ms against ${Math.round(webdav)} ms`;
      const figure = webdav / ours;
      figures.push({ name: `download ${name}, times WebDAV`, figure, aim, better: 'higher', note });
    }
    return [...figures, ...(await longList(page))];
  } finally {
    await desktop.remove();
  }
}

/** Milliseconds from the user's word until the last file stands in its place. */
async function sendAndFetch({ home }: TestDesktop, page: Page, folder: string, count: number) {
  const badge = page.getByRole('navigation').getByText('1', { exact: true });
  await badge.waitFor({ state: 'hidden' });
  await dropPaths(page, page.locator('.item-view-body'), [folder]);
  await badge.waitFor();
  await badge.waitFor({ state: 'hidden', timeout: LONGEST_WAIT });
  const target = join(home, 'Downloads', basename(folder));
  const accept = await askForDownload(page, basename(folder));
  const started = performance.now();
  await accept.dispatchEvent('click');
  while (!existsSync(target) || countFiles(target) < count) {
    if (performance.now() - started > LONGEST_WAIT) throw new Error(`${folder} never arrived`);
    await delay(100);
  }
  const time = performance.now() - started;
  await badge.waitFor({ state: 'hidden' });
  rmSync(target, { recursive: true });
  return time;
}

function countFiles(folder: string): number {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile() && !/\.zv(dl|cfg)$/.test(entry.name)).length;
}

async function longList(page: Page): Promise<Figure[]> {
  await openTransferList(page);
  await page.evaluate(`(async () => {
    const answer = (request) => new Promise((resolve) => (request.onsuccess = resolve)).then(() => request.result);
    const { name } = (await indexedDB.databases()).find(({ name }) => name.includes('taskrecord'));
    const table = (await answer(indexedDB.open(name))).transaction('tasks', 'readwrite').objectStore('tasks');
    const row = (await answer(table.getAll())).find((each) => each.bizType_ === 'download');
    table.clear();
    for (let index = 0; index < ${LONG_LIST}; index += 1) {
      const [saveState_, completeTime_] = index % 2 ? ['pause', ''] : ['done', new Date(index)];
      table.put({ ...row, treeTask_: false, uniqueId_: crypto.randomUUID(), saveState_, completeTime_ });
    }
    await new Promise((resolve) => (table.transaction.oncomplete = resolve));
  })()`);
  await page.reload();
  await page.getByText(`${LONG_LIST / 2}项任务已暂停`).waitFor({ timeout: LONGEST_WAIT });
  const name = 'transfer list of 30,000 tasks';
  return [
    {
      name: `${name}: back after the page began to load`,
      figure: await page.evaluate(() => performance.now()),
      aim: 2000,
      better: 'lower',
      note: 'ms',
    },
    {
      name: `${name}: a frame while scrolling`,
      figure: await measureScrolling(page, '.task-list'),
      aim: FRAME_TIME,
      better: 'lower',
      note: 'ms of the processor',
    },
  ];
}
