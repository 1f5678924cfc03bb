import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { open, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { unpack } from '../../app/main/updater/unpack';
import { publishArchive } from '../../build/package/archive';
import { clientFiles } from '../../build/package/clientFiles';
import { offer } from '../../build/package/offer';
import { testPassword } from '../../service/testing';
import { prepareClient, startDesktop, type ClientWindows, type TestDesktop } from './harness';

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)));
const signingKey = generateKeyPairSync('ed25519').privateKey;
let desktop: TestDesktop;
let installed: string;
let updates: string;
let client: ChildProcess;
let windows: ClientWindows;

const publish = async (version: string): Promise<string> => {
  const files = clientFiles(root);
  const feed = join(updates, 'feed');
  const { path } = await publishArchive(
    { productName: 'ZyvoApp', version, files, signingKey },
    feed,
  );
  return join(feed, path);
};

beforeAll(async () => {
  desktop = await startDesktop();
  installed = join(desktop.dataFolder, 'installed');
  updates = join(desktop.service.dataFolder, 'updates');
  const archive = await publish('5.2.1611');
  const unpacked = join(desktop.dataFolder, 'unpacked');
  await unpack(archive, unpacked);
  const installer = join(unpacked, 'out', 'installer.js');
  await promisify(execFile)(process.execPath, [installer, installed]);

  const prepared = await prepareClient({ ...desktop, account: 'mira', password: testPassword });
  client = spawn(join(installed, 'zyvo'), { env: prepared.environment, stdio: 'inherit' });
  windows = prepared.windows();
});
afterAll(async () => {
  const main = await windows?.window('app').catch(() => undefined);
  await quit(main);
  await windows?.close();
  await desktop?.remove();
});

async function quit(main: Page | undefined): Promise<void> {
  if (!main) return;
  const closed = main.waitForEvent('close');
  await main.evaluate(() => window.ZyvoJSBridge.quit());
  await closed;
}

const versionOf = (page: Page): Promise<string> =>
  page.evaluate(() => window.ZyvoJSBridge.sentryVer);

const installation = async (): Promise<object> =>
  JSON.parse(await readFile(join(installed, 'installation.json'), 'utf8')) as object;

it('becomes the version that the user accepts', async () => {
  expect(await versionOf(await windows.window('app'))).toContain('5.2.1611');
  await publish('5.2.1612');
  offer({ version: '5.2.1612', url: 'feed/', message: '更快了' }, join(updates, 'production.json'));

  const question = await windows.window('.shell');
  await question.getByText('更快了').waitFor();
  await question.getByRole('button', { name: '确认' }).click();
  await once(client, 'exit');

  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  await expect
    .poll(installation, { timeout: 20_000 })
    .toMatchObject({ current: '5.2.1612', previous: '5.2.1611', isProven: true });
});

it('stays as it is when a forced update was tampered with, and says so', async () => {
  const file = await open(await publish('5.2.1613'), 'r+');
  await file.write(Buffer.from('tampered'), 0, 8, 1_000_000);
  await file.close();
  const message = '请更新';
  offer(
    { version: '5.2.1613', url: 'feed/', message, force: true },
    join(updates, 'production.json'),
  );

  const notice = await windows.window('.shell');
  await notice.getByText(message).waitFor();
  expect(await notice.getByRole('button').allInnerTexts()).toEqual(['确认']);
  await notice.getByRole('button').click();
  const progress = await windows.window('update');
  await progress.getByText('下载失败，请尝试手动下载。').waitFor();
  if (process.env.ZYVO_PICTURES) {
    await progress.screenshot({ path: join(process.env.ZYVO_PICTURES, 'update-failed.png') });
  }
  await progress.getByRole('button', { name: '关闭' }).click();
  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  expect(await installation()).toMatchObject({ current: '5.2.1612' });
});
