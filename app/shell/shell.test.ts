/*
 * Drives one real shell, started once before the tests, and looks at it from three sides: values
 * evaluated in the page, listeners in this process, and an outside debugger connected through
 * Playwright. The main window, the counter, the shared record and `pressed` live on from test to
 * test, so what one leaves behind the next one finds, and some tests rely on their place in the
 * order. Tests that crash or close a window create one of their own. Dialogs are pages too: they
 * are found by address with debuggedPage, answered with answerBy, and waited for until closed, so
 * that the next search can't find the old one.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { ChromiumWindow } from './chromium/window';
import { shareLive, type Shell, type ShellWindow } from './index';
import { openTestShell, type TestShell } from './testing';

/**
 * The object that the page reaches through `desktop.remote`. Its members cover the cases that
 * cross differently: a field to read and write, a plain result, a promise, a thrown error, a
 * function from the page, and the object itself.
 */
class Counter {
  count = 0;
  /**
   * The test of remote objects reads this from the page and expects null, not the text.
   */
  readonly secret_ = 'hidden';
  /**
   * Removal from a set goes by identity, so `off` can answer true only if the page's function
   * arrives as the same reference that `on` was given.
   */
  private readonly listeners = new Set<(count: number) => void>();

  add(amount: number): number {
    this.count += amount;
    for (const listener of this.listeners) listener(this.count);
    return this.count;
  }

  later(value: unknown): Promise<unknown> {
    // The value goes back as it came, so the page can compare what it sent with what has made the
    // trip both ways.
    return Promise.resolve(value);
  }

  fail(): never {
    // The additional field `ret` shows that an error keeps more than its message on the way: the
    // page reads 7 from it.
    throw Object.assign(new Error('no such thing'), { ret: 7 });
  }

  on(listener: (count: number) => void): void {
    this.listeners.add(listener);
  }

  off(listener: (count: number) => void): boolean {
    return this.listeners.delete(listener);
  }

  self(): this {
    // Returned so that the page can check that one object here stays one object there, with `===`.
    return this;
  }
}

const counter = new Counter();
const shared = shareLive({ picture: '' });
/**
 * Shared by the window's key and the menu's key, which are told apart by the argument. Its calls
 * add up over the whole run, and the test of keys compares the complete list.
 */
const pressed = vi.fn();
let opened: TestShell;
let shell: Shell;
let window: ShellWindow;

beforeAll(async () => {
  opened = await openTestShell();
  ({ shell } = opened);
  // The name is what the page passes to `desktop.remote.get`; the published object stays the one
  // that the tests here read and reset directly.
  shell.remote.publish('counter', () => counter);
  shell.remote.publish('shared', () => shared);
  const keys = { 'Control+J': () => pressed('window') };
  window = shell.createWindow({ name: 'main', preload: 'window.early = 1', remote: true, keys });
  // Waiting for the load here lets the tests that follow evaluate scripts at once.
  await window.loadPage('plain/index.html');
});

afterAll(() => opened.close());

test('a page has the preload script, a secure context and its own files', async () => {
  expect(await window.evaluate('[early, isSecureContext, document.title]')).toEqual([
    1,
    true,
    'Plain page',
  ]);
});

test('messages go both ways and questions are answered at once', async () => {
  const received: unknown[] = [];
  shell.messages.on('greet', (sender, ...args) => received.push(sender.window.name, ...args));
  shell.messages.answer('sum', () => undefined);
  // A second answer for a channel takes the place of the first: the question below gets 5, not
  // undefined.
  shell.messages.answer('sum', (_sender, a, b) => Number(a) + Number(b));
  await window.evaluate(`desktop.on('reply', (event, ...args) => { window.reply = args });
    desktop.send('greet', 'hello', { list: [1, null] })`);
  await vi.waitFor(() => expect(received).toEqual(['main', 'hello', { list: [1, null] }]));
  // The wire marks its own records with the key `$`. A message that has such a key itself must
  // still arrive unchanged.
  window.send('reply', '你好', { $: 1 });
  await vi.waitFor(async () => expect(await window.evaluate('reply')).toEqual(['你好', { $: 1 }]));
  expect(await window.evaluate(`desktop.sendSync('sum', 2, 3)`)).toBe(5);
});

