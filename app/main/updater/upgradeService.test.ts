/*
 * Takes updates from the rules to the relaunch, with a test service that serves the feed, an
 * installation in a temporary folder, and fakes for the dialogs, the application and the update
 * window. The fakes note in `steps` what is asked of them, and `shell.boxes` keeps the message
 * boxes, so the tests can compare what happened and in which order. Before each test 5.2.1611 is
 * installed and a signed 9.0.0 is on offer. An accepted update goes on after `checkUpdate` has
 * resolved, so the tests wait for a step such as `exit` before they look at the installation.
 */
import { generateKeyPairSync, type KeyObject } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { publishArchive, updateKeyOf } from '../../../build/package/archive';
import { offer } from '../../../build/package/offer';
import { startTestService, type TestService } from '@service/testing';
import type { MessageBoxOptions } from '@shell/api';
import { FakeShell } from '../testing/fakeShell';
import { AutoUpdater } from './autoUpdater';
import { feedFileName } from './feed';
import { Installation } from '@base/client/installation';
import { UpgradeService } from './upgradeService';

const makeKey = (): KeyObject => generateKeyPairSync('ed25519').privateKey;
const ownKey = makeKey();
const VERSION = '9.0.0';
let service: TestService;
let folder: string;
let updates: string;
let shell: FakeShell;
/**
 * Gives the index of the button that the user presses: in an ordinary offer 0 cancels and 1
 * accepts.
 */
let answer: (box: MessageBoxOptions) => number;
let upgrade: UpgradeService;
let installation: Installation;
let steps: string[];
/** Unsaved work stops the quit. */
let isStopped = false;
/** Ends the way of an archive in its middle. */
let isCut = false;

beforeAll(async () => {
  const intercept = async (request: IncomingMessage, response: ServerResponse) => {
    if (!isCut || !request.url?.endsWith('.zip')) return false;
    // The header promises 1000 bytes, but the connection ends after 500, so the download breaks
    // off in its middle.
    response.writeHead(200, { 'content-length': 1000 });
    response.write(Buffer.alloc(500), () => response.destroy());
    return true;
  };
  service = await startTestService({ intercept });
  updates = join(service.dataFolder, 'updates');
});
afterAll(() => service.remove());

