/*
 * Follows a session through account switches, refusals, lost connections, killed processes and
 * long spans of time. Before each test a new desktop is made whose requests pass through
 * `intercept` and whose clock runs ahead by `timePassed`; the tests steer it through `isCutOff`,
 * `timePassed` and `faults`. As these are variables of the module, the tests must not run
 * concurrently. Where a client ends by itself, a test generally awaits `client.ended` and goes on
 * with `client.successor()`.
 */
import { randomBytes } from 'node:crypto';
import { access, readdir, readlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import {
  button,
  clickAway,
  cloudTree,
  desktopForTest,
  downloadItem,
  dropPaths,
  goTo,
  namedService,
  processesOf,
  reachesService,
  recordedStates,
  signIn,
  signInAgain,
  writeTree,
  type TestDesktop,
} from './harness';

/**
 * For polls that may need up to a minute.
 */
const patiently = { timeout: 60_000 };
const day = 24 * 60 * 60_000;

let faults: Faults;
/**
 * Milliseconds by which the clock is ahead. `now` reads it at each call, so a test can move time
 * while the client runs.
 */
let timePassed: number;
/** The network leads nowhere. */
let isCutOff: boolean;
let desktop: TestDesktop;

beforeEach(async () => {
  faults = new Faults();
  timePassed = 0;
  isCutOff = false;
  const now = () => Date.now() + timePassed;
  const intercept: typeof faults.intercept = async (request, response) => {
    // The connection breaks without any response, and `faults` isn't asked while the network is
    // cut off.
    if (isCutOff) request.socket.destroy();
    return isCutOff || faults.intercept(request, response);
  };
  desktop = await desktopForTest({ ...(await namedService()), intercept, now, display: true });
});

/**
 * The bridge gives the account as a string, hence the `String(…)` around the service's `uin` in
 * the comparisons.
 */
const accountOf = (page: Page): Promise<string> =>
  page.evaluate(() => window.ZyvoJSBridge.loginInfo.uin);

it('signs in as somebody else after switching the account', async () => {
  const lin = await desktop.service.addUser('lin');
  const client = await desktop.start({ account: '', password: '' });
  const first = await signIn(client, 'mira');
  const mira = await accountOf(first);
  await first.evaluate(() => window.ZyvoJSBridge.logout());
  expect(await client.ended).toBe(0);
  const second = await signIn(client.successor(), 'lin');
  expect(await accountOf(second)).toBe(String(lin.tickets.uin));
  // Makes sure that the accounts differ; otherwise the check before it would also pass without a
  // switch.
  expect(mira).not.toBe(String(lin.tickets.uin));
});

it('asks for an account again when the service refused the one it had', async () => {
  faults.plan('RelqLogin', { kind: 'refuse', code: resultCodes.sessionEnded }, 2);
  const client = await desktop.start();
  const box = await client.window('.shell');
  await clickAway(box.getByRole('button'));
  expect(await client.ended).toBe(0);
  await signIn(client.successor(), 'mira');
});

it('waits for a service that is away, with ways to the proxy and out', async () => {
  // This run leaves a session behind, so the later starts with an empty account can reach the main
  // window without signing in.
  const first = await desktop.start();
  await first.window('app');
  await first.stop();

  isCutOff = true;
  const cutOff = await desktop.start({ account: '' });
  const connecting = await cutOff.window('connecting');
  await connecting.getByRole('link', { name: '代理设置' }).click();
  await (await cutOff.window('settings')).getByText('HTTP 代理').waitFor();
  await clickAway(connecting.getByRole('link', { name: '退出' }));
  await cutOff.ended;

  // Another service learns nothing of the session.
  const elsewhere = await desktop.start({ account: '', serviceAddress: 'http://zyvo.localhost:9' });
  await (await elsewhere.signInScreen()).getByRole('button', { name: '登录' }).waitFor();
  await elsewhere.stop();

  const late = await desktop.start({ account: '' });
  await (await late.window('connecting')).getByRole('link', { name: '代理设置' }).click();
  const settings = await late.window('settings');
  // Takes effect at the next request. Nobody clicks anything now: the client has to find the
  // service by itself and close the settings window too.
  isCutOff = false;
  await late.window('app');
  await expect.poll(() => settings.isClosed(), patiently).toBe(true);
});

it('opens again, with its transfers, each time that the browser dies, and says so', async () => {
  const { service, user, home } = desktop;
  service.addFile(user.mainFolder, 'film.dat', randomBytes(3_000_000));
  const client = await desktop.start();
  const page = await client.window('app');
  // Holds the download until `goOn` is called, so that it is still unfinished when the browser
  // dies, both times.
  const goOn = faults.hold('/download');
  await downloadItem(page, 'film.dat');
  // The transfer must be on record before the kill, or there would be nothing to take up again.
  await expect.poll(async () => Object.keys(await recordedStates(page))).toHaveLength(1);
  // Chromium makes this a symbolic link to the host name and process number: `my-host-1234` gives
  // 1234, as the part after the last hyphen counts.
  const lock = join(desktop.dataFolder, 'Morvane/ZyvoApp/shell/browser/SingletonLock');
  const killBrowser = async () =>
    process.kill(Number((await readlink(lock)).split('-').at(-1)), 'SIGKILL');
  await killBrowser();
  expect(await client.ended).toBe(0);
  // Two rounds: the first sees the notice and kills the browser again, the second only sees the
  // notice and leaves the client running for the download.
  for (const isLast of [false, true]) {
    const next = await client.successor().window('app');
    await next.getByText('Zyvo意外关闭，已重新打开').waitFor();
    if (isLast) break;
    const gone = next.waitForEvent('close');
    await killBrowser();
    await gone;
  }
  goOn();
  // The exact list also rules out a partial file or a second copy left by the interruptions.
  await expect.poll(() => readdir(join(home, 'Downloads')), patiently).toEqual(['film.dat']);
});

it('goes on after a long sleep, at the next start too, and with a login program that died', async () => {
  const client = await desktop.start();
  const page = await client.window('app');
  const logins = () => processesOf(desktop.dataFolder, 'companions/login.js');
  const [login] = await logins();
  // The log has to show that tickets are refreshed after this death before the clock moves on.
  process.kill(login, 'SIGKILL');
  await expect.poll(() => client.log()).toContain('refresh tickets');
  timePassed = 10 * day;
  expect(await reachesService(page)).toBe(true);
  await client.stop();

  // Counted from the start of the test, so ten more days have passed since the last check.
  timePassed = 20 * day;
  await (await desktop.start({ account: '' })).window('app');
});

it('signs in again in place, and goes on with all that was under way', async () => {
  const { service, user, home } = desktop;
  const page = await (await desktop.start()).window('app');
  writeTree(home, { 'trip/1.dat': randomBytes(2_000_000), 'trip/2.dat': randomBytes(2_000_000) });
  // Keeps the files under way until the tickets are gone, so the upload meets the ended session.
  const goOn = faults.hold('/upload');
  await dropPaths(page, [join(home, 'trip')]);
  await goTo(page, '笔记');
  await button(page, '新建笔记').click();
  // The keyboard types into whatever has the focus, so the empty editor must have it first.
  await page.locator('.ql-blank:focus').waitFor();
  await page.keyboard.type('half ');
  // Ends the session on the service's side while an upload is held and a note half written.
  // Tickets for the machine stay.
  service.store.database.exec("DELETE FROM tickets WHERE purpose <> 'machine'");
  goOn();
  // Without this hold, the message about work in progress could vanish before the test sees it.
  const answer = faults.hold('DiskUserInfoGet');
  await signInAgain(page);
  await page.getByText('正在处理').waitFor();
  answer();
  // Signing in took the focus elsewhere. The text typed now must join `half ` in the same note.
  await page.locator('.ql-editor').click();
  await page.keyboard.type('written');
  await page.getByText('half written').first().waitFor();
  const uploaded = () => Object.keys(cloudTree(service, user.mainFolder)).sort();
  await expect.poll(uploaded, patiently).toEqual(['trip', 'trip/1.dat', 'trip/2.dat']);
  const { notes } = service.store;
  const texts = () => notes.list(user.tickets.uin, 0).map((id) => notes.wordsOf(id).trim());
  // Exactly one note: a copy saved anew after signing in would make the list longer.
  await expect.poll(texts, patiently).toEqual(['half written']);
});

it('starts anew for somebody else who signs in where a session has ended', async () => {
  const lin = await desktop.service.addUser('lin');
  const client = await desktop.start({ account: '', password: '' });
  const page = await signIn(client, 'mira');
  timePassed = 200 * day;
  // Only meant to make the client notice that the session is over. The page may close before the
  // answer, so a rejection is dropped instead of failing the run.
  void reachesService(page).catch(() => {});
  await signInAgain(page, 'lin');
  // Unlike a new sign-in with the same account, which keeps the page, another account makes the
  // client end and start anew.
  expect(await client.ended).toBe(0);
  expect(await accountOf(await client.successor().window('app'))).toBe(String(lin.tickets.uin));
});

it('comes back signed in, with an empty cache, after the database was reset', async () => {
  const client = await desktop.start();
  const page = await client.window('app');
  // A marker in the cache folder: if it is gone after the restart, the folder was emptied.
  const leftover = join(desktop.dataFolder, 'Morvane/ZyvoApp/relq/leftover');
  await writeFile(leftover, '');
  const user = await accountOf(page);
  await page.evaluate(() => window.ZyvoJSBridge.emit('zv:restartCache'));
  const box = await client.window('.shell');
  await clickAway(box.getByRole('button', { name: '确定' }));
  expect(await client.ended).toBe(0);
  expect(await accountOf(await client.successor().window('app'))).toBe(user);
  await expect(access(leftover)).rejects.toThrow();
});

it('starts again although the login program hangs', async () => {
  const client = await desktop.start();
  const page = await client.window('app');
  const [login] = await processesOf(desktop.dataFolder, 'companions/login.js');
  // A stopped process still exists but reacts to nothing, so a client that waited for its answer
  // without limit would never end.
  process.kill(login, 'SIGSTOP');
  await page.evaluate(() => window.ZyvoJSBridge.logout());
  expect(await client.ended).toBe(0);
  await client.successor().window('app');
});