test('remote objects are live, keep their identity and call back', async () => {
  // The pause of 50 ms lets the listener's calls arrive, and would also let a wrong one arrive
  // after `off`. The field `none` is looked up with `in`, because plain JSON would drop an
  // undefined field without a trace.
  const result = await window.evaluate(`(async () => {
    const counter = desktop.remote.get('counter');
    const seen = [];
    const listener = (count) => seen.push(count);
    counter.on(listener);
    const added = [counter.add(2), counter.add(3), counter.count];
    counter.count = 10;
    const removed = [counter.off(listener), counter.off(listener)];
    counter.add(1);
    const copy = await counter.later({ list: [1, { $: 2 }], when: new Date(5), none: undefined });
    await new Promise((resolve) => setTimeout(resolve, 50));
    let failure;
    try { counter.fail() } catch (error) { failure = [error.message, error.ret] }
    return { added, removed, seen, failure, copy: [copy.list, copy.when.getTime(), 'none' in copy],
      same: counter.self() === counter, own: (await counter.later([listener]))[0] === listener,
      hidden: [counter.secret_, counter.constructor === Object] };
  })()`);
  // The calls run 0 + 2 = 2 and 2 + 3 = 5, and both sums reach the listener. The page then writes
  // 10 and removes the listener, once with success and once in vain, so the sum 11 from add(1) is
  // missing in `seen`.
  expect(result).toEqual({
    added: [2, 5, 5],
    removed: [true, false],
    seen: [2, 5],
    failure: ['no such thing', 7],
    copy: [[1, { $: 2 }], 5, true],
    same: true,
    own: true,
    hidden: [null, true],
  });
  expect(counter.count).toBe(11);
});

test('a posted call keeps its place among the others, and tells how it ended', async () => {
  // The test before leaves the count at 11, and the sums below start from 0.
  counter.count = 0;
  const result = await window.evaluate(`(async () => {
    const counter = desktop.remote.get('counter');
    const posted = [counter.add.post(1), counter.add.post(10)];
    const asked = counter.add(100);
    posted.push(counter.add.post(1000), counter.later.post('late'));
    posted.push(counter.fail.post().catch((error) => error.ret));
    return [asked, ...(await Promise.all(posted)), (await counter.self.post()).count];
  })()`);
  // The posts of 1 and 10 must have run before the asked call, or that would answer 100 instead of
  // 1 + 10 + 100 = 111. The post of 1000 comes after it and settles with 1111. The failed post
  // rejects its promise, and its `ret` still gives 7.
  expect(result).toEqual([111, 1, 11, 1111, 'late', 7, 1111]);
});

test('a live record is shared, not copied', async () => {
  await window.evaluate(`desktop.remote.get('shared').picture = 'a.png'`);
  // The page has only set a field; nothing was called to bring the value over.
  expect(shared.picture).toBe('a.png');
});

test('keys of the window and of the menu never reach the page, others do', async () => {
  const click = (): void => pressed('menu');
  // This menu is not removed at the end, so the shortcut stays in place for the tests that follow.
  shell.menus.setApplicationMenu([{ submenu: [{ accelerator: 'CommandOrControl+K', click }] }]);
  // J belongs to the window's `keys` and K to the menu, so the page's own listener may see only L,
  // which nobody has claimed.
  const seen = await window.evaluate(`(() => {
    const seen = [];
    addEventListener('keydown', (event) => seen.push(event.key));
    for (const key of ['j', 'k', 'l']) dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true }));
    return seen;
  })()`);
  expect(seen).toEqual(['l']);
  // The page is done before the presses are sure to have reached this process, hence the wait. The
  // order shows that J was reported before K.
  await vi.waitFor(() => expect(pressed.mock.calls).toEqual([['window'], ['menu']]));
});

test('an editing command leaves no key pressed, nor one that means something', async () => {
  // Both directions are recorded, since a keydown without its keyup would look to the page like a
  // key still held.
  await window.evaluate(`{
    window.keys = [];
    for (const type of ['keydown', 'keyup'])
      addEventListener(type, ({ key, keyCode }) => keys.push([type, key, keyCode]));
  }`);
  (window as ChromiumWindow).edit('Copy');
  const keys = [
    ['keydown', '', 0],
    ['keyup', '', 0],
  ];
  await vi.waitFor(async () => expect(await window.evaluate('keys')).toEqual(keys));
});

