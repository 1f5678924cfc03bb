import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { testPassword } from '@service/testing';
import {
  prepareClient,
  startDesktop,
  startDisplay,
  startWebBrowser,
  type TestClient,
  type TestDesktop,
  type WebBrowser,
} from './harness';

let desktop: TestDesktop;
/** Signed in as before, and asks for an account when it has none. */
let remembered: TestClient;
const display = await startDisplay();

beforeAll(async () => {
  desktop = await startDesktop();
});
afterAll(async () => {
  await desktop?.remove();
  display?.close();
});

/** What the main window is asked for, once its transfers are set up. */
async function requestsOf(main: Page): Promise<() => Promise<unknown[]>> {
  await main.waitForFunction(() => window.ZyvoJSBridge !== undefined);
  await main.evaluate(() => {
    const requests: unknown[] = [];
    Object.assign(window, { requests });
    window.ZyvoJSBridge.on('EXTERNAL_REQUEST', (_event, request) => requests.push(request));
    window.ZyvoJSBridge.app.updateStore({ manager: { ready: true } });
  });
  return () => main.evaluate(() => (window as unknown as { requests: unknown[] }).requests);
}

/** Follows the link of a page of the service, in the user's browser, which stays open. */
async function followLink(environment: NodeJS.ProcessEnv, query: string): Promise<WebBrowser> {
  const browser = await startWebBrowser(environment, desktop.serviceAddress);
  const page = await browser.open(`${desktop.serviceAddress}/open_client?${query}`);
  await page.getByRole('link').click();
  return browser;
}

async function quit(main: Page): Promise<void> {
  const closed = main.waitForEvent('close');
  await main.evaluate(() => window.ZyvoJSBridge.quit());
  await closed;
}

const download = (key: string) => ({ type: 'EXTERNAL_REQUEST_DOWNLOAD', payload: [key] });

it('takes the link that it is started with, and those of web pages while it runs', async () => {
  const client = await desktop.start({ args: ['zyvo://download?share_key=first'] });
  const requests = await requestsOf(await client.window('app'));
  await expect.poll(requests, { timeout: 10_000 }).toEqual([download('first')]);

  // Without a display the system's programs open no links; the running client needs none.
  const environment = { ...client.environment, DISPLAY: display?.name ?? ':0' };
  const browser = await followLink(environment, 'method=download&share_key=second');
  await expect.poll(requests, { timeout: 10_000 }).toEqual([download('first'), download('second')]);
  await browser.close();
  await client.stop();
});

it('opens pages of the service signed in', async () => {
  const opened = join(desktop.dataFolder, 'opened');
  const browser = join(desktop.dataFolder, 'browser.sh');
  await writeFile(browser, `#!/bin/sh\necho "$1" > "${opened}"\n`, { mode: 0o755 });
  const environment = { BROWSER: browser, DISPLAY: '' };
  remembered = await desktop.start({ account: '', password: '', environment });
  const main = await remembered.window('app');
  await main.evaluate((address) => void open(address), `${desktop.serviceAddress}/support`);
  const read = () => readFile(opened, 'utf8').catch(() => '');
  await expect.poll(read, { timeout: 10_000 }).toContain('s_url');

  // The service of this test goes by its number.
  const address = (await read()).trim().replaceAll('zyvo.localhost', '127.0.0.1');
  const response = await fetch(address, { redirect: 'manual' });
  expect(response.headers.get('location')).toContain('/support?version=');
  expect(response.headers.get('set-cookie')).toContain('zyvo_session');
  expect(await remembered.log()).not.toContain('clientkey');
});

it('asks before it follows a link of another account, and then follows it as that', async () => {
  const noah = await desktop.service.addUser('noah');
  const main = await remembered.window('app');
  await requestsOf(main);
  const link = `zyvo://download?uin=${noah.tickets.uin}&share_key=third`;
  await (
    await desktop.start({ args: [link] })
  ).ended;
  await main.getByText('当前帐户不一致，是否切换账号？').waitFor();
  await main.getByRole('button', { name: '确定' }).click();
  await remembered.ended;

  const successor = remembered.successor();
  const screen = await successor.signInScreen();
  await screen.getByLabel('账号', { exact: true }).fill('noah');
  await screen.getByLabel('密码', { exact: true }).fill(testPassword);
  await screen.keyboard.press('Enter');
  const next = await successor.window('app');
  const requests = await requestsOf(next);
  await expect.poll(requests, { timeout: 10_000 }).toEqual([download('third')]);
  await quit(next);
});

it.skipIf(!display)('is started by the link of a web page', async () => {
  const account = { account: 'mira', password: testPassword };
  const { environment, windows } = await prepareClient({ ...desktop, ...account });
  const browser = await followLink(
    { ...environment, DISPLAY: display!.name },
    'method=playVideo&fileId=film&pDirKey=folder',
  );
  const main = await windows().window('app');
  const requests = await requestsOf(main);
  const payload = { fileId: 'film', pDirKey: 'folder' };
  await expect
    .poll(requests, { timeout: 10_000 })
    .toEqual([{ type: 'EXTERNAL_REQUEST_PLAYVIDEO', payload }]);
  await quit(main);
  await browser.close();
});
