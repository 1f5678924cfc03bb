/*
 * Measures downloads of three kinds of load against other programs, and how the client copes with
 * a transfer list of 30,000 tasks. A download case first uploads its load through the client and
 * then fetches it back. The list case writes its tasks straight into the page's IndexedDB and
 * reloads, so that the client has to read them as its own.
 */
import type { Page } from 'playwright-core';
import { basename } from 'node:path';
import { openTransferList, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureScrolling } from './lists/measureList';
import { againstPeers } from './transfer/againstPeers';
import { deepTree, largeFile, smallFiles, type Load } from './transfer/loads';
import { fetchItem, makeLoad, sendItem, withClient } from './transfer/ownClient';

const LONG_LIST = 30_000;

/** What is downloaded from the menu of the built client, beside `rclone`; and a long transfer list. */
export const cases = {
  small: () => download(smallFiles, 0.8),
  tree: () => download(deepTree, 0.8),
  large: () => download(largeFile, 1.3),
  list: () => withClient(longList),
};

/**
 * The upload only provides something to fetch; the time of `fetchItem` is what is compared. The
 * item is found by its base name, under which it was sent.
 */
function download(load: Load, aim: number): AsyncGenerator<Figure> {
  return withClient(async function* (desktop, page) {
    const { folder, item, files } = makeLoad(desktop, load);
    await sendItem(desktop, page, item, files);
    const ours = await fetchItem(desktop, page, basename(item), files);
    const result = await againstPeers(ours, aim, folder, 'down');
    yield { name: `download ${load.name}, times SFTP`, ...result };
  });
}

async function* longList(_desktop: TestDesktop, page: Page): AsyncGenerator<Figure> {
  await openTransferList(page);
  // Waits until the client has stored a download record and uses it as the pattern for the new
  // ones, so they have the fields the client expects. Clearing and filling share one transaction,
  // which would close early if something else were awaited between them. Even indexes are done,
  // odd ones paused, each with its own id.
  await page.evaluate(`(async () => {
    const answer = (request) => new Promise((resolve) => (request.onsuccess = resolve)).then(() => request.result);
    const { name } = (await indexedDB.databases()).find(({ name }) => name.includes('taskrecord'));
    const database = await answer(indexedDB.open(name));
    const tasks = (mode) => database.transaction('tasks', mode).objectStore('tasks');
    let row;
    while (!row) {
      row = (await answer(tasks('readonly').getAll())).find((each) => each.bizType_ === 'download');
    }
    const table = tasks('readwrite');
    table.clear();
    for (let index = 0; index < ${LONG_LIST}; index += 1) {
      const [saveState_, completeTime_] = index % 2 ? ['pause', ''] : ['done', new Date(index)];
      table.put({ ...row, treeTask_: false, uniqueId_: crypto.randomUUID(), saveState_, completeTime_ });
    }
    await new Promise((resolve) => (table.transaction.oncomplete = resolve));
  })()`);
  // An init script runs before the page's own scripts after the reload, so the first task can't be
  // missed. `??=` keeps the time of the first sighting.
  await page.addInitScript(`new MutationObserver(() => {
    if (document.querySelector('.task-item')) window.listIsBack ??= performance.now();
  }).observe(document, { subtree: true, childList: true })`);
  await page.reload();
  // Half of the tasks are paused, so the text must say 15,000. `LONG_LIST` has to stay even for
  // this.
  await page.getByText(`${LONG_LIST / 2}项任务已暂停`).waitFor({ timeout: 10 * 60_000 });
  const name = 'transfer list of 30,000 tasks';
  // Both times count from the start of the reload. With the list back at 3,500 ms and the manager
  // requested at 1,200 ms, the figure is 2,300 ms.
  yield {
    name: `${name}: back after its manager began to load`,
    figure: await page.evaluate(
      `listIsBack - performance.getEntriesByType('resource').find(({ name }) => name.includes('taskmanager')).startTime`,
    ),
    aim: 2000,
    better: 'lower',
    note: `ms; ${Math.round(await page.evaluate<number>('listIsBack'))} ms after the page did`,
  };
  yield {
    name: `${name}: a frame while scrolling`,
    figure: await measureScrolling(page, '.task-list'),
    aim: FRAME_TIME,
    better: 'lower',
    note: 'mean ms of the processor',
  };
}