test('a right click never opens the menu of the browser, and the shell hears of those the page leaves', async () => {
  const heard = vi.fn();
  window.on('context-menu', heard);
  // The first handler prevents the default itself; the second only stops the event from travelling
  // on. `dispatchEvent` answers false when the default was prevented, so the second false shows
  // that the shell does it even for an event that never bubbles up to the document.
  const answers = await window.evaluate(`['preventDefault', 'stopPropagation'].map((method) => {
    const { x: clientX, y: clientY } = text.getBoundingClientRect();
    text.addEventListener('contextmenu', (event) => event[method](), { once: true });
    const init = { bubbles: true, cancelable: true, clientX: clientX + 5, clientY: clientY + 5 };
    return text.dispatchEvent(new MouseEvent('contextmenu', init));
  })`);
  expect(answers).toEqual([false, false]);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  // Two right clicks give one report: the page has dealt with the first one itself, by preventing
  // its default.
  expect(heard).toHaveBeenCalledOnce();
  expect(heard).toHaveBeenCalledWith(expect.objectContaining({ isEditable: true }));
});

test('a page learns where a chosen file lies', async () => {
  const path = join(opened.dataFolder, '文件.txt');
  writeFileSync(path, 'content');
  // The file made by script lies nowhere on the disk and gets an empty path. It stands first to
  // show that the answers keep the order of the files.
  await window.evaluate(`files.onchange = async () => {
    window.chosen = await desktop.filePaths([new File([], 'made here'), ...files.files]) }`);
  const page = await debuggedPage('/plain/index.html');
  const session = await page.context().newCDPSession(page);
  // Evaluating `files` yields a handle to the page's input element. The next command needs it to
  // put a real file there without opening a dialog.
  const { result } = await session.send('Runtime.evaluate', { expression: 'files' });
  await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
  await vi.waitFor(async () => expect(await window.evaluate('window.chosen')).toEqual(['', path]));
});

test.each([{ LANG: '' }, { LANG: 'xx_XX.UTF-8' }, { LANG: 'C.UTF-8', LC_TIME: 'xx_XX.UTF-8' }])(
  'a page learns it also where the system has no locale for the name: %o',
  async (locale) => {
    // LC_ALL and LC_CTYPE come before LANG when a locale is chosen, so they are set too; else
    // those of the machine running the test could decide. The row is spread last and may override
    // them.
    const environment = { LC_ALL: '', LC_CTYPE: '', ...locale };
    for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
    onTestFinished(() => void vi.unstubAllEnvs());
    // The shared shell was started before the environment changed, so this case needs one that
    // starts under the new settings.
    const other = await openTestShell();
    onTestFinished(other.close);
    const path = join(other.dataFolder, '文件.txt');
    writeFileSync(path, 'content');
    const window = other.shell.createWindow({ preload: '' });
    await window.loadPage('plain/index.html');
    // The lent file appears in the page's `__desktop.lentFiles` some time later, which is why the
    // paths are polled.
    (window as ChromiumWindow).lend(path);
    const paths = () => window.evaluate('desktop.filePaths([...__desktop.lentFiles.files])');
    await expect.poll(paths).toEqual([path]);
  },
);

test('a page hears of very many dropped files at once, and learns the path of every one', async () => {
  const files = Array.from({ length: 10_001 }, (_, index) => join(opened.dataFolder, `${index}`));
  // A page accepts a drop only if it prevents the default of `dragover`. The handler asks twice at
  // the same time, for all files and for the eighth alone, so that a long answer and a short one
  // can't be mixed up unnoticed.
  await window.evaluate(`{
    document.ondragover = (event) => event.preventDefault();
    document.ondrop = async ({ dataTransfer: { files } }) => {
      window.dropped = files.length;
      window.paths = await Promise.all([desktop.filePaths([...files]), desktop.filePaths([files[7]])]);
    };
  }`);
  const page = await debuggedPage('/plain/index.html');
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files, dragOperationsMask: 1 };
  // These three are sent in the order of a real drag, each one awaited.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 5, y: 5, data });
  }
  // The handler sets this count before its first await, so it is there without polling, unlike the
  // paths.
  expect(await window.evaluate('window.dropped')).toBe(files.length);
  await expect
    .poll(() => window.evaluate('Boolean(window.paths)'), { timeout: 100_000 })
    .toBe(true);
  // The long list is fetched once, here; the poll above asks only whether it exists.
  expect(await window.evaluate('window.paths')).toEqual([files, [files[7]]]);
}, 120_000);

