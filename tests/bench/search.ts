import type { Page } from 'playwright-core';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const FILES = 100_000;
const MANY_HITS = 3000;
const MARK = '存档';
const ROUNDS = 5;
const stems = ['季度报告', 'Holiday', '会议记录（草稿）', 'invoice', 'Résumé'];
const endings = ['zip', 'jpg', 'mp3', 'js', 'docx', 'png', 'json'];

/** From Enter in the search box of the built client until the first hits are drawn. */
export async function* measure(): AsyncGenerator<Figure> {
  const desktop = await startDesktop();
  try {
    fillDrive(desktop);
    const page = await (await desktop.start()).window('app');
    await page.getByRole('option').first().waitFor();
    await timeToFirstHit(page, 'holiday 1.');
    const cases = { 'a few hits': '4711', '20,000 hits': '报告', 'every file a hit': '.' };
    for (const [name, keyword] of Object.entries(cases)) {
      const times: number[] = [];
      while (times.length < ROUNDS) times.push(await timeToFirstHit(page, keyword));
      times.sort((a, b) => a - b);
      yield {
        name: `search by name in 100,000 files, ${name} (ms)`,
        figure: times[Math.floor(ROUNDS / 2)]!,
        aim: 300,
        better: 'lower',
        note: `median of ${ROUNDS}, longest ${Math.round(times.at(-1)!)}`,
      };
    }
    await timeToFirstHit(page, MARK);
    await listAllHits(page);
    yield* measureList(page, 'search with 3,000 hits listed', MANY_HITS, '.flow-list');
  } finally {
    await desktop.remove();
  }
}

/** A drive that has been there for a while: its documents and pictures have been read. */
function fillDrive({ service, user }: TestDesktop): void {
  const { store } = service;
  store.transaction(() => {
    const top = store.folders.byKey(user.mainFolder)!;
    const folders = Array.from({ length: 100 }, (_, number) =>
      store.folders.add(top, `f${number}`),
    );
    for (let number = 0; number < FILES; number += 1) {
      const stem = stems[number % stems.length] + (number >= FILES - MANY_HITS ? MARK : '');
      const name = `${stem} ${number}.${endings[number % endings.length]}`;
      const { sha } = service.addFile(folders[number % folders.length]!.key, name, number + 1);
      if (name.endsWith('.docx')) store.search.saveText(sha, 'Nothing of note ');
    }
    store.database.exec("UPDATE picture_words SET text = '', tags = ''");
  });
}

/** Pages on to the end of the hits. */
async function listAllHits(page: Page): Promise<void> {
  const height = await page.evaluate(() => {
    const block = document.querySelector<HTMLElement>('.flow-block')!;
    return block.offsetHeight / block.childElementCount;
  });
  const reaches = (wanted: number) => {
    const list = document.querySelector('.flow-list')!;
    const isThere = list.scrollHeight >= wanted;
    list.scrollTop = isThere ? 0 : list.scrollHeight;
    return isThere;
  };
  await page.waitForFunction(reaches, MANY_HITS * height, { timeout: 5 * 60_000 });
}

async function timeToFirstHit(page: Page, keyword: string): Promise<number> {
  const field = page.getByPlaceholder('搜索全部');
  await field.fill('');
  await field.press('Enter');
  // The last search's hits would pass for this one's.
  await page.locator('.flow-row').first().waitFor({ state: 'detached' });
  await field.fill(keyword);
  const timing = await page.evaluateHandle(() => ({
    elapsed: new Promise<number>((resolve) => {
      let pressed = 0;
      document.addEventListener('keydown', (event) => (pressed = event.timeStamp), { once: true });
      new MutationObserver((_changes, observer) => {
        if (!document.querySelector('.flow-row')) return;
        observer.disconnect();
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - pressed)));
      }).observe(document.body, { childList: true, subtree: true });
    }),
  }));
  await field.press('Enter');
  const elapsed = await timing.evaluate((each) => each.elapsed);
  // The other three types end before the next round.
  await page.waitForTimeout(700);
  return elapsed;
}
