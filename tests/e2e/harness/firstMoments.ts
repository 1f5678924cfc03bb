import type { Page } from 'playwright-core';

/** What is loaded a while after the start doesn't come by itself. */
export async function loadNothingLater(page: Page): Promise<void> {
  await page.addInitScript(`{
    const later = setTimeout;
    window.setTimeout = (work, time, ...args) => (time === 2000 ? 0 : later(work, time, ...args));
  }`);
  await page.reload();
}