test('a message box answers the pressed button and the tick', async () => {
  // Not awaited yet, because the promise settles only when the box has been answered further down.
  const answer = shell.dialogs.showMessageBox(
    {
      message: '提示',
      detail: '确认退出？<b>',
      buttons: ['取消', '确认'],
      cancelId: 0,
      checkboxLabel: '不再询问',
    },
    window,
  );
  const page = await debuggedPage('/.shell/');
  // The tag comes back as text, so the detail was not taken as markup.
  expect(await page.textContent('#detail')).toBe('确认退出？<b>');
  await page.getByLabel('不再询问').check();
  await answerBy(page, '确认');
  // The response is the index of the button: 确认 is the second of the two, hence 1.
  expect(await answer).toEqual({ response: 1, checkboxChecked: true });
  await vi.waitFor(() => expect(page.isClosed()).toBe(true));

  // This box has no parent window and is left by Escape, which counts as the button at `cancelId`.
  const closed = shell.dialogs.showMessageBox({ message: 'x', buttons: ['a', 'b'], cancelId: 0 });
  const next = await debuggedPage('/.shell/');
  await next.getByRole('button', { name: 'a' }).waitFor();
  // The height of the content that would have to be scrolled to. At 0 the window has grown enough
  // to show everything, while the limit on `innerHeight` keeps it from being larger than such a
  // short text needs.
  const hiddenHeight = () =>
    next.locator('main').evaluate((main) => main.scrollHeight - main.clientHeight);
  await expect.poll(() => next.evaluate('innerHeight')).toBeLessThan(150);
  await expect.poll(hiddenHeight).toBe(0);
  // The page is gone before the key is released.
  await next.keyboard.press('Escape').catch(() => {});
  expect(await closed).toEqual({ response: 0, checkboxChecked: false });
  await vi.waitFor(() => expect(next.isClosed()).toBe(true), 10_000);
});

test('a window takes no click while a box is open over it', async () => {
  const own = await debuggedPage('/plain/');
  await own.evaluate(() =>
    addEventListener('click', ({ clientX }) => (document.body.dataset.clicks += ` ${clientX}`)),
  );
  // Each click adds its x to this text, so the start value must be set before the first click.
  await own.evaluate(() => (document.body.dataset.clicks = 'at'));
  const answer = shell.dialogs.showMessageBox({ message: 'x', buttons: ['好'] }, window);
  const box = await debuggedPage('/.shell/');
  // Meant to be lost: had the page received it, the text would begin with "at 11".
  await own.mouse.click(11, 11);
  await answerBy(box, '好');
  await answer;
  // The window may take clicks again only a moment after the answer, so the click is repeated.
  // Several hits do no harm, as the pattern looks only at the first recorded one.
  await vi.waitFor(async () => {
    await own.mouse.click(22, 22);
    expect(await own.getAttribute('body', 'data-clicks')).toMatch(/^at 22/);
  });
  await vi.waitFor(() => expect(box.isClosed()).toBe(true), 10_000);
});

