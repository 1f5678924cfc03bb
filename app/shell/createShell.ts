import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Proxy } from '@base/http';
import type {
  Disposer,
  Menu,
  MenuItem,
  Shell,
  ShellOptions,
  ShellWindow,
  Tray,
  WindowOptions,
} from './api';
import { DesktopApplication } from './application/application';
import { Browser } from './chromium/browser';
import { PageFiles, type PageFile } from './chromium/pageFiles';
import { ProxyRelay } from './chromium/proxyRelay';
import { serveStartPage } from './chromium/startPage';
import { ChromiumWindow } from './chromium/window';
import type { WindowSurroundings } from './chromium/windowPage';
import { BrowserCookies } from './cookies';
import { PageDialogs } from './dialogs/dialogs';
import { flatten, LiveMenu, pressedKeys } from './menus';
import { MessageChannels } from './messages';
import { popupMenu } from './popupMenu';
import { DesktopSystem } from './system';
import { textFieldMenu } from './textFieldMenu';
import { openTray } from './tray/tray';
import { useUtf8 } from './useUtf8';
import { isDisplayThere } from '@base/x11/connection';
import { NativeWindows } from './x11/nativeWindows';
import { OddFiles } from './x11/oddFiles';

/** The browser starts with the first call of `whenReady`, or when something first needs it. */
export function createShell(options: ShellOptions): Shell {
  return new ChromiumShell(options);
}

type DialogListener = (channel: string, argument: unknown) => void;

class ChromiumShell implements Shell {
  /** Other systems name no display. */
  readonly headless =
    process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
  readonly application: DesktopApplication;
  readonly messages = new MessageChannels();
  readonly remote = { publish: (name: string, read: () => unknown) => this.publish(name, read) };
  readonly menus = {
    setApplicationMenu: (items: MenuItem[]) => this.setApplicationMenu(items),
    popup: (items: MenuItem[], window: ShellWindow, position = this.lastContextMenu) =>
      popupMenu(items, window as ChromiumWindow, position),
  };
  readonly cookies: BrowserCookies;
  readonly system = new DesktopSystem();
  readonly dialogs: PageDialogs;
  private readonly title: string;
  private readonly roots = new Map<string, () => unknown>();
  private readonly clientWindows = new Set<ChromiumWindow>();
  private readonly dialogWindows = new Map<ShellWindow, DialogListener>();
  private readonly dialogPages = new Map<string, string>();
  private readonly surroundings: WindowSurroundings;
  private readonly relay: ProxyRelay;
  private pictureRequest: WindowSurroundings['pictureRequest'] = () => undefined;
  private starting?: Promise<Browser>;
  private browser?: Browser;
  private applicationMenu: MenuItem[] = [];
  private lastContextMenu = { x: 0, y: 0 };
  private isPasteHeld = false;

  constructor(private readonly options: ShellOptions) {
    this.title = options.title ?? options.name;
    const { origin: servedOrigin, localServices = [] } = options;
    this.relay = new ProxyRelay({ servedOrigin, localServices });
    const browser = (): Promise<Browser> => {
      this.starting ??= this.startBrowser().catch((error: Error) => this.sayWithoutWindow(error));
      return this.starting;
    };
    const files = new PageFiles(options.pagesFolder);
    this.application = new DesktopApplication(options, {
      ready: () => browser().then(() => {}),
      closeWindows: () => this.windows().forEach((window) => window.close()),
      hasWindows: () => this.windows().length > 0,
      closeBrowser: async () => {
        this.relay.close();
        await this.browser?.close();
      },
      focus: () =>
        this.windows()
          .find((window) => window.isVisible())
          ?.focus(),
    });
    this.surroundings = {
      browser,
      origin: options.origin,
      roots: this.roots,
      pictureRequest: (address) => this.pictureRequest(address),
      readFile: async (address) => this.dialogPage(address) ?? files.read(address),
      message: (window, channel, args) => this.receive(window, channel, args),
      ask: (window, channel, args) => this.messages.ask(window, channel, args),
      accelerators: () => this.itemsWithKeys().map((item) => pressedKeys(item.accelerator!)),
      pressAccelerator: (index) => {
        const item = this.itemsWithKeys()[index];
        if (item?.enabled !== false) item?.click?.();
      },
      contextMenu: (window, params) => {
        this.lastContextMenu = { x: params.x, y: params.y };
        if (params.isEditable) popupMenu(textFieldMenu, window, this.lastContextMenu);
      },
      isPasteHeld: () => this.isPasteHeld,
      chooseFiles: async (parent, multiple) =>
        (await this.dialogs.showOpenDialog({ kind: 'file', multiple }, parent)).filePaths,
      system: this.system,
      crashed: () => this.application.pageCrashed(),
      closed: (window) => this.windowClosed(window),
      log: (line) => options.log?.(line),
    };
    this.cookies = new BrowserCookies(browser);
    this.dialogs = new PageDialogs({
      name: this.title,
      openWindow: (settings) => new ChromiumWindow(settings, this.surroundings),
      servePage: (markup) => this.serveDialogPage(markup),
      listen: (window, listener) => {
        this.dialogWindows.set(window, listener);
        return () => this.dialogWindows.delete(window);
      },
      getPath: (name) => this.application.getPath(name),
      canBeAnswered: !this.headless || options.debugPort !== undefined,
      log: (line) => options.log?.(line),
    });
  }

