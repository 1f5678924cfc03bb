/*
 * Drops 30,000 single files and follows them through three stages: the page takes them in, the
 * list scrolls while uploads run, and a reload restores the tasks from their records. The stages
 * build on each other, as the uploads of the one drop go on through them all. Blocks are taken
 * after the first and the last stage, with a start on the page's clock that leaves out what came
 * earlier.
 */
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { dropPaths, openTransferList, writeTree, type TestDesktop } from '../../e2e/harness';
import type { Figure } from '../index';
import { countFiles, waitForFiles } from '../transfer/ownClient';
import { takeBlocks, watchBlocking } from './blocks';
import { scrollDuring } from './scrolling';

const COUNT = 30_000;
const SAMPLE = 500;
const patiently = { timeout: 10 * 60_000 };

/** Every file is a task of its own, with a row in the list and a record. */
export async function* looseFiles(desktop: TestDesktop, page: Page): AsyncGenerator<Figure> {
  const names = Array.from({ length: COUNT }, (_, index) => `loose/${index}`);
  writeTree(desktop.home, Object.fromEntries(names.map((name) => [name, name])));
  const paths = names.map((name) => join(desktop.home, name));
  // Counts anew at each call, so it waits for so many files from that moment on, not from the
  // drop.
  const moreFiles = (count: number) => waitForFiles(desktop, countFiles(desktop) + count);
  const listed = async () => {
    await openTransferList(page);
    // Five digits match from 10,000 tasks on, so a list that has just begun to fill doesn't pass.
    const tab = page.getByRole('button', { name: /^全部任务 \d{5}/ });
    await tab.waitFor(patiently);
  };
  const limit = { aim: 100, better: 'lower' } as const;

  await watchBlocking(page);
  // Before that the browser looks at each file, which takes it seconds.
  await page.evaluate(
    `addEventListener('drop', () => (window.heard = performance.now()), { capture: true, once: true })`,
  );
  const queued = await timeOf(async () => {
    await dropPaths(page, paths);
    await moreFiles(1);
  });
  await moreFiles(SAMPLE);
  // A block from 2,000 to 2,300 ms counts as 50 ms if the drop was heard at 2,250.
  const heard = await page.evaluate<number>('heard');
  yield {
    name: 'drop 30,000 loose files: longest block once the page hears of them',
    figure: Math.max(0, ...(await takeBlocks(page, heard))),
    note: `ms; the first file arrived after ${queued} ms`,
    ...limit,
  };

  await listed();
  await page.locator('.task-list').hover();
  yield {
    name: '  from the wheel to the frame in the running list',
    figure: await scrollDuring(page, moreFiles(SAMPLE)),
    note: 'ms',
    ...limit,
  };

  // The reload has to wait for this, since tasks without a record couldn't be restored. Looking
  // once a second makes the time that much coarser.
  const recorded = await timeOf(async () => {
    while ((await countRecords(page)) < COUNT) await delay(1000);
  });
  // The new page starts with an empty list of blocks and a clock at zero; `heard` would mean
  // nothing there, hence `began`.
  await page.reload();
  const restored = await timeOf(listed);
  await moreFiles(SAMPLE);
  const began = await page.evaluate<number>(
    `performance.getEntriesByType('resource').find(({ name }) => name.includes('taskmanager')).startTime`,
  );
  yield {
    name: '  longest block while they are restored',
    figure: Math.max(0, ...(await takeBlocks(page, began))),
    note: `ms; listed after ${restored} ms; the last record took ${recorded} ms more`,
    ...limit,
  };
}

/** A row holds the record of one task or those of many. */
function countRecords(page: Page): Promise<number> {
  // Rows with `records_` are unfolded and others stand for themselves; the set counts a task once
  // even if two rows hold it.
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