test('the folder dialog walks the real folders by keyboard', async () => {
  // Created out of order, and with numbers that tell two ways of sorting apart: by plain text a10
  // would come before a2, but the dialog must list a2 first. The file beside them must not be
  // listed.
  for (const name of ['a10', 'a2', 'b']) {
    mkdirSync(join(opened.dataFolder, 'pick', name, 'inner'), { recursive: true });
  }
  writeFileSync(join(opened.dataFolder, 'pick', 'file.txt'), '');
  const defaultPath = join(opened.dataFolder, 'pick');
  const answer = shell.dialogs.showOpenDialog({ kind: 'folder', multiple: true, defaultPath });
  const page = await debuggedPage('/.shell/');
  await page.locator('li b').first().waitFor();
  expect(await page.locator('li b').allTextContents()).toEqual(['a2', 'a10', 'b']);
  // The first arrow selects a2; with Shift the second extends the selection to a10, so two paths
  // come back.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Shift+ArrowDown');
  await answerBy(page, '选择');
  expect(await answer).toEqual({
    canceled: false,
    filePaths: [join(defaultPath, 'a2'), join(defaultPath, 'a10')],
  });
});

test("a page's field for files asks by the shell's own dialog", async () => {
  const folder = join(opened.dataFolder, 'pictures');
  mkdirSync(folder);
  writeFileSync(join(folder, 'a.png'), '');
  // The next dialog begins in the folder of the last.
  const before = shell.dialogs.showOpenDialog({ kind: 'file', defaultPath: folder });
  const first = await debuggedPage('/.shell/');
  await first.getByText('a.png').waitFor();
  // Even a cancelled dialog sets the folder in which the next one begins; the field below names
  // none, yet shows a.png.
  await answerBy(first, '取消');
  await before;
  await vi.waitFor(() => expect(first.isClosed()).toBe(true), 10_000);
  // The handler from the earlier test of chosen files is still attached, and is taken off before
  // the field is used again.
  await window.evaluate(`files.value = ''; files.onchange = null; files.click()`);
  const dialog = await debuggedPage('/.shell/');
  await dialog.getByText('a.png').click();
  await answerBy(dialog, '打开');
  await expect.poll(() => window.evaluate('files.files[0]?.name')).toBe('a.png');
});

test('cookies of the shared domain reach the pages', async () => {
  // A `lastClick` cookie can be among them; it is cut out so that the rest can be compared
  // exactly.
  const cookies = () => window.evaluate(`document.cookie.replace(/lastClick=[^;]*(; )?/, '')`);
  const url = 'http://test.localhost/';
  await shell.cookies.set({ url, domain: 'test.localhost', name: 'ticket', value: 'one' });
  // Without a `domain` this cookie belongs to files.test.localhost alone. The page on
  // app.test.localhost therefore sees only the ticket, whereas a query for the files address finds
  // both.
  await shell.cookies.set({
    url: 'https://files.test.localhost/',
    name: 'download',
    value: 'two',
    secure: true,
    sameSite: 'no_restriction',
  });
  expect(await cookies()).toBe('ticket=one');
  expect(await shell.cookies.get({ url: 'https://files.test.localhost/' })).toMatchObject([
    { name: 'ticket', value: 'one' },
    { name: 'download', value: 'two', secure: true, sameSite: 'no_restriction' },
  ]);
  await shell.cookies.remove(url, 'ticket');
  expect(await cookies()).toBe('');
});

test('a client page stays where it is; new windows and other addresses are only reported', async () => {
  const seen: unknown[] = [];
  window.setWindowOpenHandler((...asked) => seen.push(asked));
  const stop = window.on('will-navigate', (_event, address) => seen.push(address));
  // Three ways to leave: a link, `open` with a window name, and a new location. `void` keeps the
  // assigned address from becoming the script's result.
  await window.evaluate(`elsewhere.click(); open('/two', 'NotLogin');
    void (location.href = 'http://elsewhere.test/away')`);
  await vi.waitFor(() =>
    expect(seen).toEqual([
      ['http://elsewhere.test/', '_blank'],
      ['http://app.test.localhost/two', 'NotLogin'],
      'http://elsewhere.test/away',
    ]),
  );
  stop();
  // None of the three attempts has moved the page.
  expect(await window.evaluate('location.pathname')).toBe('/plain/index.html');
});

test('a page comes up though the user has stopped its loading', async () => {
  // The mark in sessionStorage outlasts a reload, so only the first load is stopped. Without it
  // each new attempt would stop itself again.
  const preload = "if (!sessionStorage.stopped) { sessionStorage.stopped = 'yes'; stop(); }";
  const stopped = shell.createWindow({ preload });
  await stopped.loadPage('plain/index.html');
  // `writtenInPage` comes from the page's own content, so it shows that the page was really loaded
  // and not just its preload script run.
  expect(await stopped.evaluate('[sessionStorage.stopped, writtenInPage]')).toEqual(['yes', true]);
  stopped.destroy();
});

