/*
 * Fills a drive with 10,000 files, opens it in the client, scrolls until the whole folder is
 * listed and hands the page to `measureList`, once as a list and once as thumbnails. Both cases
 * share `browse` and differ only in what is clicked before measuring.
 */
import type { Page } from 'playwright-core';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const ENTRIES = 10_000;

export const cases = {
  list: () => browse('list', async () => {}),
  thumbnails: () =>
    browse('thumbnails', async (page) => {
      // The click alone isn't enough: measuring must wait until the first thumbnail item stands in
      // the page.
      await page.getByRole('button', { name: '缩略图' }).click();
      await page.locator('.thumb-item').first().waitFor();
    }),
};

/** A folder of 10,000 entries in the built client, listed page by page from the service. */
async function* browse(
  name: string,
  choose: (page: Page) => Promise<void>,
): AsyncGenerator<Figure> {
  const desktop = await startDesktop();
  try {
    fillDrive(desktop);
    const page = await (await desktop.start()).window('app');
    await page.getByRole('option').first().waitFor();
    await scrollToEnd(page);
    await choose(page);
    yield* measureList(page, `drive of 10,000 entries, ${name}`, ENTRIES);
  } finally {
    await desktop.remove();
  }
}

function fillDrive({ service, user }: TestDesktop): void {
  // One transaction around the loop saves a commit for each of the 10,000 files.
  service.store.transaction(() => {
    for (let number = 1; number <= ENTRIES; number += 1) {
      service.addFile(user.mainFolder, `report ${number}.docx`);
    }
  });
}

/** Each time the end comes near, the next page is asked for. */
async function scrollToEnd(page: Page): Promise<void> {
  // This function runs in the page, where `ENTRIES` doesn't exist, so the count comes in as an
  // argument. It is called again and again: until the list's text says `共10000项` it jumps to the
  // bottom, then it goes back to the top, where measuring begins.
  const reachesEnd = (count: number) => {
    const list = document.querySelector('[role=listbox]')!;
    const isEnd = list.textContent?.includes(`共${count}项`);
    list.scrollTop = isEnd ? 0 : list.scrollHeight;
    return isEnd;
  };
  await page.waitForFunction(reachesEnd, ENTRIES, { timeout: 5 * 60_000 });
}
