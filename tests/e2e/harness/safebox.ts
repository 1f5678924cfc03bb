import type { Page } from 'playwright-core';

export async function goTo(page: Page, view: string): Promise<void> {
  await page.getByRole('navigation', { name: '导航' }).getByText(view, { exact: true }).click();
}

export const passwordField = (page: Page) => page.getByPlaceholder('请输入保险箱密码');

export async function enterPassword(page: Page, password: string): Promise<void> {
  await passwordField(page).fill(password);
  await page.keyboard.press('Enter');
}

/** Fills a dialog's two fields for a new password, and goes on. */
export async function enterNewPassword(page: Page, password: string): Promise<void> {
  await page.getByLabel('新密码').fill(password);
  await page.getByLabel('再次输入').fill(password);
  await page.keyboard.press('Enter');
}

export async function chooseSecuritySetting(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'mira' }).click();
  await page.getByRole('menuitem', { name: '安全与隐私' }).hover();
  await page.getByRole('menuitem', { name }).click();
}
