/*
 * Installs the packed client in a test folder and takes it through updates that succeed, fail or
 * were changed on the way. Versions 5.2.1611 and 5.2.1612 are packed once from the same build, and
 * the older one is installed anew before each test. A test then places an archive and an offer in
 * `updates`, or installs a broken version directly, and starts the installed client. What happened
 * is read from the version in its windows, from `installation.json` and from the running services.
 * `updates` has to point at the right service's folder before `offerUpdate` is called.
 */
import { execFile, spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { cp, mkdtemp, open, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { Installation } from '@base/client/installation';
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
  itemNamed,
  processesOf,
  signIn,
  type ClientWindows,
  type TestDesktop,
} from './harness';

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)));
/**
 * One key for the whole run, so both versions carry signatures of the same signer.
 */
const signingKey = generateKeyPairSync('ed25519').privateKey;
let desktop: TestDesktop;
let installed: string;
let updates: string;
/**
 * Shared by all tests, which copy from it and leave it as it is.
 */
let packed: string;

/** Packs the built client as the version, into a feed of its own. */
async function pack(version: string): Promise<string> {
  const feed = join(packed, version);
  const client = { productName: 'ZyvoApp', version, files: clientFiles(root), signingKey };
  // The path in the answer is relative to the feed, hence the join.
  const { path } = await publishArchive(client, feed);
  return join(feed, path);
}

/**
 * Installs a version whose service gives the database a newer form, and then fails where `FAULT` says
 * so. Its client always fails: for "work", once somebody has registered.
 */
