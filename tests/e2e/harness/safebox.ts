import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, relative } from 'node:path';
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

/** A clock for the service that can leap over a token's life. */
export function leapingClock() {
  let ahead = 0;
  return { now: () => Date.now() + ahead, leap: () => void (ahead += 306_000) };
}

export function filesThatHold(text: string, folder: string): string[] {
  const forms = [Buffer.from(text), Buffer.from(text, 'utf16le')];
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .map((entry) => join(entry.path, entry.name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())
    .filter((path) => forms.some((form) => contentOf(path).includes(form)))
    .map((path) => relative(folder, path));
}

/** Empty when the file has gone since it was listed: the browsers tidy up all the time. */
function contentOf(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return Buffer.alloc(0);
    throw error;
  }
}
