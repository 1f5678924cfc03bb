import type { Page } from 'playwright-core';

/** Shows a team, or the own drive: "个人云盘". */
export async function switchTo(page: Page, space: string): Promise<void> {
  await page.locator('.team-switch > button').click();
  await page.getByRole('menuitemradio', { name: space }).click();
}
