import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, relative } from 'node:path';
import type { Page } from 'playwright-core';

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
  await page.locator('.account-name').click();
  await page.getByRole('menuitem', { name: '安全与隐私' }).hover();
  await page.getByRole('menuitem', { name }).click();
}

/** A clock for the service that can leap over a token's life. */
export function leapingClock() {
  let ahead = 0;
  return { now: () => Date.now() + ahead, leap: () => void (ahead += 306_000) };
}

/**
 * The files in a folder and below it with that text. What goes meanwhile holds nothing: browsers
 * tidy up all the time.
 */
export function filesThatHold(text: string, folder: string): string[] {
  const forms = [Buffer.from(text), Buffer.from(text, 'utf16le')];
  return filesBelow(folder)
    .filter((path) => {
      const content = unlessGone(() => readFileSync(path));
      return forms.some((form) => content?.includes(form));
    })
    .map((path) => relative(folder, path));
}

function filesBelow(folder: string): string[] {
  const entries = unlessGone(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  return entries.flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return filesBelow(path);
    return statSync(path, { throwIfNoEntry: false })?.isFile() ? [path] : [];
  });
}

function unlessGone<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}
