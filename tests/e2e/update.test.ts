import { execFile, spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdtemp, open, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { unpack } from '@main/updater/unpack';
import { publishArchive } from '../../build/package/archive';
import { clientFiles } from '../../build/package/clientFiles';
import { offer } from '../../build/package/offer';
import { seedAccount } from '@service/seed';
import { TEST_PASSWORD } from '@service/testing';
import {
  clickAway,
  desktopForTest,
  freePort,
  processesOf,
  signIn,
  type ClientWindows,
  type TestDesktop,
} from './harness';

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)));
const signingKey = generateKeyPairSync('ed25519').privateKey;
let desktop: TestDesktop;
let installed: string;
let updates: string;
let packed: string;

/** Packs the built client as the version, into a feed of its own. */
async function pack(version: string): Promise<string> {
  const feed = join(packed, version);
  const client = { productName: 'ZyvoApp', version, files: clientFiles(root), signingKey };
  const { path } = await publishArchive(client, feed);
  return join(feed, path);
}

/** Offers a copy of the newer version, and answers the path of its archive. */
async function offerUpdate(rule: { message: string; force?: boolean }): Promise<string> {
  const feed = join(updates, 'feed');
  await cp(join(packed, '5.2.1612'), feed, { recursive: true });
  offer({ version: '5.2.1612', url: 'feed/', ...rule }, join(updates, 'production.json'));
  return join(
    feed,
    (await readdir(feed)).find((name) => name.endsWith('.zip'))!,
  );
}

beforeAll(async () => {
  packed = await mkdtemp(join(tmpdir(), 'packed-'));
  const [archive] = await Promise.all([pack('5.2.1611'), pack('5.2.1612')]);
  await unpack(archive, join(packed, 'unpacked'));
  return () => rm(packed, { recursive: true });
});

beforeEach(async () => {
  desktop = await desktopForTest();
  installed = join(desktop.dataFolder, 'installed');
  updates = join(desktop.service.dataFolder, 'updates');
  const installer = join(packed, 'unpacked', 'out', 'installer.js');
  await promisify(execFile)(process.execPath, [installer, installed]);
});

async function startInstalled(
  account = 'mira',
  serviceAddress = desktop.serviceAddress,
): Promise<ClientWindows & { ended: Promise<unknown> }> {
  const { environment, windows } = await desktop.prepare({ account, serviceAddress });
  const client = spawn(join(installed, 'zyvo'), { env: environment, stdio: 'ignore' });
  return { ...windows(), ended: once(client, 'exit') };
}

async function accept(windows: ClientWindows, message: string): Promise<void> {
  const question = await windows.window('.shell');
  await question.getByText(message).waitFor();
  await clickAway(question.getByRole('button', { name: '确认' }));
}

const versionOf = (page: Page): Promise<string> =>
  page.evaluate(() => window.ZyvoJSBridge.sentryVer);

const installation = async (): Promise<object> =>
  JSON.parse(await readFile(join(installed, 'installation.json'), 'utf8')) as object;

it('becomes the version that the user accepts, and so does its own service', async () => {
  const serviceData = join(desktop.dataFolder, 'ZyvoService');
  await seedAccount(serviceData, 'lin', TEST_PASSWORD, '林一');
  updates = join(serviceData, 'updates');
  await offerUpdate({ message: '更快了' });
  const windows = await startInstalled('lin', `http://zyvo.localhost:${await freePort()}`);
  const page = await windows.window('app');
  expect(await versionOf(page)).toContain('5.2.1611');
  // The client starts itself anew, and is no child of its launcher from then on.
  const holder = () => readFile(join(desktop.dataFolder, 'Morvane/ZyvoApp/shell/instance.pid'));
  const former = await holder();
  await page.evaluate(() => void window.ZyvoJSBridge.logout());
  await expect.poll(holder).not.toEqual(former);
  await accept(windows, '更快了');
  await windows.ended;

  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  await expect
    .poll(installation)
    .toMatchObject({ current: '5.2.1612', previous: '5.2.1611', isProven: true });
  const servicesOf = (version: string) =>
    processesOf(desktop.dataFolder, `${version}/out/service/index.js`);
  await expect.poll(() => servicesOf('5.2.1612')).toHaveLength(1);
  await expect.poll(() => servicesOf('5.2.1611')).toEqual([]);
});

it('installs an update that is accepted at the sign-in screen', async () => {
  await offerUpdate({ message: '更快了' });
  const windows = await startInstalled('');
  await windows.signInScreen();
  await accept(windows, '更快了');
  await windows.ended;
  expect(await installation()).toMatchObject({ current: '5.2.1612' });
  expect(await versionOf(await signIn(windows, 'mira'))).toContain('5.2.1612');
});

it('stays as it is when a forced update was tampered with, and says so', async () => {
  const file = await open(await offerUpdate({ message: '请更新', force: true }), 'r+');
  await file.write(Buffer.from('tampered'), 0, 8, 1_000_000);
  await file.close();
  const windows = await startInstalled();
  const notice = await windows.window('.shell');
  await notice.getByText('请更新').waitFor();
  expect(await notice.getByRole('button').allInnerTexts()).toEqual(['确认']);
  await clickAway(notice.getByRole('button'));
  const progress = await windows.window('update');
  await progress.getByText('下载失败，请尝试手动下载。').waitFor();
  await clickAway(progress.getByRole('button', { name: '关闭' }));
  expect(await versionOf(await windows.window('app'))).toContain('5.2.1611');
  expect(await installation()).toMatchObject({ current: '5.2.1611' });
});