test('a crashed page is gone before it comes up anew', async () => {
  const crashing = shell.createWindow({ preload: '' });
  // The fragment sets this page apart from the main window's, which has the same path, so that the
  // debugger finds the right one to crash.
  await crashing.loadPage('plain/index.html#crash');
  const gone = vi.fn();
  crashing.on('page-gone', gone);
  // Takes the count at the very moment of `page-crashed`: 1 means that `page-gone` had already
  // been told by then.
  const timesGone = new Promise((resolve) => {
    shell.application.once('page-crashed', () => resolve(gone.mock.calls.length));
  });
  const page = await debuggedPage('#crash');
  const session = await page.context().newCDPSession(page);
  // A crashed page may never answer the command, so it is neither awaited nor allowed to fail the
  // test.
  session.send('Page.crash').catch(() => {});
  expect(await timesGone).toBe(1);
  await vi.waitFor(() => expect(gone).toHaveBeenCalledTimes(2), { timeout: 5000 });
  crashing.destroy();
});

test('a page that crashes again and again gives way to a notice, until it is asked for again', async () => {
  const crashing = shell.createWindow({ preload: '' });
  const hidden = shell.createWindow({ preload: '', hidden: true });
  /** Answers what the window shows then. */
  const crash = async (crashed: ShellWindow) => {
    // Listens before the crash is caused, so that neither outcome can be missed: the page loads
    // again, or its window closes.
    const goesOn = new Promise<void>((resolve) => {
      crashed.once('did-finish-load', resolve);
      crashed.once('closed', resolve);
    });
    (crashed as ChromiumWindow)['page']!.session.post('Page.crash');
    await goesOn;
    return crashed.isDestroyed ? 'nothing' : crashed.evaluate('document.title');
  };
  // Both windows survive three crashes and show the page again. The fourth ends it: the hidden
  // window is closed, while the visible one shows a notice, as somebody may be looking at it.
  for (const [crashed, end] of [
    [hidden, 'nothing'],
    [crashing, '页面已停止运行'],
  ] as const) {
    await crashed.loadPage('plain/index.html');
    for (let times = 0; times < 3; times++) expect(await crash(crashed)).toBe('Plain page');
    expect(await crash(crashed)).toBe(end);
  }
  // Else the browser would tell of it, in its own words.
  expect(await crash(crashing)).toBe('页面已停止运行');
  const loaded = new Promise<void>((resolve) => void crashing.once('did-finish-load', resolve));
  // The timeout lets `evaluate` answer before the click on the notice's link takes its page away.
  await crashing.evaluate(`void setTimeout(() => document.querySelector('a').click())`);
  await loaded;
  expect(await crashing.evaluate('document.title')).toBe('Plain page');
  crashing.destroy();
});

test('a hidden page outlives every window, and the last window to close is told', async () => {
  const hidden = shell.createWindow({ hidden: true, preload: '' });
  await hidden.loadPage('plain/index.html');
  const other = shell.createWindow({ preload: '' });
  await other.loadPage('plain/index.html');
  const stop = other.on('close', (event) => event.preventDefault());
  // The listener prevents the default, so the window must still exist right after this call.
  other.close();
  expect(other.isDestroyed).toBe(false);
  stop();
  const closed = vi.fn();
  other.on('closed', closed);
  // Now the page closes itself, from a timeout, so that the script has answered before its page
  // goes.
  await other.evaluate('void setTimeout(close)');
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
  // The hidden window is not in the list. The main one stands alone only because the earlier tests
  // destroyed theirs.
  expect(shell.windows()).toEqual([window]);
  expect(await hidden.evaluate('document.title')).toBe('Plain page');
});

