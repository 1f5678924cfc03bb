/*
 * Covers the sign-in screen: use by keyboard, a new account, little room, and an unusual display
 * setting. The first three tests begin with `openSignIn`; the last builds its own desktop, as it
 * needs a display and a file in the drive beforehand.
 */
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { TEST_PASSWORD } from '@service/testing';
import { desktopForTest, itemNamed, signIn, startDisplay, type TestClient } from './harness';

/**
 * Starts without account and password, so that the client has to ask for them. It returns only
 * once the account field is there, because callers may type at once.
 */
async function openSignIn(
  display = false,
  environment: NodeJS.ProcessEnv = {},
): Promise<{ client: TestClient; screen: Page }> {
  const desktop = await desktopForTest({ display });
  const client = await desktop.start({ account: '', password: '', environment });
  const screen = await client.signInScreen();
  await screen.getByLabel('账号', { exact: true }).waitFor();
  return { client, screen };
}

it('signs in by keyboard alone, after a wrong password too', async () => {
  const { client, screen } = await openSignIn();
  // Nothing is clicked in this test, so the screen must place the focus: first in the account
  // field, then in the password field once that is found empty.
  await screen.keyboard.type('mira');
  await screen.keyboard.press('Enter');
  await expect.poll(() => screen.getByRole('alert').innerText()).toBe('请输入密码');
  await screen.keyboard.type('guessed');
  await screen.keyboard.press('Enter');
  await expect.poll(() => screen.getByRole('alert').innerText()).toBe('账号或密码错误');
  // Typed without clearing `guessed` first. If the wrong password stayed in the field unselected,
  // the two would run together and this sign-in would fail.
  await screen.keyboard.type(TEST_PASSWORD);
  await screen.keyboard.press('Enter');
  await client.window('app');
});

it('creates a Tolli account and signs it in', async () => {
  const { client, screen } = await openSignIn();
  await screen.getByText('创建账号').click();
  await screen.getByText('Tolli 账号').click();
  await screen.getByLabel('账号', { exact: true }).fill('lin');
  await screen.getByLabel('昵称').fill('林一');
  await screen.getByLabel('密码', { exact: true }).fill(TEST_PASSWORD);
  await screen.getByText('创建并登录').click();
  const main = await client.window('app');
  expect(await main.evaluate(() => window.ZyvoJSBridge.loginInfo.loginType)).toBe('tolli');
});

it('fits a screen that a large scale leaves little room', async () => {
  const { screen } = await openSignIn(true, { GDK_SCALE: '2' });
  const { height, free } = await screen.evaluate(() => ({
    height: outerHeight,
    free: window.screen.availHeight,
  }));
  // Confirms the premise: at scale 2, a height of 600 stands for 1200 device pixels. Had the scale
  // no effect, the next check would prove little.
  expect(free).toBe(600);
  expect(height).toBeLessThan(free);
});

it('signs in and lists the drive where only the browser reaches the display', async () => {
  const display = await startDisplay();
  onTestFinished(() => display.close());
  const desktop = await desktopForTest();
  desktop.service.addFile(desktop.user.mainFolder, '照片.zip', 10);
  // The shell doesn't understand this way to write it.
  const environment = { DISPLAY: `unix/${display.name}` };
  const client = await desktop.start({ account: '', password: '', environment });
  const page = await signIn(client, 'mira');
  // Seeing the file shows that the drive was really listed, not just that a window opened.
  await itemNamed(page, '照片.zip').waitFor();
});
