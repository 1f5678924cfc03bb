import type { Locator, Page } from 'playwright-core';

/** The row or tile of exactly this name. */
export function itemNamed(page: Page, name: string): Locator {
  return page.getByRole('option').filter({ has: page.getByTitle(name, { exact: true }) });
}

/** The names of the rows or tiles that are drawn, in their order. */
export function namesOnScreen(page: Page): Promise<string[]> {
  return page.getByRole('option').locator('.zv-name').allTextContents();
}

/** Chooses an entry of the item's context menu. */
export async function chooseFromMenu(page: Page, name: string, entry: string): Promise<void> {
  await itemNamed(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
}
