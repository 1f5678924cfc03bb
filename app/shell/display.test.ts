/*
 * Tests windows of the shell with a running browser on an X display, above all when they close or
 * crash while they open. The setup writes a resolution to the display and only then opens the
 * shared shell. Tests that end or disturb a browser open a shell of their own on the same display
 * and close it when they finish. A separate connection, `x`, looks at the display from outside and
 * sends it what a window manager would.
 */
import { execFile } from 'node:child_process';
import { readlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import type { ChromiumWindow } from './chromium/window';
import type { Shell, ShellWindow } from './index';
import { openTestShell, type TestShell } from './testing';
import { words, XConnection } from '@base/x11/connection';
import { readScale } from './x11/scale';

/**
 * Numbers of the X protocol: a request and the kind of event that tells of a window being mapped.
 */
const [CHANGE_ATTRIBUTES, MAP_NOTIFY] = [2, 19];
/**
 * The first says which attribute the request changes, the second which events are wanted.
 */
const [EVENT_MASK, SUBSTRUCTURE_NOTIFY] = [1 << 11, 1 << 19];

/** Nothing here runs where there is no such program. */
const display = await startDisplay();
/**
 * Set once before all tests and shared by them, so a test that changes one must put it back.
 */
let x: XConnection;
let opened: TestShell;
let shell: Shell;

beforeAll(async () => {
  if (!display) return;
  x = (await XConnection.open(display.name))!;
  // 144 dots per inch against the usual 96 give the factor 1.5 that the tests expect.
  const dots = Buffer.from('Xft.dpi:\t144\n');
  const resources = [x.screen.root, await x.atom('RESOURCE_MANAGER'), await x.atom('STRING')];
  // Sets a property of the root window: window, name, type, 8 bits per unit and number of units,
  // followed by the bytes.
  x.send(18, 0, Buffer.concat([words(...resources, 8, dots.length), dots]));
  opened = await openTestShell({}, display.name);
  ({ shell } = opened);
});

afterAll(async () => {
  await opened?.close();
  x?.close();
  display.close();
});

test('a window opens in the middle of a display that its user enlarges', async () => {
  // In units of the enlarged display: 960 by 600 at 1.5 are 1440 by 900 pixels.
  expect(shell.system.primaryDisplay()).toMatchObject({
    workArea: { x: 0, y: 0, width: 960, height: 600 },
    scaleFactor: 1.5,
  });
  const window = await openWindow({ width: 600, height: 400 });
  // Centred: (960 - 600) / 2 = 180 and (600 - 400) / 2 = 100.
  expect(window.getBounds()).toEqual({ x: 180, y: 100, width: 600, height: 400 });
  expect(await window.evaluate('[devicePixelRatio, innerWidth, innerHeight]')).toEqual([
    1.5, 600, 400,
  ]);
});

test('a display that only the browser reaches has its windows in the middle, too', async () => {
  // The shell doesn't understand this way to write it.
  const other = await openTestShell({}, `unix/${display.name}`);
  onTestFinished(other.close);
  const window = other.shell.createWindow({ preload: '', width: 600, height: 400 });
  await window.loadPage('plain/index.html');
  // Polled, as the bounds may become known only after the page has loaded.
  await vi.waitFor(() => expect(window.getBounds()).toMatchObject({ x: 180, y: 100 }));
});

test('nothing is enlarged so far that the screen has no room for it', async () => {
  // Three times as large, the screen would have room for just 480 by 300 units.
  vi.stubEnv('GDK_SCALE', '3');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await readScale(x)).toBe(1.5);
});

// Needs a process of its own: Node ends once nothing keeps its event loop alive, and here the test
// runner would hide that.
test('a program that only waits for an answer of the display gets it', async () => {
  const file = join(opened.dataFolder, 'asks.mts');
  // An absolute path, because the script that imports it lies in the data folder.
  const module = new URL('../../base/x11/connection.ts', import.meta.url).pathname;
  writeFileSync(
    file,
    `import { XConnection } from '${module}';
    const x = (await XConnection.open('${display.name}'))!;
    for (let number = 0; number < 200; number++) await x.atom('NAME_' + number);
    console.log('answered');`,
  );
  const { stdout } = await promisify(execFile)('npx', ['tsx', file]);
  expect(stdout.trim()).toBe('answered');
});