beforeEach(async () => {
  isCut = isStopped = false;
  folder = await mkdtemp(join(tmpdir(), 'installed-'));
  installation = new Installation(join(folder, 'client'));
  // The old version gets in by staging and `switchTo`, as `install` does it too.
  await installation.switchTo('5.2.1611', await stageOldVersion());
  await publish();
  answer = () => 1;
  open(installation);
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Begins with empty `steps` and a new shell, so a test that calls it again sees only what the new
 * service does. `undefined` stands for a working copy, which has no installation.
 */
function open(installed: Installation | undefined): void {
  steps = [];
  shell = new FakeShell();
  shell.answerBox = (box) => ({ response: answer(box) });
  const application = {
    relaunch: ({ program }: { program?: string } = {}) => void steps.push(`relaunch ${program}`),
    exit: () => void steps.push('exit'),
  };
  upgrade = new UpgradeService({
    autoUpdater: new AutoUpdater({
      application,
      installation: installed,
      product: 'ZyvoApp',
      version: '5.2.1611',
      publicKey: updateKeyOf(ownKey),
    }),
    dialogs: shell.dialogs,
    openUpdateWindow: () => ({
      setProgress: (processed, total) => void steps.push(`${processed} of ${total}`),
      setForce: (force) => void steps.push(`too old: ${force}`),
      setFail: (fail) => void steps.push(`failed: ${fail}`),
      focus: () => {},
      close: async () => void steps.push('window closed'),
      once: () => {},
    }),
    configAddress: () => `${service.address}/update/production.json`,
    uid: () => 123,
  });
  upgrade.connect({
    window: () => undefined,
    focusOrReOpen: () => {},
    async quit(relaunch, forUpdate) {
      steps.push(`quit ${relaunch} ${forUpdate}`);
      if (isStopped) return false;
      // The delay gives an installation that doesn't wait for the quit the time to show: the next
      // step would then name 9.0.0 instead of 5.2.1611.
      await new Promise((resolve) => setTimeout(resolve, 50));
      steps.push(`all closed, ${installation.current} installed`);
      return true;
    },
  });
}

async function stageOldVersion(): Promise<string> {
  const staging = await installation.makeStaging();
  await mkdir(join(staging, 'out'));
  await writeFile(join(staging, 'out', 'starter.mjs'), '');
  return staging;
}

async function publish({ productName = 'ZyvoApp', signingKey = ownKey } = {}): Promise<string> {
  // Any file will do as content, since the relaunch is only noted and nothing packed is run.
  const files = new Map([['out/index.js', import.meta.filename]]);
  const feed = join(updates, 'feed');
  const { path } = await publishArchive({ productName, version: VERSION, files, signingKey }, feed);
  offer({ version: VERSION, url: 'feed/', message: '更快了' }, join(updates, 'production.json'));
  return join(feed, path);
}

const asked = () => shell.boxes.map(({ detail, buttons }) => `${detail}: ${buttons?.join()}`);

it('installs what the user accepts, once the client has quit in order', async () => {
  expect(await upgrade.checkUpdate({ auto: true })).toBe(true);
  expect(asked()).toEqual(['更快了: 取消,确认']);
  expect(shell.boxes[0]?.message).toBe('发现新版本，是否从 5.2.1611 更新到 9.0.0？');
  await vi.waitFor(() => expect(steps).toContain('exit'));
  // The progress reports are left out so that the order of the other steps can be compared
  // exactly. The old version must still be current when everything is closed, and the relaunch
  // comes after that.
  expect(steps.filter((step) => !/ of 100/.test(step))).toEqual([
    'window closed',
    'quit false true',
    'all closed, 5.2.1611 installed',
    `relaunch ${installation.starter}`,
    'exit',
  ]);
  expect(steps).toContain('100 of 100');
  expect(installation.current).toBe(VERSION);
});

it('goes on with an update that comes down when the running version proves itself', async () => {
  // The replacement holds for one call, so the call inside it reaches the real method. The version
  // proves itself while the update lies in staging, and the file `unpacked` shows at the end that
  // the staging folder survived this and became the new version.
  vi.spyOn(installation, 'makeStaging').mockImplementationOnce(async () => {
    const staging = await installation.makeStaging();
    await writeFile(join(staging, 'unpacked'), '');
    await installation.prove('5.2.1611');
    return staging;
  });
  await upgrade.checkUpdate({ auto: true });
  await vi.waitFor(() => expect(steps).toContain('exit'));
  expect(await readdir(installation.versionFolder(VERSION))).toContain('unpacked');
});

it('asks once a run by itself, and whenever the user wants to know', async () => {
  answer = () => 0;
  await upgrade.checkUpdate({ auto: true });
  // The user has declined by now, so a second automatic check in the same run must stay silent.
  await upgrade.checkUpdate({ auto: true });
  expect(asked()).toHaveLength(1);
  await upgrade.manualCheck();
  expect(asked()).toHaveLength(2);
  expect(steps).toEqual([]);
});

it('opens one box, however often the user asks', async () => {
  let close = (): void => {};
  // Keeps the box open until the test calls `close`, so the three checks overlap.
  const closed = new Promise<void>((resolve) => (close = resolve));
  const show = vi.spyOn(shell.dialogs, 'showMessageBox').mockImplementation(async () => {
    await closed;
    return { response: 0, checkboxChecked: false };
  });
  const ask = vi.spyOn(upgrade, 'requestForUpdate');
  const checks = [
    upgrade.checkUpdate({ auto: true }),
    upgrade.manualCheck(),
    upgrade.manualCheck(),
  ];
  // Closing the box earlier could let the checks pass one after the other, and the test would no
  // longer show that they share it.
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  close();
  await Promise.all(checks);
  expect(show).toHaveBeenCalledOnce();
  await upgrade.manualCheck();
  // Once the box is closed, the next check opens a new one.
  expect(show).toHaveBeenCalledTimes(2);
});

it('tells who waits for a check that it has an outcome, before that is answered', async () => {
  // The promise never settles, like a box that nobody answers; the method has to resolve all the
  // same.
  const show = vi.spyOn(shell.dialogs, 'showMessageBox').mockReturnValue(new Promise(() => {}));
  await upgrade.manualCheckToOutcome();
  expect(show).toHaveBeenCalledOnce();
});

it('installs an update that unsaved work has stopped when the client ends', async () => {
  isStopped = true;
  await upgrade.checkUpdate({ auto: true });
  await vi.waitFor(() => expect(steps).toContain('quit false true'));
  expect(installation.current).toBe('5.2.1611');
  // The switch is made up for without a relaunch or an exit, because the client is ending anyway.
  await upgrade.installStopped();
  expect(installation.current).toBe(VERSION);
  expect(steps).not.toContain('exit');
});

it('tells once that a newer version has failed', async () => {
  installation.markFailed(VERSION);
  // Only these two timers are faked; everything else, such as access to files, runs on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    for (const boxes of [[expect.stringContaining(`版本 ${VERSION} 更新失败`)], []]) {
      open(installation);
      // Keeps the automatic check, due after ten seconds, from adding a box of its own.
      vi.spyOn(upgrade, 'checkUpdate').mockResolvedValue(true);
      await vi.advanceTimersByTimeAsync(10_001);
      // The second round opens a new service over the same installation and expects no box, so it
      // must be remembered there that the user was told.
      expect(asked()).toEqual(boxes);
    }
  } finally {
    vi.useRealTimers();
  }
});

