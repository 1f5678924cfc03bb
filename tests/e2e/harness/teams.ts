import type { Page } from 'playwright-core';

/** From the own drive or another team. */
export async function enterTeam(page: Page, name: string): Promise<void> {
  await page.locator('.team-switch > button').click();
  await page.getByRole('menuitemradio', { name }).click();
}