test('whoever closes a window, the program may keep it', async () => {
  const window = await openWindow({});
  const closed = vi.fn();
  window.on('closed', closed);
  const asked = vi.fn((event: { preventDefault(): void }) => event.preventDefault());
  // `on` returns the function that removes the listener, called below to let the window close.
  const stop = window.on('close', asked);
  await askToClose(window);
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce());

  // A reload that finishes shows that the kept window still works, beyond the missing `closed`.
  window.reload();
  await new Promise<void>((resolve) => window.once('did-finish-load', resolve));
  expect(asked).toHaveBeenCalledOnce();
  expect(await window.evaluate('document.title')).toBe('Plain page');
  expect(closed).not.toHaveBeenCalled();

  // Without the listener nothing refuses, so the same request now closes the window.
  stop();
  await askToClose(window);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
});

test('the browser outlives its first window, however soon that closes', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  // Prevents the quit as well as counting it, so that the shell would survive to the check at the
  // end.
  const quit = vi.fn((event: { preventDefault(): void }) => event.preventDefault());
  other.shell.application.on('before-quit', quit);
  const open = async () => {
    const window = other.shell.createWindow({ preload: '' });
    await window.loadPage('plain/index.html');
    return window;
  };
  // Destroyed as soon as its page has loaded; the next window must still find a browser.
  (await open()).destroy();
  expect(await (await open()).evaluate('document.title')).toBe('Plain page');
  expect(quit).not.toHaveBeenCalled();
});

test('a window that is closed while it opens never appears', async () => {
  const shown: number[] = [];
  x.onEvent = (event) => {
    // The highest bit only marks events sent by another client, so it is masked out. The id of the
    // mapped window stands at byte 8.
    if ((event[0]! & 0x7f) === MAP_NOTIFY) shown.push(event.readUInt32LE(8));
  };
  // The connection is shared, so later tests must not go on filling this list.
  onTestFinished(() => void (x.onEvent = () => {}));
  // Asks the root window to tell of changes to its children, and thus of each window that is
  // mapped there.
  x.send(CHANGE_ATTRIBUTES, 0, words(x.screen.root, EVENT_MASK, SUBSTRUCTURE_NOTIFY));
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const open = () => {
    const window = other.shell.createWindow({ preload: '' });
    return { window, loaded: window.loadPage('plain/index.html') };
  };
  const { window, loaded } = open();
  // Waits for the browser but not for the page, so that the window is destroyed in the middle of
  // opening.
  await (window as ChromiumWindow)['surroundings'].browser();
  window.destroy();
  await expect(loaded).rejects.toThrow('closed');
  // A whole second opening leaves time for a late appearance of the first to be recorded.
  await open().loaded;
  // Once by the browser itself, out of sight.
  expect(shown.filter((id) => id === shown[0])).toHaveLength(1);
});

test("a window that is closed before the browser can open it leaves the browser's first to the next", async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const open = () => other.shell.createWindow({ preload: '' }) as ChromiumWindow;
  const closed = open();
  // Brackets reach private members that TypeScript hides behind a dot. The id is noted before
  // closing, to be compared with the next window's.
  const first = await (await closed['surroundings'].browser())['startWindow']!.native;
  const loaded = closed.loadPage('plain/index.html');
  closed.destroy();
  await expect(loaded).rejects.toThrow('closed');
  const next = open();
  await next.loadPage('plain/index.html');
  // The same id shows that the next window took over the browser's first one.
  await expect.poll(() => next.getNativeHandle()).toBe(String(first!.id));
});

test('a window opens also when the empty page that it comes from has crashed', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const open = () => other.shell.createWindow({ preload: '' }) as ChromiumWindow;
  const browser = await open()['surroundings'].browser();
  // Both pages that a new window can come from are crashed in turn, and after each a window must
  // still open.
  for (const find of [() => browser['startWindow']!.page, () => browser['findAnchor']()]) {
    const { session } = await find();
    // Refused while the page is still loading.
    await expect.poll(() => session.send('Page.crash').catch(String)).toContain('Target crashed');
    await session.send('Runtime.evaluate', { expression: '0' });
    const window = open();
    await window.loadPage('plain/index.html');
    expect(await window.evaluate('document.title')).toBe('Plain page');
  }
});

test('a window that can not be opened keeps none waiting', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const open = () => other.shell.createWindow({ preload: '' }) as ChromiumWindow;
  const first = open();
  await first.loadPage('plain/index.html');
  const browser = await first['surroundings'].browser();
  // Fails just once: the replacement deletes itself from the object, which brings back the method
  // of the class for the last window.
  browser['createPage'] = () => {
    Reflect.deleteProperty(browser, 'createPage');
    return Promise.reject(new Error('crashed'));
  };
  await expect(open().loadPage('plain/index.html')).rejects.toThrow('crashed');
  // Would hang if the failed window still held up those after it.
  await open().loadPage('plain/index.html');
});

