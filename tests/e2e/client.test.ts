/*
 * Tests the client as a whole process: what its windows can reach, how it starts and quits, and
 * how a failed sign-in ends. Most of the code runs inside the page by way of evaluate, so it sees
 * only its arguments and the page's own globals, and only plain data comes back. The first group
 * starts each test with a signed-in client whose window already shows the user's name. The second
 * starts a client in each test, since the sign-in itself is the subject there.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { beforeEach, describe, expect, it, onTestFinished } from 'vitest';
import { TEST_PASSWORD } from '@service/testing';
import { clickAway, desktopForTest, openDrive, type TestClient, type TestDesktop } from './harness';

describe('a signed-in client', () => {
  let desktop: TestDesktop;
  let client: TestClient;
  let page: Page;

  beforeEach(async () => {
    const drive = await openDrive();
    desktop = drive;
    ({ client, page } = drive);
    await page.getByText('mira').first().waitFor();
  });

  it('gives its windows the bridge', async () => {
    const facts = await page.evaluate(async () => {
      const bridge = window.ZyvoJSBridge;
      await bridge.preferences.setCommonField('own field', 4);
      const user = await bridge.relq.invoke({
        name: 'DiskUserInfoGet',
        data: {},
      });
      // Functions cannot be handed out of the page, so their type is reported instead. The null
      // makes a missing member visible, because toEqual treats an undefined property like an
      // absent one. The last entry writes a value and reads it back in one expression.
      return {
        localPath: bridge.env.localPath,
        signedIn: bridge.loginInfo.loginType,
        knowsUser: typeof user.main_dir_key,
        kept: await bridge.preferences.getCommonField('own field'),
        feed: (bridge.sdk as unknown as Record<string, unknown>).feed ?? null,
        encrypts: typeof bridge.enc.encrypt,
        shares: ((bridge.promlyData.pic = 'a.png'), bridge.promlyData.pic),
      };
    });
    expect(facts).toEqual({
      localPath: join(desktop.dataFolder, 'Morvane/ZyvoApp'),
      signedIn: 'kesh',
      knowsUser: 'string',
      kept: 4,
      feed: null,
      encrypts: 'function',
      shares: 'a.png',
    });
  });

  it('lends its windows the modules they may name', async () => {
    const found = await page.evaluate(async () => {
      const load = window.remoteRequire;
      const { env, fs } = window.ZyvoJSBridge;
      const path = load('path');
      const folder = path.join(env.tempPath, 'watched');
      const file = path.join(folder, 'a.txt');
      load('fs-extra').mkdirsSync(folder);
      // The watcher reports the file whether it finds it in its first scan or sees it written
      // later, so the write need not wait for it to be ready.
      const watcher = load('chokidar').watch(folder);
      const added = new Promise((resolve) => watcher.on('add', resolve));
      load('fs').writeFileSync(file, 'text');
      const [record] = await fs.fileLookup_([file]);
      const tags = await load('exifr')
        .parse(file)
        .catch(() => 'none');
      return {
        isAdded: (await added) === file,
        size: record?.size,
        tags,
        other: load('vue' as never),
      };
    });
    // The file holds 'text', hence the size of 4, and no picture data, hence the rejected parse. A
    // module that may not be named comes back as undefined and does not throw.
    expect(found).toEqual({ isAdded: true, size: 4, tags: 'none', other: undefined });
  });

  it('gives its windows what they get beside the bridge', async () => {
    // Answers with the method, the cookie and then the body it was sent, so a single answer shows
    // what arrived.
    const server = createServer((request, response) => {
      response.writeHead(201).write(`${request.method} ${request.headers.cookie} `);
      request.pipe(response);
    });
    onTestFinished(() => void server.close());
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
    const file = join(desktop.dataFolder, 'chosen.txt');
    await writeFile(file, 'text');
    const found = await page.evaluate(
      async ({ url, file }) => {
        const { remote, ...desktop } = window.remoteRequire('desktop');
        const net = window.remoteRequire('net');
        // A browser's own fetch does not let a page set this header; the answer shows that this
        // way of asking does.
        const headers = { Cookie: 'uin=7' };
        return {
          answer: await net.request({ url, method: 'POST', headers, body: '正文' }),
          local: await net.request({ url: `file://${file}` }).catch(() => 'refused'),
          md5: await window.calcFileMd5(file),
          isFile: window.remoteRequire('fs').lstatSync(file).isFile(),
          notifies: typeof remote.get('ShellNotifier').NotifyChangeStart,
          othersItem: desktop.sendSync('zv:preview:fileItem') ?? null,
          ownFiles: await desktop.filePaths([new File([], 'made here')]),
        };
      },
      { url, file },
    );
    // The hash is that of the four letters in the file. A File made in the page lies nowhere on
    // the disk, so its path is empty.
    expect(found).toEqual({
      answer: { status: 201, body: 'POST uin=7 正文' },
      local: 'refused',
      md5: '1cb251ec0d568de6a929b520c4aed8d1',
      isFile: true,
      notifies: 'function',
      othersItem: null,
      ownFiles: [''],
    });
  });

  it('lends its windows the drive of a space, with plain records', async () => {
    // Creates the folder through the interface of a space and loads its list. The test then looks
    // the folder up through the shared one, and polls because the record may arrive later.
    const key = await page.evaluate(async () => {
      const { relq, sdk } = window.ZyvoJSBridge;
      const { main_dir_key: pdir_key } = await relq.invoke({ name: 'DiskUserInfoGet', data: {} });
      const { disk } = sdk.inSpace({ bussType: 0 });
      const { dir_key = '' } = await disk.createDirReqRsp({ pdir_key, dir_name: 'Made' });
      await disk.fetchDirFileListAll(dir_key);
      return dir_key;
    });
    // Runs in the page, which is why the key goes in as an argument.
    const lookUp = (key: string) => window.ZyvoJSBridge.sdk.disk.fetchDir(key);
    await expect
      .poll(() => page.evaluate(lookUp, key))
      .toMatchObject({ dir_item: { dir_name: 'Made' } });
  });

  it('survives whatever a page sends, and keeps to itself what it did not publish', async () => {
    const reached = await page.evaluate(async () => {
      const bridge = window.ZyvoJSBridge as unknown as Record<string, Record<string, unknown>>;
      const junk = [
        undefined,
        null,
        0,
        -1,
        NaN,
        '',
        '\ud800',
        [],
        {},
        [[[]]],
        { $: 'object', id: 1 },
      ];
      const channels = ['nativeNotice', 'worker-channel', 'zv:updateStore', 'zv:settings:resize'];
      // Eight channels times eleven values make 88 messages, among them a lone surrogate, which
      // has no valid UTF-8 form, and channel names that mean something to a plain object.
      for (const channel of [...channels, 'zv:console', 'zv:titlebar:close', '__proto__', '']) {
        for (const value of junk) window.desktop.send(channel, value, value);
      }
      const found: string[] = [];
      const members = ['ui', 'app', 'fs', 'upload', 'download', 'preferences', 'env', 'relq'];
      for (const name of members) {
        for (const secret of ['parts_', 'shell_', '__proto__', 'constructor', 'variables_']) {
          const value = bridge[name]?.[secret];
          // Every plain object inherits these two values, so finding them gives nothing away.
          // Anything else found is noted with its path.
          if (value && value !== Object.prototype && value !== Object)
            found.push(`${name}.${secret}`);
        }
      }
      for (const value of junk) {
        for (const call of [
          () => window.ZyvoJSBridge.app.showModal(value as string, value as object),
          () => window.ZyvoJSBridge.app.showModal(location.href, {}, value as never, 5 as never),
          () => window.ZyvoJSBridge.app.updateStore(value as never),
          () => window.ZyvoJSBridge.ui.console().process(value as []),
          () => window.ZyvoJSBridge.relq.invoke(value as never),
          () => window.ZyvoJSBridge.preferences.setCommonField(value as string, value),
        ]) {
          try {
            // Awaited inside the try, so that a call that throws at once and one that rejects
            // later are both taken as a refusal.
            await Promise.resolve(call());
          } catch {
            // Refused, which is as good as ignored.
          }
        }
      }
      return found;
    });
    // Nothing unpublished was found, the page still answers, and the process has no exit code yet,
    // so it is still running.
    expect(reached).toEqual([]);
    expect(await page.evaluate(() => window.ZyvoJSBridge.platform)).toBe(process.platform);
    expect(client.process.exitCode).toBeNull();
  });

  it('gives a framed page no road at all', async () => {
    const inside = await page.evaluate(async (address) => {
      const frame = document.createElement('iframe');
      frame.src = address;
      document.body.append(frame);
      await new Promise((resolve) => (frame.onload = resolve));
      frame.remove();
      return document.querySelector('iframe') === null;
    }, desktop.service.address);
    expect(inside).toBe(true);
    const own = await page.evaluate(async () => {
      const frame = document.createElement('iframe');
      // The relative address gives the frame the page's own origin. Without that, the page could
      // not look into its window below.
      frame.src = '/app/index.html';
      document.body.append(frame);
      await new Promise((resolve) => {
        frame.onload = resolve;
        // Lets the test go on after three seconds if the frame never reports that it has loaded.
        setTimeout(resolve, 3000);
      });
      const scope = frame.contentWindow as unknown as Record<string, unknown>;
      const found = ['ZyvoJSBridge', 'desktop', '__desktop'].filter((name) => scope[name]);
      frame.remove();
      return found;
    });
    expect(own).toEqual([]);
  });

  it('takes a second start for a wish to see the first', async () => {
    const second = await desktop.start({ args: ['zyvo://playVideo?sharePwd=s3cret'] });
    // The second process ends by itself with 0 while the first lives on. The first logs the start,
    // but not the password in the link.
    expect(await second.ended).toBe(0);
    expect(client.process.exitCode).toBeNull();
    await expect.poll(() => client.log()).toContain('second-instance');
    expect(await client.log()).not.toContain('s3cret');
  });

  it('quits in order, remembers the session, and logs no secret', async () => {
    const secrets = await page.evaluate(() => {
      const bridge = window.ZyvoJSBridge;
      // The page answers the announcement of the quit by saying that it has finished, so the
      // client can go on quitting.
      bridge.on('zv:renderQuit', () => bridge.ui.setRenderFinish());
      const { st, stkey, web_st, accessToken } = bridge.loginInfo;
      // This call is answered before the window goes.
      setTimeout(() => bridge.quit());
      return [st, stkey, web_st, accessToken].filter((ticket) => ticket !== undefined);
    });
    // Without at least three tickets, the search of the log below would prove too little.
    expect(secrets.length).toBeGreaterThan(2);
    expect(await client.ended).toBe(0);
    // Lists the command lines of all processes. One that names the data folder belongs to this
    // client, and such helpers may outlive the main process a little, hence the poll.
    const processes = async () => (await promisify(execFile)('ps', ['-axo', 'args'])).stdout;
    await expect.poll(processes).not.toContain(desktop.dataFolder);

    const log = await client.log();
    for (const secret of [TEST_PASSWORD, ...secrets]) expect(log).not.toContain(secret);

    // With no account and no password given, only the remembered session can lead to the window.
    const again = await desktop.start({ account: '', password: '' });
    await again.window('app');
  });
});

describe('a sign-in that fails', () => {
  let desktop: TestDesktop;
  beforeEach(async () => {
    desktop = await desktopForTest();
  });

  /** The text of the box that the client shows, and how it ends when the box is answered. */
  async function outcome(client: TestClient): Promise<{ text: string; code: number | null }> {
    const box = await client.window('.shell');
    const button = box.locator('button').last();
    await button.waitFor();
    const text = await box.locator('body').innerText();
    // The box goes away with this click, and the client is expected to end after it.
    await clickAway(button);
    return { text, code: await client.ended };
  }

  it('says that the password is wrong', async () => {
    const { text, code } = await outcome(await desktop.start({ password: 'wrong' }));
    expect(text).toMatch(/密码/);
    // A refused password is an orderly end, not a crash, so the code is 0.
    expect(code).toBe(0);
  });

  it('ends without a word when the user closes the sign-in', async () => {
    // As no session has been kept in this new data folder, the same empty values lead to the
    // sign-in screen here.
    const client = await desktop.start({ account: '', password: '' });
    const screen = await client.signInScreen();
    await screen.close();
    expect(await client.ended).toBe(0);
    const log = join(desktop.dataFolder, 'Morvane/ZyvoApp/log/ZyvoApp/common.log');
    expect(await readFile(log, 'utf8')).not.toContain('[login] error');
  });
});
