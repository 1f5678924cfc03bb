import type { Locator, Page } from 'playwright-core';

/** The button of exactly this name. */
export function button(within: Page | Locator, name: string): Locator {
  return within.getByRole('button', { name, exact: true });
}

/** Shows a view by its entry in the navigation. */
export async function goTo(page: Page, view: string): Promise<void> {
  await page.getByRole('navigation', { name: '导航' }).getByText(view, { exact: true }).click();
}

/** A question that has come by itself is only to be seen at first. */
export async function closeQuestion(page: Page): Promise<void> {
  await page.locator(':not([inert]) > .zv-dialog-layer').waitFor();
  await page.keyboard.press('Escape');
}