test('a page comes up with its bridge also when its process ends while the window opens', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const greet = vi.fn();
  other.shell.messages.on('greet', (sender) => greet(sender.window.name));
  // Twice, so that both the first window of the browser and a later one go through it.
  for (const name of ['first', 'second']) {
    const window = other.shell.createWindow({ name, preload: '' }) as ChromiumWindow;
    const prepare = window['prepare'];
    // Posts the crash without waiting and goes straight on to the real method, so the process ends
    // while that runs. A `function`, since an arrow would lose the window as `this`.
    window['prepare'] = function (page) {
      page.session.post('Page.crash');
      return prepare.call(this, page);
    };
    await window.loadPage('plain/index.html');
    // `desktop` exists only if the bridge came up, and the name received tells that it belongs to
    // this window.
    await window.evaluate(`desktop.send('greet')`);
    await vi.waitFor(() => expect(greet).toHaveBeenLastCalledWith(name));
  }
});

test('windows that open together are each known by their own, however late the display tells of them', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  const open = async () => {
    const window = other.shell.createWindow({ frame: false, preload: '' });
    await window.loadPage('plain/index.html');
    return window;
  };
  await open();
  // The real method is kept for two uses: the slow one calls it after its delay, and the test
  // reads with it directly.
  const read = XConnection.prototype.read;
  // Replaced on the prototype, so it slows the connections of the shell, too.
  const slow = vi.spyOn(XConnection.prototype, 'read').mockImplementation(async function (
    this: XConnection,
    ...asked
  ) {
    await delay(500);
    return read.apply(this, asked);
  });
  onTestFinished(() => slow.mockRestore());
  // Closed while answers about it may still be under way; they must not be taken for those of the
  // next two.
  (await open()).destroy();
  const windows = await Promise.all([open(), open()]);
  const title = await x.atom('WM_NAME');
  for (const window of windows) {
    // The handle is an empty string until the display has told of the window.
    await expect.poll(() => window.getNativeHandle(), { timeout: 20_000 }).not.toBe('');
    const shownIn = () => read.call(x, Number(window.getNativeHandle()), title);
    await expect.poll(async () => (await shownIn())?.toString()).toBe('Plain page');
  }
  // Both pages have the same title, so only this tells the two windows apart.
  expect(windows[0]!.getNativeHandle()).not.toBe(windows[1]!.getNativeHandle());
});

test('a question that the browser takes with it is answered as if it was closed', async () => {
  const other = await openTestShell({}, display.name);
  onTestFinished(other.close);
  // Keeps the program from quitting along with its browser, so that the answer can still arrive.
  other.shell.application.on('before-quit', (event) => event.preventDefault());
  const box = {
    title: 'Question',
    message: 'Go on?',
    buttons: ['no', 'yes', 'later'],
    cancelId: 0,
  };
  // Not awaited yet: it settles only after the browser is killed below.
  const answer = other.shell.dialogs.showMessageBox(box);
  const pages = () => fetch(`http://127.0.0.1:${other.debugPort}/json`).then((all) => all.text());
  // The browser lists its pages at the debug port; once the title is there, the question is open.
  await expect.poll(pages, { timeout: 20_000 }).toContain(box.title);

  // The link's target ends in the process id after a hyphen. Taking the last part allows for
  // hyphens before it.
  const lock = readlinkSync(join(other.dataFolder, 'browser/SingletonLock'));
  process.kill(Number(lock.split('-').at(-1)), 'SIGKILL');
  // The `cancelId`, as if the user had closed the box.
  expect((await answer).response).toBe(0);
});

/**
 * Opens a window of the shared shell without a frame and returns it once its page has loaded.
 */
async function openWindow(size: { width?: number; height?: number }): Promise<ShellWindow> {
  const window = shell.createWindow({ ...size, frame: false, preload: '' });
  await window.loadPage('plain/index.html');
  // Answered after all that the shell has told the page.
  await window.evaluate('0');
  return window;
}

/** As window managers do. */
async function askToClose(window: ShellWindow): Promise<void> {
  const id = Number(window.getNativeHandle());
  // The message names the protocol and, as its first value, the wish to delete the window.
  const [protocols, deletion] = [await x.atom('WM_PROTOCOLS'), await x.atom('WM_DELETE_WINDOW')];
  // An event of 32 bytes: 4 for its kind, the format of 32 bits and an empty sequence number, then
  // seven words of 4 bytes.
  const message = Buffer.concat([
    Buffer.from([33, 32, 0, 0]),
    words(id, protocols, deletion, 0, 0, 0, 0),
  ]);
  // With an empty event mask, the 0 after the id, the display hands the event to the client that
  // created the window.
  x.send(25, 0, Buffer.concat([words(id, 0), message]));
}
