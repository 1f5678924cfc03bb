/*
 * Follows links of the client's own scheme from the command line and from web pages, with the
 * client running or not, and opens the service's pages in a browser. `beforeEach` sets up a
 * desktop whose service passes its requests through `intercept`, which notes in `asked` what the
 * client wants to know. Several tests compare that list instead of a result on screen, so their
 * keys need not belong to real files. Others create real shares and read what arrives in the
 * Downloads folder.
 */
import { readFile, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { commandNumbers } from '@protocol';
import { readRequest } from '@service/commands/readRequest';
import { addTeam } from '@service/teams/testing';
import {
  button,
  clickAway,
  desktopForTest,
  itemNamed,
  signIn,
  switchTo,
  webBrowserForTest,
  type TestDesktop,
} from './harness';

/** Download links that follow each other more closely are dropped. */
const linkThrottle = 2000;

let desktop: TestDesktop;

/** What the main window asks of the service when it follows a link: a share's key, or a file's keys. */
let asked: unknown[];

beforeEach(async () => {
  asked = [];
  desktop = await desktopForTest({ display: true, intercept });
});

/**
 * Recognises a command by the number in the request's path. It returns false in every case, as it
 * only listens and leaves the answer to the service.
 */
async function intercept(request: IncomingMessage): Promise<boolean> {
  const isFor = (name: keyof typeof commandNumbers) =>
    request.url === `/command/${commandNumbers[name]}`;
  if (isFor('ClipBoardView')) {
    noteBody(request, (body) => asked.push(readRequest('ClipBoardView', body).request.trans_key));
  } else if (isFor('DiskFileBatchQuery')) {
    noteBody(request, (body) => {
      asked.push(...readRequest('DiskFileBatchQuery', body).request.file_list!);
    });
  }
  return false;
}

/** The service gets the body all the same. */
function noteBody(request: IncomingMessage, note: (body: Buffer) => void): void {
  const parts: Buffer[] = [];
  // Bound before the property is replaced, so that the events can still be passed on to the
  // stream's own method.
  const emit = request.emit.bind(request) as (...event: unknown[]) => boolean;
  // A "data" listener would set the stream flowing at once, and parts could be lost before the
  // service listens. Watching `emit` copies the parts without changing when they flow.
  request.emit = (...event: unknown[]) => {
    if (event[0] === 'data') parts.push(event[1] as Buffer);
    // The note is taken before the event goes on, so `asked` is filled by the time the service
    // sees the end of the body.
    if (event[0] === 'end') note(Buffer.concat(parts));
    return emit(...event);
  };
}

/** Follows the link of a page of the service, in the user's browser, which stays open. */
async function followLink(environment: NodeJS.ProcessEnv, query: string): Promise<void> {
  const browser = await webBrowserForTest(desktop, environment);
  const page = await browser.open(`${desktop.serviceAddress}/open_client?${query}`);
  await page.getByRole('link', { name: '用客户端' }).click();
}

it('takes the link that it is started with, and those of web pages while it runs', async () => {
  const client = await desktop.start({ args: ['zyvo://download?share_key=first'] });
  await expect.poll(() => asked).toEqual(['first']);

  // Counted from the moment the first link has shown up at the service, so the second is past the
  // limit by then.
  await delay(linkThrottle + 1);
  await followLink(client.environment, 'method=download&share_key=second');
  await expect.poll(() => asked).toEqual(['first', 'second']);
});

it("brings what a share's page shows to the disk, whether the client runs or not", async () => {
  const { service, home } = desktop;
  const noah = await service.addUser('noah');
  const share = async (name: string) => {
    const file = service.addFile(noah.mainFolder, name, Buffer.from(`Text of ${name}`));
    const file_list = [{ file_id: file.key, pdir_key: noah.mainFolder }];
    const { share_key } = await noah.command('ZyvoShareAddV2', { file_list });
    return `${desktop.serviceAddress}/s/${share_key}`;
  };
  const follow = async (environment: NodeJS.ProcessEnv, address: string) => {
    const browser = await webBrowserForTest(desktop, environment);
    const page = await browser.open(address);
    await page.getByRole('link', { name: '用客户端下载' }).click();
    // Both pages have a link of the same text: the one on the share's page leads here, and the one
    // here calls the client. Without this wait the second click could hit the first page again.
    await page.waitForURL(/open_client/);
    await page.getByRole('link', { name: '用客户端下载' }).click();
  };
  const takes = async (page: Page, name: string) => {
    const accept = page.getByRole('dialog').getByRole('button', { name: '下载', exact: true });
    await accept.click();
    // A file that does not exist yet reads as empty, so the poll goes on until the full text is
    // there.
    const text = () => readFile(join(home, 'Downloads', name), 'utf8').catch(() => '');
    await expect.poll(text).toBe(`Text of ${name}`);
  };

  const first = await desktop.start();
  const main = await first.window('app');
  await follow(first.environment, await share('first.txt'));
  await takes(main, 'first.txt');
  await first.stop();

  // Only prepares the environment: no client runs, and the click in the browser has to start one.
  // The windows are asked for after that.
  const { environment, windows } = await desktop.prepare();
  await follow(environment, await share('second.txt'));
  await takes(await windows().window('app'), 'second.txt');
});

it('follows links while a team’s files are shown: a share’s file comes down, an own film shows in the drive', async () => {
  const { service, user, home } = desktop;
  addTeam(service, 'design', user).addFolder('plans');
  const film = service.addFile(user.mainFolder, 'film.mp4');
  const noah = await service.addUser('noah');
  const { key } = service.addFile(noah.mainFolder, 'letter.txt', Buffer.from('dear'));
  const file_list = [{ file_id: key, pdir_key: noah.mainFolder }];
  const { share_key } = await noah.command('ZyvoShareAddV2', { file_list });
  const client = await desktop.start();
  const page = await client.window('app');
  await switchTo(page, 'design');
  await itemNamed(page, 'plans').waitFor();

  // A start with a link as its argument hands it to the running client and ends, so waiting for
  // the end means that the link was passed on.
  const follow = async (link: string) => (await desktop.start({ args: [link] })).ended;
  await follow(`zyvo://download?share_key=${share_key}`);
  await page.getByRole('dialog').getByRole('button', { name: '下载', exact: true }).click();
  const text = () => readFile(join(home, 'Downloads', 'letter.txt'), 'utf8').catch(() => '');
  await expect.poll(text).toBe('dear');
  // A download leaves the team's files on screen. The film's link must leave them, as the film
  // lies in the user's own drive.
  await itemNamed(page, 'plans').waitFor();

  await follow(`zyvo://playVideo?fileId=${film.key}&pDirKey=${user.mainFolder}`);
  await itemNamed(page, 'film.mp4').waitFor();
  await button(page, '个人云盘').waitFor();
});

it('opens pages of the service signed in', async () => {
  const opened = join(desktop.dataFolder, 'opened');
  const browser = join(desktop.dataFolder, 'browser.sh');
  // Stands in for the system's browser: it writes the address to a file and opens nothing.
  await writeFile(browser, `#!/bin/sh\necho "$1" > "${opened}"\n`, { mode: 0o755 });
  const environment = { BROWSER: browser, DISPLAY: '' };
  const client = await desktop.start({ environment });
  const main = await client.window('app');
  // `void` drops the window that `open` returns, which would otherwise become the result of the
  // evaluation.
  await main.evaluate((address) => void open(address), `${desktop.serviceAddress}/support`);
  const read = () => readFile(opened, 'utf8').catch(() => '');
  // The line break at the end shows that the script has written the whole address.
  await expect.poll(read).toMatch(/^http.*\n/);

  // The browser learns from the client where to go.
  const handedOver = await fetch((await read()).trim(), { redirect: 'manual' });
  // The service of this test goes by its number.
  const address = handedOver.headers.get('location')!.replaceAll('zyvo.localhost', '127.0.0.1');
  // Redirects are not followed, so that the target and the cookie can be read from this very
  // answer.
  const response = await fetch(address, { redirect: 'manual' });
  expect(response.headers.get('location')).toContain('/support?version=');
  expect(response.headers.get('set-cookie')).toContain('zyvo_session');
  expect(await client.log()).not.toContain('clientkey');
});

it('asks before it follows a link of another account, and then follows it as that', async () => {
  const noah = await desktop.service.addUser('noah');
  const client = await desktop.start();
  const main = await client.window('app');
  const link = `zyvo://download?uin=${noah.tickets.uin}&share_key=third`;
  await (
    await desktop.start({ args: [link] })
  ).ended;
  await main.getByText('当前帐户不一致，是否切换账号？').waitFor();
  await clickAway(main.getByRole('button', { name: '确定' }));
  // Agreeing ends this client, and a successor asks for the sign-in. The link has to survive that
  // change, and is followed only once noah is signed in.
  await client.ended;

  await signIn(client.successor(), 'noah');
  await expect.poll(() => asked).toEqual(['third']);
});

it('is started by the link of a web page', async () => {
  // The system learns of the scheme at the first start.
  const first = await desktop.start();
  await first.window('app');
  await first.stop();
  const { environment } = await desktop.prepare();
  await followLink(environment, 'method=playVideo&fileId=film&pDirKey=folder');
  // Neither key exists at the service, but the request alone shows that the link arrived. The
  // client may ask for other things too, so the list only has to contain this one.
  await expect.poll(() => asked).toContainEqual({ file_id: 'film', pdir_key: 'folder' });
});
