import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { dropPaths, openTransferList, writeTree, type TestDesktop } from '../../e2e/harness';
import type { Figure } from '../index';
import { takeBlocks, watchBlocking } from './blocks';
import { countFiles, waitForFiles } from './drop';
import { scrollDuring } from './scrolling';

/** Of a drop, the browser itself hands over about 2,000 files a second while its window stands still. */
const COUNT = 30_000;
const SAMPLE = 500;
const patiently = { timeout: 10 * 60_000 };

/** Every file is a task of its own, with a row in the list and a record. */
export async function looseFiles(desktop: TestDesktop, page: Page): Promise<Figure[]> {
  const names = Array.from({ length: COUNT }, (_, index) => `loose/${index}`);
  writeTree(desktop.home, Object.fromEntries(names.map((name) => [name, name])));
  const paths = names.map((name) => join(desktop.home, name));
  const moreFiles = (count: number) => waitForFiles(desktop, countFiles(desktop) + count);
  const longestBlock = async () => Math.max(0, ...(await takeBlocks(page)));
  const listed = async () => {
    await openTransferList(page);
    const tab = page.getByRole('button', { name: /^全部任务 \d{5}/ });
    await tab.waitFor(patiently);
  };

  await takeBlocks(page);
  let blockOfBrowser = 0;
  const queued = await timeOf(async () => {
    await dropPaths(page, paths);
    await page.evaluate('new Promise((resolve) => setTimeout(resolve, 100))');
    blockOfBrowser = await longestBlock();
    await moreFiles(1);
  });
  await moreFiles(SAMPLE);
  const blockOfDrop = await longestBlock();
  await listed();
  await page.locator('.task-list').hover();
  const slowestScroll = await scrollDuring(page, moreFiles(SAMPLE));

  const recorded = await timeOf(async () => {
    while ((await countRecords(page)) < COUNT) await delay(1000);
  });
  await page.reload();
  await watchBlocking(page);
  const restored = await timeOf(listed);
  await moreFiles(SAMPLE);
  const limit = { aim: 100, better: 'lower' } as const;
  return [
    {
      name: 'drop 30,000 loose files: longest block of the page',
      figure: Math.max(blockOfBrowser, blockOfDrop),
      note: `ms; the first file arrived after ${queued} ms`,
      ...limit,
    },
    {
      name: '  the same once the browser has handed the files over',
      figure: blockOfDrop,
      note: 'ms',
      ...limit,
    },
    {
      name: '  from the wheel to the frame in the running list',
      figure: slowestScroll,
      note: 'ms',
      ...limit,
    },
    {
      name: '  longest block while they are restored',
      figure: await longestBlock(),
      note: `ms; listed after ${restored} ms; the last record took ${recorded} ms more`,
      ...limit,
    },
  ];
}

/** A row holds the record of one task or those of many. */
function countRecords(page: Page): Promise<number> {
  return page.evaluate(`(async () => {
    const answer = (request) => new Promise((resolve) => (request.onsuccess = () => resolve(request.result)));
    const { name } = (await indexedDB.databases()).find(({ name }) => name.includes('taskrecord'));
    const rows = await answer((await answer(indexedDB.open(name))).transaction('tasks').objectStore('tasks').getAll());
    return new Set(rows.flatMap((row) => row.records_ ?? row).map((record) => record.uniqueId_)).size;
  })()`);
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return Math.round(performance.now() - started);
}
