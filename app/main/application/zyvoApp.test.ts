/*
 * Runs the whole application object against a fake desktop and checks what a user or the system
 * would notice: the order of the last steps, the windows, the messages sent to the page and the
 * questions asked. `beforeEach` builds a new desktop and client for each test, and the tests steer
 * them through a few shared variables that the fakes read when they are called. Time is faked, so
 * a limit runs out only when a test moves the clock. Most quits are judged by the desktop's list
 * of steps, whose last entry is `exit 0` once the process may go.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageBoxAnswer } from '@shell';
import { FakeShell, type FakeWindow } from '../testing/fakeShell';
import { RenderStore, WindowsService } from '../windows';
import { parseJsApi, ZyvoApp } from './index';

/**
 * The size up to which the quit leaves edited copies alone.
 */
const GIB = 1_073_741_824;

let desktop: FakeShell;
let windows: WindowsService;
let app: ZyvoApp;
/**
 * Lets the main window answer the quit. Until a test calls it, the quit waits for its limit of ten
 * seconds.
 */
let renderFinished: () => void;
let handOverUploads: () => void;
let localEditSize: number;
let cleared: number[];
/**
 * The functions are replaced by single tests, so `account` must be the very object the client was
 * given.
 */
let account: {
  logout: () => Promise<unknown>;
  refresh: () => Promise<unknown>;
  emptyCacheAtEnd: () => void;
  onLogOutCallback: () => void;
};

beforeEach(() => {
  vi.useFakeTimers();
  desktop = new FakeShell();
  windows = new WindowsService(desktop.shell, () => '');
  localEditSize = 0;
  handOverUploads = vi.fn();
  cleared = [];
  account = {
    logout: () => Promise.resolve(),
    refresh: () => Promise.resolve(),
    emptyCacheAtEnd: () => {},
    onLogOutCallback: () => {},
  };
  // A promise stays resolved, so a test may call `renderFinished` long before it quits; the save
  // then counts as done at once.
  const answered = new Promise<void>((resolve) => (renderFinished = resolve));
  app = new ZyvoApp({
    shell: desktop.shell,
    application: desktop.shell.application,
    windows,
    account,
    external: {
      // Records the address instead of opening a browser.
      open: async (address) => void desktop.openedAddresses.push(address),
      buildExternalUrl: async (address) => address,
      buildOwnUrl: (address) => Promise.resolve(`${address}?ticket=secret`),
    },
    upgrade: { manualCheckToOutcome: () => Promise.resolve() },
    renderStore: new RenderStore(),
    monitor: undefined,
    shellUpload: { on: () => {}, awaitPage: () => {} },
    handOverUploads,
    skipOutdatedCheck: { get: () => Promise.resolve(true), set: () => Promise.resolve() },
    // The modal's own page comes from another origin, so the tests can tell the two grounds for
    // accepting a call apart.
    isServiceOrigin: (origin) => origin === 'https://zyvo.example',
    trayIcon: '',
    renderFinished: () => answered,
    files: {
      // Reads the variable at the time of the call, so a test can set the size after the client
      // was built.
      getFolderSpace: () => Promise.resolve(localEditSize),
      clearFolderSpace: async (_folder, bytes) => void cleared.push(bytes),
    },
    closes: [async () => void desktop.application.steps.push('close')],
    installStoppedUpdate: async () => {},
    forceQuit: () => {},
    feedAddress: '',
    platform: 'linux',
  });
  // The page has come up. Without this the quit would take the main window for one without a page
  // and not ask it to save.
  mainWindow().raise('dom-ready');
});

afterEach(() => vi.useRealTimers());

/**
 * The first window that was opened, even after it was destroyed and another one took its place.
 */
const mainWindow = (): FakeWindow => desktop.opened[0]!;
const steps = (): string[] => desktop.application.steps;