it('offers a version that failed before only to those who ask', async () => {
  const stateFile = join(installation.folder, 'installation.json');
  const state = JSON.parse(await readFile(stateFile, 'utf8')) as object;
  // The starter is a process of its own and notes a failed version in this file in the same way.
  await writeFile(stateFile, JSON.stringify({ ...state, broken: [VERSION] }));
  answer = () => 0;
  await upgrade.checkUpdate({ auto: true });
  expect(asked()).toEqual([]);
  await upgrade.checkUpdate({ auto: false });
  expect(asked()).toHaveLength(1);
});

it('leaves no choice when the update is forced', async () => {
  const message = '请更新';
  offer({ version: VERSION, url: 'feed/', message, force: true }, join(updates, 'production.json'));
  // A forced update has a single button, so index 0, which cancels an ordinary offer, accepts
  // here.
  answer = () => 0;
  expect(await upgrade.checkUpdate({ auto: true })).toBe(true);
  expect(asked()).toEqual(['请更新: 确认']);
  await vi.waitFor(() => expect(steps).toContain('exit'));
  expect(steps).toContain('too old: true');
});

it.each<[string, () => unknown]>([
  ['breaks off', () => (isCut = true)],
  [
    'was changed on its way',
    async () => {
      const path = await publish();
      const archive = await readFile(path);
      // Flipping one bit leaves the size as the feed states it, so the digest has to tell the
      // difference.
      archive[100]! ^= 1;
      await writeFile(path, archive);
    },
  ],
  ['was signed by somebody else', () => publish({ signingKey: makeKey() })],
  ['is another product', () => publish({ productName: 'Other' })],
  [
    'is an old archive under a new number',
    async () => {
      const feedFile = join(updates, 'feed', feedFileName());
      const feed = await readFile(feedFile, 'utf8');
      // Archive, digest and signature still match each other; only the number in the feed and in
      // the rule is raised. The update must fail because the archive holds 9.0.0.
      await writeFile(feedFile, feed.replace('version: 9.0.0', 'version: 9.0.1'));
      offer({ version: '9.0.1', url: 'feed/' }, join(updates, 'production.json'));
    },
  ],
])(
  'says that the download failed when it %s, stays as it is, and takes no version for broken',
  async (_name, prepare) => {
    await prepare();
    expect(await upgrade.checkUpdate({ auto: false })).toBe(true);
    await vi.waitFor(() => expect(steps).toContain('failed: true'), 3000);
    expect(steps.join()).not.toMatch(/quit|exit/);
    // The version is read from the feed because one case raises it to 9.0.1.
    const { updateInfo } = await upgrade.checkYml('feed/');
    expect(installation.hasFailed(updateInfo.version)).toBe(false);
    expect(installation.current).toBe('5.2.1611');
  },
);

it('tells the user that there is nothing newer, or that it could not find out', async () => {
  // An empty list is a valid answer that there is nothing newer, while text that can't be parsed
  // leaves the question open; the user must be able to tell the two apart.
  await writeFile(join(updates, 'production.json'), '{"update_info_list": []}');
  await upgrade.manualCheck();
  await writeFile(join(updates, 'production.json'), 'no JSON');
  await upgrade.manualCheck();
  expect(asked()).toEqual(['当前为最新版本: 确认', '检查更新失败，请检查网络后重试: 确认']);
  // The tests share this folder, so the unreadable rules must not stay for the next one.
  await rm(join(updates, 'production.json'));
});

it('says that a working copy can’t be updated', async () => {
  open(undefined);
  // An automatic check stays silent in a working copy; only a user who asks is told.
  await upgrade.checkUpdate({ auto: true });
  expect(asked()).toEqual([]);
  await upgrade.manualCheck();
  expect(asked()).toEqual([expect.stringContaining('无法自动更新')]);
  expect(steps).toEqual([]);
});

it('looks after ten seconds, then every six hours, and puts it off after the user looked', async () => {
  // The timers have to be faked before `open`, which sets the first one.
  vi.useFakeTimers();
  try {
    open(undefined);
    const check = vi.spyOn(upgrade, 'checkUpdate').mockResolvedValue(false);
    await vi.advanceTimersByTimeAsync(9_999);
    expect(check).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(2);
    expect(check).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(21_000_000);
    await upgrade.manualCheck();
    await vi.advanceTimersByTimeAsync(21_000_000);
    // Six hours are 21,600,000 ms. The second call is the user's own check, which starts the wait
    // anew, so 21,000,000 ms after it nothing more has happened; the next 600,000 ms complete the
    // six hours and bring the third.
    expect(check).toHaveBeenCalledTimes(2);
    await vi.advanceTimersByTimeAsync(600_000);
    expect(check).toHaveBeenCalledTimes(3);
  } finally {
    vi.useRealTimers();
  }
});
