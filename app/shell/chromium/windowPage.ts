/*
 * Opens a window's page in the browser, wires it up and follows it through loads, navigations and
 * crashes. The first `load` opens the page, and `prepare` sets up its listeners and scripts; later
 * loads navigate the same page. Whether there is a preload script decides the kind of page: with
 * one, it is the program's own and talks over `road`; without, it is a web page that is merely
 * watched. `address` is where the window should be, and `arrived`, `mayNavigate` and the recovery
 * after a crash all go by it.
 */
import type {
  ContextMenuParams,
  Display,
  PictureRequest,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from '../api';
import { colorOf } from '../color';
import { Emitter } from '../emitter';
import type { PageNote } from '../page/desktop';
import { drawCloseButton } from '../page/drawCloseButton';
import { drawOutline } from '../page/drawOutline';
import { callInPage, pageScript } from '../page/pageScript';
import { passDrag } from '../page/passDrag';
import { resizeEdges } from '../page/resizeEdges';
import { limitWebPage, watchWebPage } from '../page/watchWebPage';
import type { Roots } from '../remote/objectHost';
import type { DragStep } from '../x11/oddFiles';
import { answerFileFields } from './answerFileFields';
import { askBeforeClosing } from './askBeforeClosing';
import type { Browser, BrowserPage } from './browser';
import { BrowserKeys } from './browserKeys';
import { CrashLimit } from './crashLimit';
import { followFrames, Presses } from './followFrames';
import { frameFieldMenu } from './frameFieldMenu';
import { goOnLoading } from './goOnLoading';
import { localPaths } from './localPaths';
import type { PageFile } from './pageFiles';
import { answerRequests } from './pageRequests';
import type { PageRoad } from './pageRoad';
import { BLANK_ADDRESS } from './startPage';
import type { ChromiumWindow } from './window';
import type { WindowPlace } from './windowPlace';

export interface WindowSurroundings {
  /** The running browser, started by the first call. */
  browser: () => Promise<Browser>;
  origin: string;
  roots: Roots;
  readFile: (address: string) => Promise<PageFile>;
  pictureRequest: (address: string) => PictureRequest | undefined;
  message: (window: ShellWindow, channel: string, args: unknown[]) => void;
  ask: (window: ShellWindow, channel: string, args: unknown[]) => unknown;
  /** Keys of the application menu, as the pages compare them. */
  accelerators: () => string[];
  /**
   * Counts from 0 within the keys of the menu; the window takes off its own keys first.
   */
  pressAccelerator: (index: number) => void;
  /** The browser would die of what lies on the clipboard. */
  isPasteHeld: () => boolean;
  contextMenu: (window: ChromiumWindow, params: ContextMenuParams) => void;
  chooseFiles: (parent: ShellWindow, multiple: boolean) => Promise<string[]>;
  system: { display: Display };
  crashed: () => void;
  closed: (window: ChromiumWindow) => void;
  log: (line: string) => void;
}

/** Editors with a history of their own go by the keys, not by the browser's command. */
const control = process.platform === 'darwin' ? 4 : 2;
/**
 * The browser takes modifiers as bits that add up: Redo sends 2 + 8 = 10, and on macOS 4 + 8 = 12.
 */
const shift = 8;
const keyZ = { key: 'z', code: 'KeyZ', windowsVirtualKeyCode: 90 };
/**
 * Commands that are not listed here get no key at all, just the command.
 */
const keysOfHistory: Record<string, object | undefined> = {
  Undo: { ...keyZ, modifiers: control },
  Redo: { ...keyZ, modifiers: control + shift },
};

/** How a window's page is wired: what it loads, whom it talks to, where it may go, and what follows a crash. */
export abstract class WindowPage extends Emitter<WindowEvents> {
  isDestroyed = false;
  protected page?: BrowserPage;
  protected opening?: Promise<BrowserPage>;
  /**
   * Does nothing until the program sets a handler, so a page's wish for a new window is ignored by
   * default.
   */
  protected openHandler: (address: string, frameName: string) => void = () => {};
  protected abstract readonly place: WindowPlace;
  protected abstract readonly road: PageRoad;
  /** Where the window is meant to be, and the origin of what it shows now. */
  private address = '';
  private shownOrigin = '';
  /** The empty page that every window begins with loads too, but is nobody's news. */
  private hasArrived = false;
  private lentFile = '';
  private keys?: BrowserKeys;
  private readonly presses = new Presses();
  private readonly crashLimit = new CrashLimit();

  constructor(
    protected readonly options: WindowOptions,
    protected readonly surroundings: WindowSurroundings,
  ) {
    super();
  }

  abstract readonly name: string;
  abstract close(): void;
  abstract destroy(): void;
  protected abstract accelerators(): string[];
  protected abstract take(note: PageNote): void;
  protected abstract chooseFiles(multiple: boolean): Promise<string[]>;

  loadPage(path: string): Promise<void> {
    // Leading slashes are removed so that "/a/b" and "a/b" give the same address, with one slash
    // after the origin.
    return this.load(`${this.surroundings.origin}/${path.replace(/^\/+/, '')}`);
  }

  loadAddress(address: string): Promise<void> {
    return this.load(address);
  }

  reload(): void {
    this.page?.session.post('Page.reload');
  }

  /**
   * Waits for a page that is still opening and fails if none was ever asked for. A promise that
   * the script returns is awaited, and the result comes back by value, so it has to be plain data.
   * An exception in the page becomes an error here, with its description where there is one. `run`
   * is the counterpart that waits for nothing.
   */
  async evaluate<Value = unknown>(script: string): Promise<Value> {
    const page = await this.opening;
    if (!page) throw new Error(`The window "${this.name}" has no page yet`);
    const { result, exceptionDetails } = await page.session.send<{
      result: { value: Value };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>('Runtime.evaluate', {
      expression: script,
      returnByValue: true,
      awaitPromise: true,
      userGesture: true,
    });
    if (!exceptionDetails) return result.value;
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }

  holdPaste(isHeld: boolean): void {
    this.keys?.holdPaste(isHeld);
  }

  /** Only the program's own pages know what to do with it. */
  async passDrag(step: DragStep, x: number, y: number): Promise<void> {
    if (!this.hasRoad) return;
    await this.evaluate(callInPage(passDrag, JSON.stringify(step), String(x), String(y)));
  }

  takePress(): boolean {
    return this.presses.take();
  }

  /** Runs an editing command of the browser, such as "Copy", where the cursor is. */
  edit(command: string): void {
    // The editing command must not get round the hold that `BrowserKeys` puts on the keyboard.
    if (command === 'Paste' && this.surroundings.isPasteHeld()) return;
    const key = keysOfHistory[command];
    const press = { type: 'rawKeyDown', commands: [command], ...key };
    // The command travels with the key press, so editors that listen for keys and those that leave
    // it to the browser are both served.
    this.page?.session.post('Input.dispatchKeyEvent', press);
    this.page?.session.post('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  }

  /**
   * Resolves with the load event of the wanted page, and rejects when the load fails or the window
   * closes first.
   */
  private async load(address: string): Promise<void> {
    if (this.isDestroyed) throw new Error('The window was closed');
    this.address = address;
    // The listeners stand before anything is sent to the browser, so no early event is missed.
    // Whichever of the three comes first removes them all.
    const loaded = new Promise<void>((resolve, reject) => {
      const stop = [
        this.once('did-finish-load', () => settle()),
        this.once('did-fail-load', (reason) => settle(new Error(reason))),
        this.once('closed', () => settle(new Error('The window was closed'))),
      ];
      const settle = (error?: Error): void => {
        stop.forEach((dispose) => dispose());
        if (error) reject(error);
        else resolve();
      };
    });
    // If opening or navigating throws below, `loaded` is never returned. Its own rejection would
    // then count as unhandled and could end the process.
    loaded.catch(() => {});
    if (this.opening) await this.navigate(address);
    else await this.openPage(address);
    return loaded;
  }

  private async navigate(address: string): Promise<void> {
    const { session } = await this.opening!;
    // A page that can't be reached is reported in the answer, not as a failed call. The event
    // emitted for it is what rejects the promise in `load`.
    const { errorText } = await session.send<{ errorText?: string }>('Page.navigate', {
      url: address,
    });
    if (errorText) this.emit('did-fail-load', errorText);
  }

  private async openPage(address: string): Promise<void> {
    const { hidden = false, parent } = this.options;
    // Assigned before the first wait, so a second `load` during the start finds it and navigates
    // this page instead of opening another.
    this.opening = this.surroundings.browser().then((browser) => {
      // It would take the browser's first window from the one that somebody waits for.
      if (this.isDestroyed) throw new Error('The window was closed');
      return browser.open({
        address,
        bounds: this.place.bounds,
        hidden,
        prepare: (page) => this.prepare(page),
        prepareNative: async (window) => {
          // Closed before it could be shown, it would appear until the browser has followed.
          if (this.isDestroyed) return;
          window.onActivated = () => void this.withPage(claimKeyboard);
          // The parent's native window is missing while that one has not been opened natively
          // itself; this window then gets no parent there.
          const below = parent as (ShellWindow & WindowPage) | undefined;
          await this.place.openedNatively(window, below?.place.native);
        },
      });
    });
    // Listeners hear of the failure through the event, while the `await` below passes the error on
    // to `load`.
    this.opening.catch((error: Error) => this.emit('did-fail-load', error.message));
    await this.opening;
  }

  private prepare(page: BrowserPage): Promise<unknown> {
    this.page = page;
    const { session } = page;
    // Frames inside the page report here as well. The main frame has the id of the page's target,
    // and no other counts as an arrival.
    session.on<{ frame: { id: string; url: string } }>('Page.frameNavigated', ({ frame }) => {
      if (frame.id === page.targetId) this.arrived(frame.url);
    });
    session.on('Page.domContentEventFired', () => {
      if (this.hasArrived) this.emit('dom-ready');
    });
    session.on('Page.loadEventFired', () => {
      if (!this.hasArrived) return;
      // A new document has a new, empty field, so the file is lent again after each load and
      // before anybody hears that the page is ready.
      if (this.lentFile) this.lend(this.lentFile);
      this.emit('ready-to-show');
      this.emit('did-finish-load');
    });
    if (this.options.preload !== undefined) {
      // Own pages get the full road and the answers to dialogs and file fields; a web page gets
      // the watching script instead.
      this.openRoad(page, this.options.preload);
      askBeforeClosing(page, () => this.close());
      goOnLoading(page, () => this.reload());
      frameFieldMenu(page, this.surroundings.origin, (place) =>
        this.take({ kind: 'context-menu', ...place, isEditable: true, selectionText: '' }),
      );
      answerFileFields(page, (multiple) => this.chooseFiles(multiple));
    } else this.watchWebPage(page);
    followFrames(page, this.hasRoad, this.presses, (address) => this.openHandler(address, ''));
    this.keys = new BrowserKeys(page, this.surroundings.isPasteHeld());
    session.on('Inspector.targetCrashed', () => this.pageCrashed());
    this.applyLook(page);
    // Hidden pages are not given a place on the screen.
    if (!this.options.hidden) this.place.opened(page);
    // Answered in order: when this one is, all before it hold.
    const prepared = session.send('Page.enable');
    answerRequests(page, {
      prepared,
      origin: this.surroundings.origin,
      readFile: this.surroundings.readFile,
      // Web pages get no picture requests answered, whatever address they ask for.
      pictureRequest: (address) =>
        this.hasRoad ? this.surroundings.pictureRequest(address) : undefined,
      announceVisit: () => this.road.announceVisit(),
      answer: (body) => this.road.answer(body),
      // Called for requests that would lead the window elsewhere; it also records the new address
      // when it agrees.
      mayNavigate: (address) => this.mayNavigate(address),
      takeNotice: () => this.crashLimit.takeNotice(),
      redirected: (address, from) => this.emitPreventable('will-navigate', address, from),
    });
    return prepared;
  }

  /** Nobody would see a notice on a hidden page, so that one ends, and who asks it hears of it. */
  private pageCrashed(): void {
    this.emit('page-gone');
    this.surroundings.crashed();
    // On "nothing" the page stays as it is. Otherwise a page that had arrived is reloaded, and one
    // that crashed on its way there starts anew. Destroying a hidden page emits "closed", which
    // rejects a `load` still under way.
    const next = this.crashLimit.afterCrash();
    if (next === 'nothing') return;
    if (next === 'notice' && this.options.hidden) this.destroy();
    else if (this.hasArrived) this.reload();
    else void this.startAnew();
  }

  /** Until its page has come, there is nothing to reload, and what `prepare` asks for must hold before it does. */
  private async startAnew(): Promise<void> {
    const { session } = this.page!;
    // Failures are swallowed at both steps, so the wanted address is asked for in any case.
    // Waiting for the second answer makes sure that what was sent before has been dealt with.
    await session.send('Page.navigate', { url: BLANK_ADDRESS }).catch(() => {});
    await session.send('Page.enable').catch(() => {});
    session.post('Page.navigate', { url: this.address });
  }

  private openRoad({ session }: BrowserPage, preload: string): void {
    const { settings } = this.road;
    // Other bindings may report on the same session, so the name is compared.
    session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === settings.binding) this.road.take(payload);
    });
    session.post('Runtime.enable');
    session.post('Runtime.addBinding', { name: settings.binding });
    // Runs in every new document before the page's own scripts, so they find the road and the
    // preload's work in place.
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(
        { ...settings, accelerators: this.accelerators() },
        this.frameScript() + preload,
      ),
    });
  }

  /** What the system does for windows that have its frame. */
  private frameScript(): string {
    const { frame, resizable, hidden } = this.options;
    // Framed windows get their outline and edges from the system, and hidden ones need none.
    if (frame !== false || hidden) return '';
    // A window of fixed size still gets the outline, but no edges to drag.
    const isFixed = resizable === false;
    // Used where the options don't give both a minimum width and a minimum height.
    const minimum = this.place.minimum ?? { width: 200, height: 120 };
    const edges = isFixed ? '' : callInPage(resizeEdges, JSON.stringify(minimum));
    return callInPage(drawOutline) + edges;
  }

  /**
   * The watching script runs in a world of its own: it shares the document with the site, but not
   * its variables. The binding is added to that world alone, so the site's scripts don't find it
   * among their globals. Notes go straight to `take`, without the road.
   */
  private watchWebPage({ session }: BrowserPage): void {
    const world = 'shell';
    const { binding } = this.road.settings;
    const { closeButton } = this.options;
    const button = closeButton ? callInPage(drawCloseButton, JSON.stringify(closeButton)) : '';
    session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === binding) this.take(JSON.parse(payload) as PageNote);
    });
    session.post('Runtime.enable');
    session.post('Runtime.addBinding', { name: binding, executionContextName: world });
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      worldName: world,
      source: callInPage(watchWebPage, JSON.stringify(binding)) + button,
    });
    // No world is named here, so this script runs among the site's own scripts, where it can
    // change what they see.
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: callInPage(limitWebPage),
    });
  }

  private applyLook({ session }: BrowserPage): void {
    const { backgroundColor, darkTheme } = this.options;
    const color = backgroundColor && colorOf(backgroundColor);
    // Without a colour that `colorOf` can read, the browser's own background stays.
    if (color) session.post('Emulation.setDefaultBackgroundColorOverride', { color });
    if (darkTheme) {
      const features = [{ name: 'prefers-color-scheme', value: 'dark' }];
      session.post('Emulation.setEmulatedMedia', { features });
    }
  }

  /** An own page that was replaced without any request that could be refused comes back. */
  private arrived(address: string): void {
    // An address that can't be parsed leaves this empty, and one without a real origin, such as a
    // `data:` page, gives the text "null".
    this.shownOrigin = URL.canParse(address) ? new URL(address).origin : '';
    this.emit('page-gone');
    // The hash is left out, as moving within a page is no departure: "page#a" has arrived where
    // "page#b" was meant.
    if (withoutHash(address) === withoutHash(this.address)) this.hasArrived = true;
    else if (this.hasArrived && this.hasRoad && !this.isOwn(address)) {
      // Replacing leaves no entry in the history, so going back does not lead to the foreign page
      // again.
      const expression = `location.replace(${JSON.stringify(this.address)})`;
      this.run(expression);
    }
  }

  private get hasRoad(): boolean {
    return this.options.preload !== undefined;
  }

  private isOwn(address: string): boolean {
    // The slash marks the end of the origin. Without it, one with port 80 would also match an
    // address with port 8080.
    return address.startsWith(`${this.surroundings.origin}/`);
  }

  /**
   * The page that the window is meant to show passes without asking anybody, which covers reloads
   * and what `load` asked for. Then listeners may refuse. After them a fixed rule holds: a window
   * with a preload stays on the program's pages, and one without stays off them.
   */
  private mayNavigate(address: string): boolean {
    if (withoutHash(address) === withoutHash(this.address)) return true;
    if (this.emitPreventable('will-navigate', address, this.shownOrigin)) return false;
    if (this.isOwn(address) !== this.hasRoad) return false;
    // Must be set before the page comes, or `arrived` would take it for a stray one and send the
    // window back.
    this.address = address;
    return true;
  }

  /**
   * Paths are handed to the page in batches as they are found. `answerPaths` comes after the last
   * one, even when there were none.
   */
  protected async findFiles(): Promise<void> {
    if (!this.page) return;
    for await (const paths of localPaths(this.page.session)) {
      this.run(`__desktop.foundPaths(${JSON.stringify(paths)})`);
    }
    this.run('__desktop.answerPaths()');
  }

  /** The browser would keep the text of any other script, with all that it brings, for the next time. */
  protected run(expression: string): void {
    // Neither waits nor reports an error, and does nothing while there is no page.
    this.page?.session.post('Runtime.evaluate', { expression, replMode: true });
  }

  /** The browser makes a `File` of a path for fields only. */
  lend(path: string): void {
    this.lentFile = path;
    void this.withPage(async ({ session }) => {
      // Asked for without `returnByValue`, so the answer is a handle to the field in the page,
      // which the next call needs.
      const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
        expression: '__desktop.lentFiles',
      });
      await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
    });
  }

  /**
   * Does nothing if no page was ever asked for, and waits if one is opening. Failures in `use` are
   * swallowed too, so callers can't learn of them here.
   */
  protected async withPage(use: (page: BrowserPage) => Promise<void>): Promise<void> {
    try {
      if (this.opening) await use(await this.opening);
    } catch {
      // The window has closed meanwhile.
    }
  }
}

/** The browser now and then misses that a window has the keyboard again, once one over it has closed. */
async function claimKeyboard({ session }: BrowserPage): Promise<void> {
  // Asks first, so a page that already has the focus is left alone.
  const { result } = await session.send<{ result: { value: boolean } }>('Runtime.evaluate', {
    expression: 'document.hasFocus()',
  });
  if (!result.value) session.post('Page.bringToFront');
}

/**
 * Cuts from the first "#" to the end; an address without one comes back unchanged.
 */
function withoutHash(address: string): string {
  return address.replace(/#.*/, '');
}