describe('quit', () => {
  it('lets the main window save, then closes everything once, whoever else asks', async () => {
    const first = app.quit();
    // Comes back at once although the first quit still waits, because only the first one runs the
    // sequence.
    await app.quit(true);
    // `raise` answers whether the event was stopped: true while the quit still works, false
    // further down once all is closed.
    expect(desktop.application.raise('before-quit')).toBe(true);
    await vi.advanceTimersByTimeAsync(500);
    expect(mainWindow().sent).toEqual([['zv:renderQuit', undefined]]);
    expect(handOverUploads).toHaveBeenCalledOnce();
    expect(steps()).toEqual([]);
    renderFinished();
    await first;
    // The closes start before the lock is released and the exit comes after both. On Linux there
    // is no `quit` step in between, which only Windows has.
    expect(steps()).toEqual(['close', 'release lock', 'exit 0']);
    expect(desktop.application.raise('before-quit')).toBe(false);
    expect(desktop.trayIsThere).toBe(false);
    expect(mainWindow().visible).toBe(false);
  });

  it('starts again for a user who opens the client while it still quits', async () => {
    const quit = app.quit();
    // The running quit was begun without a restart; this call must still reach its end and add
    // one.
    app.startedAgain();
    renderFinished();
    await quit;
    expect(steps().join()).toMatch(/relaunch.*exit 0$/);
  });

  it('starts again for a user who opens the client while a quit waits for their work', async () => {
    renderFinished();
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    void app.quit();
    app.startedAgain();
    // Has to come after `quit`, which only then listens for the outcome of the save.
    desktop.send(mainWindow(), 'zv:workSaved', true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().join()).toMatch(/relaunch.*exit 0$/);
  });

  it('does not wait for ever for a main window that hangs', async () => {
    void app.quit(true);
    // Exactly the limit for the main window's answer. `renderFinished` is not called, so nothing
    // else can end the wait.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(steps().at(-1)).toBe('exit 0');
    expect(steps().some((step) => step.startsWith('relaunch'))).toBe(true);
  });

  it('asks nothing of a main window whose page has not come up yet', async () => {
    mainWindow().destroy();
    // Opens a second window that gets no `dom-ready`. The clock stands still from here, so a quit
    // that waited for this page would not come back.
    app.focusOrReOpen();
    await app.quit();
    expect(steps().at(-1)).toBe('exit 0');
  });

  it("replaces the system's own quit", async () => {
    renderFinished();
    expect(desktop.application.raise('before-quit')).toBe(true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('asks nobody about unsaved work once the browser is gone, nor waits for its page', async () => {
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    // With no browser neither the page nor a question can answer. `renderFinished` is not called
    // either, so the exit within 100 ms shows that both waits were skipped.
    desktop.application.canShow = false;
    expect(desktop.application.raise('before-quit')).toBe(true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('asks nobody about unsaved work of a page that has crashed', async () => {
    renderFinished();
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    // Clears the note of unsaved work. Otherwise the quit would wait ten seconds for a save the
    // page can't make, far more than the 100 ms below.
    mainWindow().raise('page-gone');
    void app.quit();
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('goes on once all is saved after a save had failed, and the page has looked again', async () => {
    renderFinished();
    const question = vi.spyOn(desktop.dialogs, 'showMessageBox');
    // The user doesn't answer, so only the page can bring the quit to its end.
    question.mockReturnValue(new Promise(() => {}));
    // The second `true` says that the work is kept on this computer, which the question must then
    // mention.
    desktop.send(mainWindow(), 'zv:unsavedWork', true, true);
    void app.quit();
    // A failed save leads to the question at once, without the rest of the ten seconds.
    desktop.send(mainWindow(), 'zv:workSaved', false);
    await vi.advanceTimersByTimeAsync(100);
    expect(question.mock.calls[0]![0].detail).toContain('已保存在本机');
    const before = mainWindow().sent.length;
    // Nothing is unsaved now, but the quit doesn't take this for the end: it sends one more
    // `zv:saveWork` and goes on only when that is answered with true.
    desktop.send(mainWindow(), 'zv:unsavedWork', false);
    expect(mainWindow().sent.slice(before)).toEqual([['zv:saveWork', undefined]]);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps()).toEqual([]);
    desktop.send(mainWindow(), 'zv:workSaved', true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('shows a question that waits again to whoever asks anew, or starts the client', async () => {
    const bringForward = vi.spyOn(desktop.dialogs, 'bringForward');
    const question = vi.spyOn(desktop.dialogs, 'showMessageBox');
    question.mockReturnValue(new Promise(() => {}));
    void app.quitWithConfirm();
    // The first call shows the question itself, so there is nothing to bring forward yet.
    expect(bringForward).not.toHaveBeenCalled();
    // Returns although the question is still open: it is brought forward, not asked a second time.
    await app.quitWithConfirm();
    expect([question.mock.calls.length, bringForward.mock.calls.length]).toEqual([1, 1]);
    app.startedAgain();
    expect(bringForward).toHaveBeenCalledTimes(2);
  });

  it.each([
    ['goes on by itself once what the user is asked about has ended', false, 'exit 0'],
    ['stays when the user says so, whatever ends later', true, undefined],
  ])('%s', async (_what, isCancelled, last) => {
    renderFinished();
    const question = vi.spyOn(desktop.dialogs, 'showMessageBox');
    // The third argument is the promise that makes the question pointless. The mock waits for it
    // as an open box would, or answers 0, which means to stay.
    question.mockImplementation(async (_options, _parent?: unknown, ended?: Promise<unknown>) => {
      if (!isCancelled) await ended;
      return { response: 0, checkboxChecked: false };
    });
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    void app.quit();
    // Twice the ten seconds a save may take. Its silence counts as a failure and brings up the
    // question, once.
    await vi.advanceTimersByTimeAsync(20_000);
    expect([question.mock.calls.length, steps()]).toEqual([1, []]);
    // The late save ends the waiting quit in the first case. In the second the user has already
    // chosen to stay, and it must not start the quit again.
    desktop.send(mainWindow(), 'zv:workSaved', true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe(last);
  });

  it('asks about unsaved work once another question is answered, and takes neither for a no', async () => {
    renderFinished();
    const answers: ((response: number) => void)[] = [];
    // Keeps each box open until the test answers it, so the order of the questions can be checked.
    vi.spyOn(desktop.dialogs, 'showMessageBox').mockImplementation(
      () =>
        new Promise((resolve) =>
          answers.push((response) => resolve({ response, checkboxChecked: false })),
        ),
    );
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    void app.logoutWithConfirm();
    const quit = app.quit();
    // The save has long run out, yet there is one box: the question about unsaved work waits
    // behind the one about logging out.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(answers).toHaveLength(1);
    answers[0]!(0);
    await vi.advanceTimersByTimeAsync(100);
    expect(answers).toHaveLength(2);
    // Here 1 gives the work up, so the quit goes through and answers true.
    answers[1]!(1);
    await vi.advanceTimersByTimeAsync(100);
    expect([await quit, steps().at(-1)]).toEqual([true, 'exit 0']);
  });

  it('stops waiting for the page when the browser goes while it saves', async () => {
    void app.quit();
    await vi.advanceTimersByTimeAsync(100);
    expect(steps()).not.toContain('exit 0');
    // Both lines are needed: the quit already waits, and it looks at `canShow` again only when
    // `before-quit` comes.
    desktop.application.canShow = false;
    desktop.application.raise('before-quit');
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('closes the main window for an update and leaves the process to the updater', async () => {
    renderFinished();
    // The second argument marks an update. The list then ends without `exit 0`, as the updater
    // ends the process.
    await app.quit(false, true);
    expect(mainWindow().isDestroyed).toBe(true);
    expect(steps()).toEqual(['close', 'release lock']);
  });

  // Exactly 1 GiB is still within the limit and nothing goes. Above it the copies are brought down
  // to half a GiB: 1.5 GiB less 0.5 GiB frees 1 GiB.
  it.each([
    [GIB, []],
    [1.5 * GIB, [GIB]],
  ])('with %d bytes of edited copies frees %j', async (size, expected) => {
    localEditSize = size;
    renderFinished();
    await app.quit();
    expect(cleared).toEqual(expected);
  });

  it('deletes no edited copy when the main window could not say which are unsaved', async () => {
    // Well over the limit, so only the missing answer of the main window can be what keeps the
    // copies.
    localEditSize = 2 * GIB;
    void app.quit();
    await vi.advanceTimersByTimeAsync(10_000);
    expect([steps().at(-1), cleared]).toEqual(['exit 0', []]);
  });
});

describe('switching account and resetting', () => {
  it('starts again after 2 s when the login program never answers', async () => {
    account.logout = () => new Promise(() => {});
    renderFinished();
    desktop.send(mainWindow(), 'zv:logout');
    expect(mainWindow().visible).toBe(false);
    // The way back to the main window is shut from the tray, too, while the account is being left.
    expect(desktop.shownMenus.tray.find(({ id }) => id === 'focus')?.enabled).toBe(false);
    // Just short of the two seconds the login program gets; the next 200 ms go past them.
    await vi.advanceTimersByTimeAsync(1900);
    expect(steps()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(steps().at(-1)).toBe('exit 0');
  });

  it('asks nobody to stay whose account is gone', async () => {
    let forgotten = () => {};
    account.logout = () => new Promise<void>((resolve) => (forgotten = resolve));
    renderFinished();
    desktop.send(mainWindow(), 'zv:logout');
    // Arrives while the logout is under way. If the quit heeded it, it would wait for a save that
    // nobody answers and miss the 100 ms.
    desktop.send(mainWindow(), 'zv:unsavedWork', true);
    forgotten();
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });

  // Answer 0 leaves everything as it was, with the window still visible; answer 1 hides it and
  // ends the client.
  it.each([
    [0, undefined],
    [1, 'exit 0'],
  ])('answer %d to the reset question ends with %s', async (response, lastStep) => {
    desktop.answerBox = (): Partial<MessageBoxAnswer> => ({ response });
    renderFinished();
    desktop.send(mainWindow(), 'zv:restartCache');
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe(lastStep);
    expect(mainWindow().visible).toBe(response === 0);
  });
});

describe('main window', () => {
  it.skipIf(process.platform === 'darwin')('is maximised and restored by one button', () => {
    desktop.send(mainWindow(), 'zv:maximize');
    expect(mainWindow().maximized).toBe(true);
    desktop.send(mainWindow(), 'zv:maximize');
    expect(mainWindow().maximized).toBe(false);
  });

  it('tells its page whoever maximises it, and when the page asks', () => {
    mainWindow().maximize();
    mainWindow().raise('resize');
    // The whole list is compared, so a second message about the same state would fail the test.
    expect(mainWindow().sent).toEqual([['zv:maximized', true]]);
    mainWindow().unmaximize();
    desktop.send(mainWindow(), 'zv:maximized');
    expect(mainWindow().sent.at(-1)).toEqual(['zv:maximized', false]);
  });

  it.skipIf(process.platform === 'darwin')('is only hidden when the system closes it', () => {
    mainWindow().close();
    expect([mainWindow().isDestroyed, mainWindow().visible]).toEqual([false, false]);
    app.focusOrReOpen();
    expect(mainWindow().visible).toBe(true);
  });

  it.skipIf(process.platform === 'darwin')('stays in the taskbar while there is no tray', () => {
    desktop.trayIsShown = false;
    // The system's close and the page's own button both have to minimise: a hidden window could
    // not be reached without a tray.
    for (const close of [
      () => mainWindow().close(),
      () => desktop.send(mainWindow(), 'zv:close'),
    ]) {
      close();
      expect([mainWindow().visible, mainWindow().minimized]).toEqual([true, true]);
      app.focusOrReOpen();
      expect(mainWindow().minimized).toBe(false);
    }
  });

  it('sends links of the web to the browser and drops others', () => {
    mainWindow().openHandler('https://zyvo.example/help', '_blank');
    mainWindow().openHandler('file:///etc/passwd', '_blank');
    mainWindow().openHandler('javascript:alert(1)', '_blank');
    // Only the `https` address arrives; the `file` and `javascript` ones leave no trace.
    expect(desktop.openedAddresses).toEqual(['https://zyvo.example/help']);
  });
});

describe('modal web window', () => {
  const calls: unknown[] = [];
  const events: string[] = [];
  const open = (options = {}): void =>
    app.showModal(
      'https://partner.example/page',
      options,
      (call) => calls.push(call),
      (name) => events.push(name),
    );
  // The newest window, which is the modal only after `open` has made one.
  const modal = (): FakeWindow => desktop.opened.at(-1)!;

  beforeEach(() => {
    calls.length = 0;
    events.length = 0;
    // A modal opens only for a user who is logged in, so each test here starts with one.
    app.updateStore({ userInfo: { loaded: true } });
  });

  it('has no bridge, lies over the middle, and is the only one', async () => {
    open({ width: 400, height: 300 });
    open();
    await vi.advanceTimersByTimeAsync(0);
    // The main window and one modal: the second `open` made none, and the bounds below are those
    // the first one asked for.
    expect(desktop.opened).toHaveLength(2);
    expect(modal().options.preload).toBeUndefined();
    // Over a main window of 1200 by 798 at 0, 0: (1200 - 400) / 2 is 400 and (798 - 300) / 2 is
    // 249.
    expect(modal().bounds).toEqual({ x: 400, y: 249, width: 400, height: 300 });
    expect(modal().loaded).toEqual(['https://partner.example/page?ticket=secret']);
    mainWindow().setBounds({ x: 100 });
    mainWindow().raise('move');
    expect(modal().bounds.x).toBe(500);
  });

  it('takes calls from its own page and the service, from nobody else, and opens one page for a press', () => {
    open();
    const stranger = 'https://stranger.example';
    // `navigate` answers whether the navigation was stopped. A `zyvo:` address is stopped for the
    // stranger, too, but its call is missing from the list below.
    expect(modal().navigate('zyvo://freeze/refresh', 'https://partner.example')).toBe(true);
    expect(modal().navigate('https://zyvo.example/never-arrives', stranger)).toBe(false);
    expect(modal().navigate('zyvo://freeze/logout', stranger)).toBe(true);
    // One press for two addresses: the first uses it up, so only `a b` is opened.
    modal().isPressed = true;
    for (const url of ['a%20b', 'another']) {
      expect(modal().navigate(`zyvo://web/open?url=${url}`, 'https://zyvo.example')).toBe(true);
    }
    expect(calls).toEqual([
      { scheme: 'zyvo', namespace: 'freeze', method: 'refresh', params: {} },
      { scheme: 'zyvo', namespace: 'web', method: 'open', params: { url: 'a b' } },
    ]);
  });

  it('goes when the user is out again, and opens for nobody else', () => {
    open();
    app.updateStore({ userInfo: { loaded: false } });
    open();
    // The main window stays and the modal is gone. A third entry would mean that the last `open`
    // had worked.
    expect(desktop.opened.map((window) => window.isDestroyed)).toEqual([false, true]);
  });

  it('quits the client when it closes, unless it is closable or the client closes it', async () => {
    renderFinished();
    open({ closable: true });
    expect(modal().options.closeButton).toBe('关闭');
    modal().close();
    expect(events).toEqual(['closed']);
    open();
    // Not closable, so closing it would normally end the client; the client's own close must not.
    app.closeModal();
    await vi.advanceTimersByTimeAsync(100);
    expect(steps()).toEqual([]);
    open();
    // The modal follows its parent, and as it isn't closable, its closing ends the client.
    mainWindow().destroy();
    expect(modal().isDestroyed).toBe(true);
    await vi.advanceTimersByTimeAsync(100);
    expect(steps().at(-1)).toBe('exit 0');
  });
});

it.each([
  ['https://zyvo.example/', {}],
  ['zyvo:', { scheme: 'zyvo', params: {} }],
  [
    'zyvo://a/b?x=1&x=2',
    { scheme: 'zyvo', namespace: 'a', method: 'b', params: { x: ['1', '2'] } },
  ],
  ['zyvo://a/b?x=%E4%BD', { scheme: 'zyvo', namespace: 'a', method: 'b', params: {} }],
])('reads the call of %s', (address, expected) => {
  // Covers an ordinary address, a bare scheme without namespace or method, a repeated name that
  // becomes a list, and a broken escape that costs the parameters but not the call.
  expect(parseJsApi(address)).toEqual(expected);
});
