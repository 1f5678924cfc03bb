import type { Page } from 'playwright-core';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { measureList } from './lists/measureList';

const ENTRIES = 10_000;

/** A folder of 10,000 entries in the built client, listed page by page from the service. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    await fillDrive(desktop);
    const client = await desktop.start();
    const page = await client.window('app');
    await page.getByRole('option').first().waitFor();
    await scrollToEnd(page);
    const asList = await measureList(page, 'drive of 10,000 entries, list', ENTRIES);
    await page.getByRole('button', { name: '缩略图' }).click();
    await page.locator('.thumb-item').first().waitFor();
    return [
      ...asList,
      ...(await measureList(page, 'drive of 10,000 entries, thumbnails', ENTRIES)),
    ];
  } finally {
    await desktop.remove();
  }
}

async function fillDrive({ service }: TestDesktop): Promise<void> {
  const mira = await service.signInUser('mira');
  service.store.transaction(() => {
    for (let number = 1; number <= ENTRIES; number += 1) {
      service.addFile(mira.mainFolder, `report ${number}.docx`);
    }
  });
}

/** Each time the end comes near, the next page is asked for. */
async function scrollToEnd(page: Page): Promise<void> {
  await page.evaluate(async (count) => {
    const list = document.querySelector<HTMLElement>('[role=listbox]')!;
    while (!list.textContent?.includes(`共${count}项`)) {
      list.scrollTop = list.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
    list.scrollTop = 0;
  }, ENTRIES);
}
