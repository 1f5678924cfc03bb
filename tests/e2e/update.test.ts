import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { open, readFile, rename, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { unpack } from '@main/updater/unpack';
import { publishArchive } from '../../build/package/archive';
import { clientFiles } from '../../build/package/clientFiles';
import { offer } from '../../build/package/offer';
import { testPassword } from '@service/testing';
import { prepareClient, startDesktop, type ClientWindows, type TestDesktop } from './harness';

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)));
const signingKey = generateKeyPairSync('ed25519').privateKey;
let desktop: TestDesktop;
let installed: string;
let updates: string;
let client: ChildProcess;
let windows: ClientWindows;

/** Packs the built client as the version, into a folder that becomes the feed later. */
async function pack(version: string): Promise<string> {
  const feed = join(updates, version);
  const client = { productName: 'ZyvoApp', version, files: clientFiles(root), signingKey };
  const { path } = await publishArchive(client, feed);
  return join(feed, path);
}

/** The client looks ten seconds after its start, so what it finds must be ready. */
async function offerPacked(version: string, rule: { message: string; force?: boolean }) {
  await rm(join(updates, 'feed'), { recursive: true, force: true });
  await rename(join(updates, version), join(updates, 'feed'));
  offer({ version, url: 'feed/', ...rule }, join(updates, 'production.json'));
}

beforeAll(async () => {
  desktop = await startDesktop();
  installed = join(desktop.dataFolder, 'installed');
  updates = join(desktop.service.dataFolder, 'updates');
  const archive = await pack('5.2.1611');
  const unpacked = join(desktop.dataFolder, 'unpacked');
  await unpack(archive, unpacked);
  const installer = join(unpacked, 'out', 'installer.js');
  await promisify(execFile)(process.execPath, [installer, installed]);

  await pack('5.2.1612');
  await offerPacked('5.2.1612', { message: '更快了' });
  const file = await open(await pack('5.2.1613'), 'r+');
  await file.write(Buffer.from('tampered'), 0, 8, 1_000_000);
  await file.close();

  const prepared = await prepareClient({ ...desktop, account: 'mira', password: testPassword });
  client = spawn(join(installed, 'zyvo'), { env: prepared.environment, stdio: 'ignore' });
  windows = prepared.windows();
});
afterAll(async () => {
  const main = await windows?.window('app').catch(() => undefined);
  await quit(main);
  await windows?.close();
  await vi.waitFor(async () => expect(await runningPrograms()).not.toContain(installed), 20_000);
  await desktop?.remove();
});

const runningPrograms = async (): Promise<string> =>
  (await promisify(execFile)('ps', ['-axo', 'args'])).stdout;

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
  const question = await windows.window('.shell');
  await question.getByText('更快了').waitFor();
  await question.getByRole('button', { name: '确认' }).click();
  await once(client, 'exit');
  await offerPacked('5.2.1613', { message: '请更新', force: true });

  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  await expect
    .poll(installation, { timeout: 20_000 })
    .toMatchObject({ current: '5.2.1612', previous: '5.2.1611', isProven: true });
});

it('stays as it is when a forced update was tampered with, and says so', async () => {
  const notice = await windows.window('.shell');
  await notice.getByText('请更新').waitFor();
  expect(await notice.getByRole('button').allInnerTexts()).toEqual(['确认']);
  await notice.getByRole('button').click();
  const progress = await windows.window('update');
  await progress.getByText('下载失败，请尝试手动下载。').waitFor();
  await progress.getByRole('button', { name: '关闭' }).click();
  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  expect(await installation()).toMatchObject({ current: '5.2.1612' });
});
