import { randomBytes } from 'node:crypto';
import { rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import {
  askForDownload,
  downloadItem,
  dropPaths,
  fillDrive,
  openTransferList,
  startDesktop,
  type TestDesktop,
} from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureScrolling } from './lists/measureList';
import { againstPeers } from './transfer/againstPeers';
import { deepTree, largeFile, smallFiles } from './transfer/loads';
import { filesIn, flushAll } from './transfer/onDisk';
import { serveAsForUsers, serviceAtRest } from './transfer/ownService';

const LONGEST_WAIT = 10 * 60_000;
const LONG_LIST = 30_000;

const loads = [
  { key: 'small', name: '2,000 files of 20 KB', aim: 0.8, make: smallFiles },
  { key: 'tree', name: '1,500 files in 258 folders', aim: 0.8, make: deepTree },
  { key: 'large', name: 'one file of 2 GiB', aim: 1.3, make: largeFile },
];

/**
 * Folders downloaded from the menu of the built client, beside `rclone`; and a long transfer list.
 * The cases are "small", "tree", "large" and "list".
 */
export async function measure(isWanted: (name: string) => boolean): Promise<Figure[]> {
  const desktop = await startDesktop();
  await fillDrive(desktop, { first: randomBytes(3_000_000) });
  const service = await serveAsForUsers(desktop);
  try {
    const page = await (await desktop.start()).window('app');
    await downloadItem(page, 'first');
    await arrival(join(desktop.home, 'Downloads'), 1);
    rmSync(join(desktop.home, 'Downloads', 'first'));
    const figures: Figure[] = [];
    for (const { key, name, aim, make } of loads.filter(({ key }) => isWanted(key))) {
      const folder = join(desktop.home, key);
      const count = make(folder);
      const item = count === 1 ? filesIn(folder)[0]! : folder;
      await send(page, item);
      // What the preparation wrote would else reach the disk in the download's time.
      await flushAll(filesIn(folder));
      await serviceAtRest(desktop);
      const ours = await fetchItem(desktop, page, item, count);
      const result = await againstPeers(ours, folder, 'down');
      rmSync(folder, { recursive: true });
      figures.push({ name: `download ${name}, times SFTP`, aim, better: 'higher', ...result });
    }
    return isWanted('list') ? [...figures, ...(await longList(page))] : figures;
  } finally {
    service.kill('SIGKILL');
    await desktop.remove();
  }
}

function badgeOn(page: Page) {
  return page.getByRole('navigation').getByText('1', { exact: true });
}

async function send(page: Page, item: string): Promise<void> {
  const badge = badgeOn(page);
  await badge.waitFor({ state: 'hidden' });
  await dropPaths(page, [item]);
  await badge.waitFor();
  await badge.waitFor({ state: 'hidden', timeout: LONGEST_WAIT });
}

/** Milliseconds from the user's word until the last file stands in its place. */
async function fetchItem({ home }: TestDesktop, page: Page, item: string, count: number) {
  const target = join(home, 'Downloads');
  const accept = await askForDownload(page, basename(item));
  const started = performance.now();
  await accept.dispatchEvent('click');
  await arrival(target, count);
  const time = performance.now() - started;
  await badgeOn(page).waitFor({ state: 'hidden' });
  rmSync(join(target, basename(item)), { recursive: true });
  return time;
}

async function arrival(folder: string, count: number): Promise<void> {
  const end = performance.now() + LONGEST_WAIT;
  while (filesIn(folder).length < count) {
    if (performance.now() > end) throw new Error(`${folder} never arrived`);
    await delay(50);
  }
}

async function longList(page: Page): Promise<Figure[]> {
  await openTransferList(page);
  await page.getByText('任务已完成').waitFor();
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
  await page.addInitScript(`new MutationObserver(() => {
    if (document.querySelector('.task-item')) window.listIsBack ??= performance.now();
  }).observe(document, { subtree: true, childList: true })`);
  await page.reload();
  await page.getByText(`${LONG_LIST / 2}项任务已暂停`).waitFor({ timeout: LONGEST_WAIT });
  const name = 'transfer list of 30,000 tasks';
  return [
    {
      name: `${name}: back after its manager began to load`,
      figure: await page.evaluate(
        `listIsBack - performance.getEntriesByType('resource').find(({ name }) => name.includes('taskmanager')).startTime`,
      ),
      aim: 2000,
      better: 'lower',
      note: `ms; ${Math.round(await page.evaluate<number>('listIsBack'))} ms after the page did`,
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
