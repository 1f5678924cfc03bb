import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { TEST_PASSWORD } from '@service/testing';
import { desktopForTest, type TestClient } from './harness';

let client: TestClient;
let screen: Page;

beforeEach(async () => {
  const desktop = await desktopForTest();
  client = await desktop.start({ account: '', password: '' });
  screen = await client.signInScreen();
  await screen.getByLabel('账号', { exact: true }).waitFor();
});

it('signs in by keyboard alone, after a wrong password too', async () => {
  await screen.keyboard.type('mira');
  await screen.keyboard.press('Enter');
  await expect.poll(() => screen.getByRole('alert').innerText()).toBe('请输入密码');
  await screen.keyboard.type('guessed');
  await screen.keyboard.press('Enter');
  await expect.poll(() => screen.getByRole('alert').innerText()).toBe('账号或密码错误');
  await screen.keyboard.type(TEST_PASSWORD);
  await screen.keyboard.press('Enter');
  await client.window('app');
});

it('creates a Tolli account and signs it in', async () => {
  await screen.getByText('创建账号').click();
  await screen.getByText('Tolli 账号').click();
  await screen.getByLabel('账号', { exact: true }).fill('lin');
  await screen.getByLabel('昵称').fill('林一');
  await screen.getByLabel('密码', { exact: true }).fill(TEST_PASSWORD);
  await screen.getByText('创建并登录').click();
  const main = await client.window('app');
  expect(await main.evaluate(() => window.ZyvoJSBridge.loginInfo.loginType)).toBe('tolli');
});
