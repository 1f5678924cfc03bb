import { execFileSync } from 'node:child_process';
import { access, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeEach, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { testPassword } from '@service/testing';
import { startDesktop, startDisplay, type ClientWindows, type TestDesktop } from './harness';

/** Where the system can give one, the windows stand on a real display that nobody sees. */
const display = await startDisplay();
const environment = display ? { DISPLAY: display.name } : {};

const faults = new Faults();
let desktop: TestDesktop;

beforeEach(async () => {
  desktop = await startDesktop({ intercept: faults.intercept });
});
afterEach(() => desktop.remove());
afterAll(() => display?.close());

async function signIn(client: Omit<ClientWindows, 'close'>, account: string): Promise<Page> {
  const screen = await client.signInScreen();
  await screen.getByLabel('账号', { exact: true }).fill(account);
  await screen.getByLabel('密码', { exact: true }).fill(testPassword);
  await screen.keyboard.press('Enter');
  return client.window('app');
}

const accountOf = (page: Page): Promise<string> =>
  page.evaluate(() => window.ZyvoJSBridge.loginInfo.uin);

it('signs in as somebody else after switching the account', async () => {
  const lin = await desktop.service.addUser('lin');
  const client = await desktop.start({ account: '', password: '', environment });
  const first = await signIn(client, 'mira');
  const mira = await accountOf(first);
  await first.evaluate(() => window.ZyvoJSBridge.logout());
  expect(await client.ended).toBe(0);
  const second = await signIn(client.successor(), 'lin');
  expect(await accountOf(second)).toBe(String(lin.tickets.uin));
  expect(mira).not.toBe(String(lin.tickets.uin));
});

it('asks for an account again when the service refused the one it had', async () => {
  faults.plan('RelqLogin', { kind: 'refuse', code: resultCodes.sessionEnded });
  const client = await desktop.start({ environment });
  const box = await client.window('.shell');
  await box.getByRole('button').click();
  expect(await client.ended).toBe(0);
  await signIn(client.successor(), 'mira');
});

it('comes back signed in, with an empty cache, after the database was reset', async () => {
  const client = await desktop.start({ environment });
  const page = await client.window('app');
  const leftover = join(desktop.dataFolder, 'Morvane/ZyvoApp/relq/leftover');
  await writeFile(leftover, '');
  const user = await accountOf(page);
  await page.evaluate(() => window.ZyvoJSBridge.emit('zv:restartCache'));
  const box = await client.window('.shell');
  await box.getByRole('button', { name: '确定' }).click();
  expect(await client.ended).toBe(0);
  expect(await accountOf(await client.successor().window('app'))).toBe(user);
  await expect(access(leftover)).rejects.toThrow();
});

it('starts again in time although the login program hangs', async () => {
  const client = await desktop.start({ environment });
  const page = await client.window('app');
  const children = execFileSync('ps', ['-o', 'pid=,args=', '--ppid', String(client.process.pid)]);
  const login = /^\s*(\d+) .*companions\/login\.js/m.exec(children.toString());
  process.kill(Number(login![1]), 'SIGSTOP');
  const asked = Date.now();
  await page.evaluate(() => window.ZyvoJSBridge.logout());
  expect(await client.ended).toBe(0);
  // Two seconds for the switch, five for the quit, and what the rest of the way takes.
  expect(Date.now() - asked).toBeLessThan(12_000);
  await client.successor().window('app');
});