async function installFaulty(): Promise<void> {
  const installation = new Installation(installed);
  const staging = await installation.makeStaging();
  await cp(join(packed, 'unpacked'), staging, { recursive: true });
  const change = async (name: string, changed: (text: string) => string): Promise<void> => {
    const text = await readFile(join(staging, name), 'utf8');
    // `replace` returns the text as it was when nothing matches. Without this check, a build that
    // looks different would be installed in working order, and the test would prove nothing.
    expect(changed(text)).not.toBe(text);
    await writeFile(join(staging, name), changed(text));
  };
  await change('package.json', (text) => text.replace('5.2.1611', '5.2.1612'));
  // Goes directly before the declaration, which `$&` puts back, so the additional step is in the
  // list by the time that line runs.
  const step = 'steps.push("CREATE TABLE newer (id INTEGER)");';
  // The readers share the database's code with the service, so it stands in a file of its own.
  await change(await fileWith(staging, 'var newestForm = '), (text) =>
    text.replace(/^var newestForm = /m, `${step}$&`),
  );
  // Keeps the whole line of the call and adds the throw behind it, so with `FAULT=service` the
  // service gets through that call and fails right after it.
  await change('out/service/index.js', (text) =>
    text.replace(
      /^\tendFormerFormAtWork\(.*$/m,
      '$&if (process.env.FAULT === "service") throw new Error("at fault");',
    ),
  );
  // Replaces the whole main program, whatever it held. It exits with 1 for each fault; for "work"
  // it waits for the registration first, so that the newer service has stored something by then.
  await change(
    'out/main/index.js',
    () => `
      const address = process.env.ZYVO_SERVICE.replace('zyvo.localhost', '127.0.0.1');
      const headers = { 'content-type': 'application/json' };
      const body = JSON.stringify({ account: 'newcomer', password: 'correct horse' });
      if (process.env.FAULT === 'work')
        await fetch(address + '/account/register', { method: 'POST', headers, body });
      process.exit(1);`,
  );
  // Comes last, so the version is switched to only when all the changes are written.
  await installation.switchTo('5.2.1612', staging);
}

/** The built program that holds this text. */
async function fileWith(folder: string, text: string): Promise<string> {
  // The names are relative to the folder, like `out/service/index.js`. Renderer files are left
  // out, and the first match wins.
  for (const name of await readdir(folder, { recursive: true })) {
    if (!/^out.*\.js$/.test(name) || name.includes('renderer')) continue;
    if ((await readFile(join(folder, name), 'utf8')).includes(text)) return name;
  }
  throw new Error(`No program holds "${text}"`);
}

/** Offers a copy of the newer version, and answers the path of its archive. */
async function offerUpdate(rule: { message: string; force?: boolean }): Promise<string> {
  const feed = join(updates, 'feed');
  // A copy, because one test overwrites bytes in the archive that this function names.
  await cp(join(packed, '5.2.1612'), feed, { recursive: true });
  offer({ version: '5.2.1612', url: 'feed/', ...rule }, join(updates, 'production.json'));
  return join(
    feed,
    (await readdir(feed)).find((name) => name.endsWith('.zip'))!,
  );
}

beforeAll(async () => {
  packed = await mkdtemp(join(tmpdir(), 'packed-'));
  // Both are packed at once, but just the older archive is unpacked: it serves as the installer's
  // source and as the base of the faulty version.
  const [archive] = await Promise.all([pack('5.2.1611'), pack('5.2.1612')]);
  await unpack(archive, join(packed, 'unpacked'));
  // Vitest runs a function that `beforeAll` returns after the last test.
  return () => rm(packed, { recursive: true });
});

beforeEach(async () => {
  desktop = await desktopForTest();
  installed = join(desktop.dataFolder, 'installed');
  // The folder of the test's own service. A test in which the client brings its own service sets
  // this anew.
  updates = join(desktop.service.dataFolder, 'updates');
  const installer = join(packed, 'unpacked', 'out', 'installer.js');
  await promisify(execFile)(process.execPath, [installer, installed]);
});

async function startInstalled(
  account = 'mira',
  serviceAddress = desktop.serviceAddress,
  variables: NodeJS.ProcessEnv = {},
): Promise<ClientWindows & { ended: Promise<unknown> }> {
  const { environment, windows } = await desktop.prepare({ account, serviceAddress });
  const env = { ...environment, ...variables };
  const client = spawn(join(installed, 'zyvo'), { env, stdio: 'ignore' });
  // The exit is listened for from the start, so a test may await `ended` late without missing it.
  return { ...windows(), ended: once(client, 'exit') };
}

async function accept(windows: ClientWindows, message: string): Promise<void> {
  const question = await windows.window('.shell');
  await question.getByText(message).waitFor();
  await clickAway(question.getByRole('button', { name: '确认' }));
}

const servicesOf = (version: string) =>
  processesOf(desktop.dataFolder, `${version}/out/service/index.js`);

const versionOf = (page: Page): Promise<string> =>
  page.evaluate(() => window.ZyvoJSBridge.sentryVer);

/**
 * Reads the file at each call, which lets `expect.poll` wait for a change. Inside `installFaulty`
 * the same name means a local object.
 */
const installation = async (): Promise<object> =>
  JSON.parse(await readFile(join(installed, 'installation.json'), 'utf8')) as object;

it('packs a new version beside the client that runs', async () => {
  const launcher = join(root, 'out/launcher.js');
  // The same inode and modification time after packing show that the launcher in use was neither
  // replaced nor written to.
  const former = await stat(launcher);
  await cp(join(packed, '5.2.1611'), join(updates, 'feed'), { recursive: true });
  const { environment } = await desktop.prepare();
  const order = ['run', 'package', '--', '--updates', updates, '--offer', '更快了'];
  await promisify(execFile)('npm', order, { cwd: root, env: environment });
  expect(await stat(launcher)).toMatchObject({ ino: former.ino, mtimeMs: former.mtimeMs });
  const windows = await startInstalled();
  await (await windows.window('.shell')).getByText('更快了').waitFor();
});

it('becomes the version that the user accepts, and so does its own service', async () => {
  const serviceData = join(desktop.dataFolder, 'ZyvoService');
  await seedAccount(serviceData, 'lin', TEST_PASSWORD, '林一');
  updates = join(serviceData, 'updates');
  await offerUpdate({ message: '更快了' });
  // The address has a free port, where no service of the test listens, so the client has to start
  // its own. That one finds the seeded account and the offer in `serviceData`.
  const windows = await startInstalled('lin', `http://zyvo.localhost:${await freePort()}`);
  const page = await windows.window('app');
  expect(await versionOf(page)).toContain('5.2.1611');
  // The client starts itself anew, and is no child of its launcher from then on.
  const holder = () => readFile(join(desktop.dataFolder, 'Morvane/ZyvoApp/shell/instance.pid'));
  const former = await holder();
  // `void` drops the result, so `evaluate` doesn't wait for an answer from a page that is about to
  // go away.
  await page.evaluate(() => void window.ZyvoJSBridge.logout());
  await expect.poll(holder).not.toEqual(former);
  await accept(windows, '更快了');
  await windows.ended;

  expect(await versionOf(await windows.window('app'))).toContain('5.2.1612');
  // Polled, because the new version's window can be there before the file says that it is proven.
  await expect
    .poll(installation)
    .toMatchObject({ current: '5.2.1612', previous: '5.2.1611', isProven: true });
  await expect.poll(() => servicesOf('5.2.1612')).toHaveLength(1);
  await expect.poll(() => servicesOf('5.2.1611')).toEqual([]);
});

it.each([
  { fault: 'client', service: '5.2.1611' },
  { fault: 'service', service: '5.2.1611' },
  { fault: 'work', service: '5.2.1612' },
])('shows the drive again after an update that fails ($fault)', async ({ fault, service }) => {
  await seedAccount(join(desktop.dataFolder, 'ZyvoService'), 'lin', TEST_PASSWORD, '林一');
  await installFaulty();
  const address = `http://zyvo.localhost:${await freePort()}`;
  const page = await (await startInstalled('lin', address, { FAULT: fault })).window('app');
  expect(await versionOf(page)).toContain('5.2.1611');
  await itemNamed(page, '工作').waitFor();
  expect(await servicesOf(service)).toHaveLength(1);
});

it('installs an update that is accepted at the sign-in screen', async () => {
  await offerUpdate({ message: '更快了' });
  // Without an account the client starts at the sign-in screen.
  const windows = await startInstalled('');
  await windows.signInScreen();
  await accept(windows, '更快了');
  await windows.ended;
  expect(await installation()).toMatchObject({ current: '5.2.1612' });
  expect(await versionOf(await signIn(windows, 'mira'))).toContain('5.2.1612');
});

it('stays as it is when a forced update was tampered with, and says so', async () => {
  // `r+` writes in place without emptying the file. Eight bytes from offset 1,000,000 are
  // replaced, which changes the content but not the length of an archive that reaches that far.
  const file = await open(await offerUpdate({ message: '请更新', force: true }), 'r+');
  await file.write(Buffer.from('tampered'), 0, 8, 1_000_000);
  await file.close();
  const windows = await startInstalled();
  const notice = await windows.window('.shell');
  await notice.getByText('请更新').waitFor();
  // A forced update offers nothing but the confirmation, so there is no button to put it off.
  expect(await notice.getByRole('button').allInnerTexts()).toEqual(['确认']);
  await clickAway(notice.getByRole('button'));
  const progress = await windows.window('update');
  await progress.getByText('下载失败，请尝试手动下载。').waitFor();
  await clickAway(progress.getByRole('button', { name: '关闭' }));
  expect(await versionOf(await windows.window('app'))).toContain('5.2.1611');
  expect(await installation()).toMatchObject({ current: '5.2.1611' });
});
