import type {
  ContextMenuParams,
  Display,
  Rectangle,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from '../api';
import { colorOf } from '../color';
import { Emitter } from '../emitter';
import { pressedKeys } from '../menus';
import type { PageNote } from '../page/desktop';
import { drawCloseButton } from '../page/drawCloseButton';
import { drawOutline } from '../page/drawOutline';
import { callInPage, pageScript } from '../page/pageScript';
import { resizeEdges } from '../page/resizeEdges';
import { silenceBrowserKeys } from '../page/silenceBrowserKeys';
import { limitWebPage, watchWebPage } from '../page/watchWebPage';
import type { Roots } from '../remote/objectHost';
import { askBeforeClosing } from './askBeforeClosing';
import type { Browser, BrowserPage } from './browser';
import { CrashLimit } from './crashLimit';
import { followFrames } from './followFrames';
import { goOnLoading } from './goOnLoading';
import { localPaths } from './localPaths';
import type { PageFile } from './pageFiles';
import { answerRequests } from './pageRequests';
import { PageRoad } from './pageRoad';
import { serviceFieldMenu } from './serviceFieldMenu';
import { BLANK_ADDRESS } from './startPage';
import { WindowPlace } from './windowPlace';

export interface WindowSurroundings {
  /** The running browser, started by the first call. */
  browser: () => Promise<Browser>;
  origin: string;
  roots: Roots;
  readFile: (address: string) => Promise<PageFile>;
  message: (window: ShellWindow, channel: string, args: unknown[]) => void;
  ask: (window: ShellWindow, channel: string, args: unknown[]) => unknown;
  /** Keys of the application menu, as the pages compare them. */
  accelerators: () => string[];
  pressAccelerator: (index: number) => void;
  contextMenu: (window: ChromiumWindow, params: ContextMenuParams) => void;
  system: { display: Display };
  crashed: () => void;
  closed: (window: ChromiumWindow) => void;
  log: (line: string) => void;
}

let lastId = 0;

/** Editors with a history of their own go by the keys, not by the browser's command. */
const control = process.platform === 'darwin' ? 4 : 2;
const shift = 8;
const keyZ = { key: 'z', code: 'KeyZ', windowsVirtualKeyCode: 90 };
const keysOfHistory: Record<string, object | undefined> = {
  Undo: { ...keyZ, modifiers: control },
  Redo: { ...keyZ, modifiers: control + shift },
};

export class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  private readonly holds = new Set<symbol>();
  readonly id = ++lastId;
  readonly name: string;
  isDestroyed = false;
  private page?: BrowserPage;
  private opening?: Promise<BrowserPage>;
  /** Where the window is meant to be, and the origin of what it shows now. */
  private address = '';
  private shownOrigin = '';
  /** The empty page that every window begins with loads too, but is nobody's news. */
  private hasArrived = false;
  private focused = false;
  private lentFile = '';
  private readonly place: WindowPlace;
  private openHandler: (address: string, frameName: string) => void = () => {};
  private menuChoice: (choice: number) => void = () => {};
  private readonly road: PageRoad;
  private readonly crashLimit = new CrashLimit();

  constructor(
    private readonly options: WindowOptions,
    private readonly surroundings: WindowSurroundings,
  ) {
    super();
    this.name = options.name ?? `window ${this.id}`;
    const { browser, system } = surroundings;
    this.place = new WindowPlace(options, system, browser, (event) => {
      if (!this.isDestroyed) this.emit(event);
    });
    this.road = new PageRoad({
      roots: options.remote ? surroundings.roots : undefined,
      ask: (channel, args) => surroundings.ask(this, channel, args),
      note: (note) => this.take(note),
      failed: (error) => surroundings.log(`a note of "${this.name}" failed: ${String(error)}`),
      evaluate: (expression) => this.run(expression),
    });
  }

  loadPage(path: string): Promise<void> {
    return this.load(`${this.surroundings.origin}/${path.replace(/^\/+/, '')}`);
  }

  loadAddress(address: string): Promise<void> {
    return this.load(address);
  }

  reload(): void {
    this.page?.session.post('Page.reload');
  }

  show(): void {
    if (this.options.hidden || this.isDestroyed) return;
    this.place.show();
  }

  hide(): void {
    this.place.hide();
  }

  focus(): void {
    this.show();
    this.page?.session.post('Page.bringToFront');
    void this.place.native?.activate();
  }

  close(): void {
    if (!this.isDestroyed && !this.emitPreventable('close')) this.destroy();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    const { opening } = this;
    this.place.native?.hide();
    void opening
      ?.then(async ({ targetId }) => (await this.surroundings.browser()).closePage(targetId))
      .catch(() => {});
    this.pageClosed();
  }

  minimize(): void {
    this.place.setState('minimized');
  }

  maximize(): void {
    this.place.setState('maximized');
  }

  unmaximize(): void {
    if (this.place.state === 'maximized') this.place.setState('normal');
  }

  restore(): void {
    this.place.setState('normal');
  }

  setFullScreen(full: boolean): void {
    if (full !== this.isFullScreen()) this.place.setState(full ? 'fullscreen' : 'normal');
  }

  isVisible(): boolean {
    return this.place.isVisible && !this.isDestroyed;
  }

  isFocused(): boolean {
    return this.focused && this.isVisible();
  }

  isMinimized(): boolean {
    return this.place.isVisible && this.place.state === 'minimized';
  }

  isMaximized(): boolean {
    return this.place.state === 'maximized';
  }

  isFullScreen(): boolean {
    return this.place.state === 'fullscreen';
  }

  getBounds(): Rectangle {
    return { ...this.place.bounds };
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.place.setBounds(bounds);
  }

  holdInput(): () => void {
    const hold = Symbol();
    const tell = () =>
      this.page?.session.post('Input.setIgnoreInputEvents', { ignore: this.holds.size > 0 });
    this.holds.add(hold);
    tell();
    return () => {
      if (this.holds.delete(hold)) tell();
    };
  }

  openDevTools(): void {
    void this.withPage(async ({ targetId }) => {
      await (await this.surroundings.browser()).session.send('Target.openDevTools', { targetId });
      this.emit('devtools-opened');
    });
  }

  closeDevTools(): void {
    void this.surroundings.browser().then((browser) => browser.closeDevTools());
  }

  send(channel: string, ...args: unknown[]): void {
    if (!this.isDestroyed) this.road.deliver({ kind: 'message', channel, args });
  }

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

  setWindowOpenHandler(handler: (address: string, frameName: string) => void): void {
    this.openHandler = handler;
  }

  getNativeHandle(): string {
    return String(this.place.native?.id ?? '');
  }

  /** Shows an overlay made by one of the page functions and hands over what the user chose. */
  chooseInPage(script: string, chosen: (choice: number) => void): void {
    this.menuChoice = chosen;
    void this.evaluate(script).catch(() => {});
  }

  /** Runs an editing command of the browser, such as "Copy", where the cursor is. */
  edit(command: string): void {
    const keyEvent = {
      type: 'rawKeyDown',
      commands: [command],
      ...keysOfHistory[command],
    } as const;
    this.page?.session.post('Input.dispatchKeyEvent', keyEvent);
  }

  acceleratorsChanged(): void {
    const keys = JSON.stringify(this.accelerators());
    const expression = `globalThis.__desktop?.setAccelerators(${keys})`;
    this.run(expression);
  }

  /** The browser has closed the page, or is about to. */
  pageClosed(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.road.end();
    this.surroundings.closed(this);
    this.emit('closed');
  }

  displayChanged(): void {
    this.place.displayChanged();
  }

  get isHiddenPage(): boolean {
    return this.options.hidden ?? false;
  }

  hasPage(targetId: string): boolean {
    return this.page?.targetId === targetId;
  }

  private async load(address: string): Promise<void> {
    if (this.isDestroyed) throw new Error('The window was closed');
    this.address = address;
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
    loaded.catch(() => {});
    if (this.opening) await this.navigate(address);
    else await this.openPage(address);
    return loaded;
  }

  private async navigate(address: string): Promise<void> {
    const { session } = await this.opening!;
    const { errorText } = await session.send<{ errorText?: string }>('Page.navigate', {
      url: address,
    });
    if (errorText) this.emit('did-fail-load', errorText);
  }

  private async openPage(address: string): Promise<void> {
    const { hidden = false, parent } = this.options;
    this.opening = this.surroundings.browser().then((browser) =>
      browser.open({
        address,
        bounds: this.place.bounds,
        hidden,
        prepare: (page) => this.prepare(page),
        prepareNative: async (window) => {
          // Closed before it could be shown, it would appear until the browser has followed.
          if (this.isDestroyed) return;
          window.onActivated = () => void this.withPage(claimKeyboard);
          const below = parent as ChromiumWindow | undefined;
          await this.place.openedNatively(window, below?.place.native);
        },
      }),
    );
    this.opening.catch((error: Error) => this.emit('did-fail-load', error.message));
    await this.opening;
  }

  private prepare(page: BrowserPage): Promise<unknown> {
    this.page = page;
    const { session } = page;
    session.on<{ frame: { id: string; url: string } }>('Page.frameNavigated', ({ frame }) => {
      if (frame.id === page.targetId) this.arrived(frame.url);
    });
    session.on('Page.domContentEventFired', () => {
      if (this.hasArrived) this.emit('dom-ready');
    });
    session.on('Page.loadEventFired', () => {
      if (!this.hasArrived) return;
      if (this.lentFile) this.lend(this.lentFile);
      this.emit('ready-to-show');
      this.emit('did-finish-load');
    });
    if (this.options.preload !== undefined) {
      this.openRoad(page, this.options.preload);
      askBeforeClosing(page, () => this.close());
      goOnLoading(page, () => this.reload());
    } else this.watchWebPage(page);
    followFrames(page, (address) => this.openHandler(address, ''));
    serviceFieldMenu(page, this.surroundings.origin, (command) => this.edit(command));
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: callInPage(silenceBrowserKeys),
      worldName: 'keys',
    });
    session.on('Inspector.targetCrashed', () => this.pageCrashed());
    this.applyLook(page);
    if (!this.options.hidden) this.place.opened(page);
    // Answered in order: when this one is, all before it hold.
    const prepared = session.send('Page.enable');
    answerRequests(page, {
      prepared,
      origin: this.surroundings.origin,
      readFile: this.surroundings.readFile,
      announceVisit: () => this.road.announceVisit(),
      answer: (body) => this.road.answer(body),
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
    const next = this.crashLimit.afterCrash();
    if (next === 'nothing') return;
    if (next === 'notice' && this.options.hidden) this.destroy();
    else if (this.hasArrived) this.reload();
    else void this.startAnew();
  }

  /** Until its page has come, there is nothing to reload, and what `prepare` asks for must hold before it does. */
  private async startAnew(): Promise<void> {
    const { session } = this.page!;
    await session.send('Page.navigate', { url: BLANK_ADDRESS }).catch(() => {});
    await session.send('Page.enable').catch(() => {});
    session.post('Page.navigate', { url: this.address });
  }

  private openRoad({ session }: BrowserPage, preload: string): void {
    const { settings } = this.road;
    session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === settings.binding) this.road.take(payload);
    });
    session.post('Runtime.enable');
    session.post('Runtime.addBinding', { name: settings.binding });
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(
        { ...settings, accelerators: this.accelerators() },
        this.frameScript() + preload,
      ),
    });
  }

  /** The window's own keys, then those of the application menu. */
  private accelerators(): string[] {
    const own = Object.keys(this.options.keys ?? {}).map((keys) => pressedKeys(keys));
    return [...own, ...this.surroundings.accelerators()];
  }

  private pressAccelerator(index: number): void {
    const own = Object.values(this.options.keys ?? {});
    if (index < own.length) own[index]?.();
    else this.surroundings.pressAccelerator(index - own.length);
  }

  /** What the system does for windows that have its frame. */
  private frameScript(): string {
    const { frame, resizable, hidden } = this.options;
    if (frame !== false || hidden) return '';
    const isFixed = resizable === false;
    const minimum = this.place.minimum ?? { width: 200, height: 120 };
    const edges = isFixed ? '' : callInPage(resizeEdges, JSON.stringify(minimum));
    return callInPage(drawOutline) + edges;
  }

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
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: callInPage(limitWebPage),
    });
  }

  private applyLook({ session }: BrowserPage): void {
    const { backgroundColor, darkTheme } = this.options;
    const color = backgroundColor && colorOf(backgroundColor);
    if (color) session.post('Emulation.setDefaultBackgroundColorOverride', { color });
    if (darkTheme) {
      const features = [{ name: 'prefers-color-scheme', value: 'dark' }];
      session.post('Emulation.setEmulatedMedia', { features });
    }
  }

  /** An own page that was replaced without any request that could be refused comes back. */
  private arrived(address: string): void {
    this.shownOrigin = URL.canParse(address) ? new URL(address).origin : '';
    this.emit('page-gone');
    if (withoutHash(address) === withoutHash(this.address)) this.hasArrived = true;
    else if (this.hasArrived && this.hasRoad && !this.isOwn(address)) {
      const expression = `location.replace(${JSON.stringify(this.address)})`;
      this.run(expression);
    }
  }

  private get hasRoad(): boolean {
    return this.options.preload !== undefined;
  }

  private isOwn(address: string): boolean {
    return address.startsWith(`${this.surroundings.origin}/`);
  }

  private mayNavigate(address: string): boolean {
    if (withoutHash(address) === withoutHash(this.address)) return true;
    if (this.emitPreventable('will-navigate', address, this.shownOrigin)) return false;
    if (this.isOwn(address) !== this.hasRoad) return false;
    this.address = address;
    return true;
  }

  private take(note: PageNote): void {
    switch (note.kind) {
      case 'send':
        if (typeof note.channel !== 'string' || !Array.isArray(note.args)) return;
        return this.surroundings.message(this, note.channel, note.args);
      case 'files':
        return void this.findFiles();
      case 'window':
        return this.windowChanged(note.event);
      case 'bounds': {
        const { x, y, width, height } = note;
        return this.setBounds({ x, y, width, height });
      }
      case 'close':
        return this.close();
      case 'leave':
        return void this.emitPreventable('will-navigate', String(note.address), String(note.from));
      case 'open':
        return this.openHandler(String(note.address), String(note.frameName));
      case 'context-menu': {
        const { x, y, isEditable, selectionText } = note;
        this.surroundings.contextMenu(this, { x, y, isEditable, selectionText });
        return this.emit('context-menu', { x, y, isEditable, selectionText });
      }
      case 'accelerator':
        return this.pressAccelerator(note.index);
      case 'menu':
        return this.menuChoice(note.choice);
    }
  }

  private async findFiles(): Promise<void> {
    if (!this.page) return;
    for await (const paths of localPaths(this.page.session)) {
      this.run(`__desktop.foundPaths(${JSON.stringify(paths)})`);
    }
    this.run('__desktop.answerPaths()');
  }

  /** The browser would keep the text of any other script, with all that it brings, for the next time. */
  private run(expression: string): void {
    this.page?.session.post('Runtime.evaluate', { expression, replMode: true });
  }

  /** The browser makes a `File` of a path for fields only. */
  lend(path: string): void {
    this.lentFile = path;
    void this.withPage(async ({ session }) => {
      const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
        expression: '__desktop.lentFiles',
      });
      await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
    });
  }

  private windowChanged(event: 'focus' | 'blur' | 'resize'): void {
    if (event === 'resize') return this.place.changedOutside();
    this.focused = event === 'focus';
    this.emit(event);
  }

  private async withPage(use: (page: BrowserPage) => Promise<void>): Promise<void> {
    try {
      if (this.opening) await use(await this.opening);
    } catch {
      // The window has closed meanwhile.
    }
  }
}

/** The browser now and then misses that a window has the keyboard again, once one over it has closed. */
async function claimKeyboard({ session }: BrowserPage): Promise<void> {
  const { result } = await session.send<{ result: { value: boolean } }>('Runtime.evaluate', {
    expression: 'document.hasFocus()',
  });
  if (!result.value) session.post('Page.bringToFront');
}

function withoutHash(address: string): string {
  return address.replace(/#.*/, '');
}