  createWindow(options: WindowOptions): ShellWindow {
    const window = new ChromiumWindow(options, this.surroundings);
    this.clientWindows.add(window);
    return window;
  }

  windows(): ShellWindow[] {
    return [...this.clientWindows].filter((window) => !window.isHiddenPage);
  }

  setProxy(proxy: Proxy | undefined): void {
    this.relay.setProxy(proxy);
  }

  leadPictures(find: WindowSurroundings['pictureRequest']): void {
    this.pictureRequest = find;
  }

  createTray(icon: string, tooltip: string, items: MenuItem[]): Tray {
    return openTray(this.options.name, icon, tooltip, items);
  }

  /** The browser's profile belongs to one process, so a second start never gets one. */
  private async startBrowser(): Promise<Browser> {
    const startPage = serveStartPage(this.options.origin);
    if (!(await this.application.requestSingleInstanceLock())) return new Promise(() => {});
    const started = performance.now();
    if (this.headless) this.options.log?.('no display: the windows can only be seen by a debugger');
    const icon = join(this.options.pagesFolder, '..', 'static', 'icons', 'zyvo_logo.ico');
    const [native, proxyAddress] = await Promise.all([
      NativeWindows.open(process.env.DISPLAY, { name: this.title, icon }),
      this.relay.open(),
      useUtf8(),
    ]);
    const following = native?.followDisplay((display) => {
      this.system.display = display;
      for (const window of this.clientWindows) window.displayChanged();
    });
    if (native) void this.followOddFiles(native);
    const settings = {
      name: this.options.name,
      profileFolder: join(this.options.dataFolder, 'browser'),
      headless: this.headless,
      scaleFactor: native?.scaleFactor,
      executable: this.options.browser,
      debugPort: this.options.debugPort,
      environment: process.env,
      ...this.relay.reach,
      cookiesOf: this.options.cookiesOf ?? '',
      proxyAddress,
      // Only where nobody sees its window before it is wanted.
      startPage: this.headless || native ? await startPage : undefined,
    };
    const [browser] = await Promise.all([Browser.start(settings, native), following]);
    this.browser = browser;
    this.options.log?.(`the browser is ready after ${Math.round(performance.now() - started)} ms`);
    browser.onPageClosed = (targetId) => {
      this.allWindows.find((window) => window.hasPage(targetId))?.pageClosed();
    };
    void browser.closed.then(() => {
      this.application.browserEnded(this.hasCrashed(browser));
      // Whoever waits for an answer gets that of a closed dialog.
      for (const window of [...this.dialogWindows.keys()]) (window as ChromiumWindow).pageClosed();
    });
    return browser;
  }

  private async followOddFiles(native: NativeWindows): Promise<void> {
    const { scaleFactor } = native;
    const odd = await OddFiles.follow(process.env.DISPLAY!, {
      windows: () => native.ids,
      copied: (areOdd) => {
        this.isPasteHeld = areOdd;
        for (const window of this.allWindows) window.holdPaste(areOdd);
      },
      dragged: async (id, step, x, y) => {
        const window = this.allWindows.find((each) => each.getNativeHandle() === String(id));
        await window?.passDrag(step, x / scaleFactor, y / scaleFactor).catch(() => {});
      },
    });
    this.application.once('will-quit', () => odd?.close());
  }

  private get allWindows(): ChromiumWindow[] {
    return [...this.clientWindows, ...(this.dialogWindows.keys() as Iterable<ChromiumWindow>)];
  }

  private async sayWithoutWindow(error: Error): Promise<never> {
    const { title, headless } = this;
    if (!headless) await this.system.notify(title, `${title} 无法启动`, error.message);
    throw error;
  }

  /** With the end of a session the browser goes, too, but then there is no display any more. */
  private async hasCrashed(browser: Browser): Promise<boolean> {
    const { DISPLAY } = process.env;
    return (await browser.hasFailed) && (!DISPLAY || (await isDisplayThere(DISPLAY)));
  }

  private publish(name: string, read: () => unknown): Disposer {
    this.roots.set(name, read);
    return () => this.roots.delete(name);
  }

  private setApplicationMenu(items: MenuItem[]): Menu {
    this.applicationMenu = items;
    for (const window of this.clientWindows) window.acceleratorsChanged();
    return new LiveMenu(items);
  }

  private itemsWithKeys(): MenuItem[] {
    return flatten(this.applicationMenu).filter((item) => item.accelerator && item.click);
  }

  private receive(window: ShellWindow, channel: string, args: unknown[]): void {
    const dialog = this.dialogWindows.get(window);
    if (dialog) dialog(channel, args[0]);
    else this.messages.receive(window, channel, args);
  }

  private windowClosed(window: ChromiumWindow): void {
    if (!this.clientWindows.delete(window) || window.isHiddenPage) return;
    if (this.windows().length === 0) queueMicrotask(() => this.application.allWindowsClosed());
  }

  private serveDialogPage(markup: string): { path: string; remove: Disposer } {
    const path = `.shell/${randomBytes(8).toString('hex')}.html`;
    this.dialogPages.set(`${this.options.origin}/${path}`, markup);
    return { path, remove: () => this.dialogPages.delete(`${this.options.origin}/${path}`) };
  }

  private dialogPage(address: string): PageFile | undefined {
    const markup = this.dialogPages.get(address);
    if (markup === undefined) return undefined;
    const headers = { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' };
    return { status: 200, headers, body: Buffer.from(markup) };
  }
}