test('a second start hands over its arguments and folder', async () => {
  const started = vi.fn();
  shell.application.on('second-instance', started);
  // Runs as a process of its own and asks for the lock on the folder that the shell already holds.
  // `take` answers false, and the arguments go to the shell. The .mts ending makes it a module, as
  // its top-level await requires.
  const script = `
    import { InstanceLock } from '${new URL('application/instanceLock.ts', import.meta.url).pathname}';
    const lock = new InstanceLock(${JSON.stringify(opened.dataFolder)}, () => {});
    console.log(await lock.take({ argv: ['program', 'test://x'], workingFolder: '/somewhere' }));`;
  const file = join(opened.dataFolder, 'second.mts');
  writeFileSync(file, script);
  const { stdout } = await promisify(execFile)('npx', ['tsx', file]);
  expect(stdout.trim()).toBe('false');
  expect(started).toHaveBeenCalledExactlyOnceWith(['program', 'test://x'], '/somewhere');
});

/** The page may be gone before the click has ended. */
async function answerBy(page: Page, button: string): Promise<void> {
  // Whatever goes wrong with the click is dropped here, so callers learn of success only from the
  // dialog's answer.
  await page
    .getByRole('button', { name: button })
    .click({ noWaitAfter: true })
    .catch(() => {});
}

test('a double click that opens or closes a window does nothing in the next one', async () => {
  // `isPlaced` becomes true when the window lies on the screen and the mouse position agrees with
  // it; before that, the point computed in `click` would be wrong.
  const preload = `window.clicks = 0; addEventListener('click', () => (clicks += 1));
    addEventListener('mousemove', (event) => {
      window.isPlaced = screenX < screen.width && event.screenX - event.clientX === screenX;
    });`;
  const point = (each: ChromiumWindow, event: object) =>
    each['page']!.session.send('Input.dispatchMouseEvent', event);
  const open = async (name: string) => {
    const each = shell.createWindow({ name, preload }) as ChromiumWindow;
    await each.loadPage('plain/index.html');
    // The browser makes its windows outside the screen.
    await vi.waitFor(async () => {
      await point(each, { type: 'mouseMoved', x: 1, y: 1 });
      expect(await each.evaluate('window.isPlaced')).toBe(true);
    });
    return each;
  };
  // A page knows of no time before its start, and these clicks are due when all pages have come up.
  const begin = Date.now() / 1000 + 60;
  // Clicks the same spot of the screen in either window: with its left edge at 100, x is 300 - 100
  // = 200 in the page. The given time, in seconds, makes the gaps between clicks independent of
  // the test's speed.
  async function click(each: ChromiumWindow, after: number): Promise<void> {
    const [left, top] = await each.evaluate<[number, number]>('[screenX, screenY]');
    const place = { x: 300 - left, y: 300 - top, button: 'left', clickCount: 1 };
    for (const type of ['mousePressed', 'mouseReleased']) {
      await point(each, { type, ...place, timestamp: begin + after });
    }
  }
  const below = await open('below');
  await click(below, 0);
  const above = await open('above');
  // Too soon after the click at 0 in the other window, so it is swallowed. The one at 0.6 counts,
  // though only 0.13 after this one: the time runs from the last click in the other window.
  await click(above, 0.47);
  expect(await above.evaluate('clicks')).toBe(0);
  await click(above, 0.6);
  expect(await above.evaluate('clicks')).toBe(1);
  above.destroy();
  // Only 0.3 after the click at 0.6 in the window above, so the count stays at 1; at 1.5 enough
  // time has passed.
  await click(below, 0.9);
  expect(await below.evaluate('clicks')).toBe(1);
  await click(below, 1.5);
  expect(await below.evaluate('clicks')).toBe(2);
  below.destroy();
});

/** The page whose address has this part, as an outside debugger sees it. */
async function debuggedPage(part: string): Promise<Page> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${opened.debugPort}`);
  // A throw means try again, for up to five seconds, since a window or dialog may still be coming
  // up.
  return vi.waitFor(
    () => {
      // The first page that matches is taken, so the part must be distinct wherever several
      // windows are open.
      const pages = browser.contexts().flatMap((context) => context.pages());
      const found = pages.find((page) => page.url().includes(part));
      if (!found) throw new Error(`No page at ${part}`);
      return found;
    },
    { timeout: 5000 },
  );
}
