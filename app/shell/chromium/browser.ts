import { setTimeout as delay } from 'node:timers/promises';
import type { Rectangle } from '../api';
import type { NativeWindow } from '../x11/nativeWindow';
import type { NativeWindows } from '../x11/nativeWindows';
import { BrowserProcess, type BrowserSettings } from './browserProcess';
import type { Session } from './connection';
import { mendDocuments } from './pageRequests';
import { BLANK_ADDRESS } from './startPage';

export interface OpenRequest {
  address: string;
  bounds: Partial<Rectangle>;
  /** A page without a window, for work that nobody sees. */
  hidden: boolean;
  /** Runs while the page is held before its first script. */
  prepare: (page: BrowserPage) => Promise<unknown>;
  /** Runs when the window system knows the window, before anybody sees it. */
  prepareNative: (window: NativeWindow) => Promise<void>;
}

export interface BrowserPage {
  targetId: string;
  session: Session;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

/** A window that is kept out of sight: the first to be asked for becomes visible. */
interface BlankWindow {
  page: Promise<BrowserPage>;
  native?: Promise<NativeWindow | undefined>;
}

interface Awaited {
  request: OpenRequest;
  /** Kept out of sight until the page is prepared. */
  native?: Promise<NativeWindow | undefined>;
  found: (page: BrowserPage) => void;
}

const OPENING_TAKES_AT_MOST = 60_000;
const ANCHOR_COMES_AFTER = 3000;

/**
 * Opens pages one after another and prepares each before its first script.
 *
 * The browser comes up with a blank window, which the first request takes over. Where the window
 * system lets us hide it, a second blank one, the anchor, opens all others: that is far quicker than
 * another start of the browser's program.
 */
export class Browser {
  onPageClosed: (targetId: string) => void = () => {};
  private readonly sessionsOfPages = new Map<string, string>();
  private readonly devTools = new Set<string>();
  private opening: Promise<unknown> = Promise.resolve();
  private awaited?: Awaited;
  private startWindow?: BlankWindow;
  private lastNative?: Promise<unknown>;
  private anchor?: Promise<BrowserPage>;
  private anchorId?: string;
  private anchorSession?: string;
  private anchored: Promise<unknown> = Promise.resolve();
  private blankPageAttached?: (page: BrowserPage) => void;
  /** What nobody sees waits until the first page that somebody waits for is there. */
  private firstPage: Promise<unknown> = Promise.resolve();
  private readonly firstWindow: Promise<void>;
  private announceFirstWindow: () => void = () => {};

  private constructor(
    private readonly process: BrowserProcess,
    private readonly settings: BrowserSettings,
    readonly native: NativeWindows | undefined,
  ) {
    this.firstWindow = new Promise((resolve) => (this.announceFirstWindow = resolve));
  }

  static async start(
    settings: BrowserSettings,
    native: NativeWindows | undefined,
  ): Promise<Browser> {
    const process = await BrowserProcess.start(settings);
    if (native) native.browserProcess = process.id ?? 0;
    const browser = new Browser(process, settings, native);
    if (settings.startPage) browser.startWindow = browser.nextBlankWindow();
    await browser.attachToEveryPage().catch(async (error: Error) => {
      const reason = await process.reasonOfEnd();
      throw new Error(`The browser can't be used: ${reason || error.message}`);
    });
    if (browser.startWindow) await soon(browser.startWindow.page);
    return browser;
  }

  get session(): Session {
    return this.process.connection.browser;
  }

  get headless(): boolean {
    return this.settings.headless;
  }

  /** Resolves when its process has ended: whether it died. */
  get hasFailed(): Promise<boolean> {
    return this.process.hasFailed;
  }

  get closed(): Promise<void> {
    return this.process.connection.closed;
  }

  async open(request: OpenRequest): Promise<BrowserPage> {
    if (request.hidden && !this.settings.headless) await this.firstWindow;
    const page = this.opening.then(() => this.openNext(request));
    this.opening = page.catch(() => {});
    return page;
  }

  /**
   * Before the anchor is there, the page may be the last one, and the browser would end with it. And who
   * waits for the page's window would wait in vain.
   */
  async closePage(targetId: string): Promise<void> {
    await (this.anchor ?? this.anchored).catch(() => {});
    await this.lastNative;
    this.closeAtOnce(targetId);
  }

  closeDevTools(): void {
    this.devTools.forEach((targetId) => this.closeAtOnce(targetId));
    this.devTools.clear();
  }

  close(): Promise<void> {
    this.native?.close();
    return this.process.close();
  }

  private closeAtOnce(targetId: string): void {
    this.session.post('Target.closeTarget', { targetId });
  }

  private async attachToEveryPage(): Promise<void> {
    const { session } = this;
    session.on<{ sessionId: string; targetInfo: TargetInfo }>(
      'Target.attachedToTarget',
      ({ sessionId, targetInfo }) => this.pageAttached(sessionId, targetInfo),
    );
    session.on<{ sessionId: string }>('Target.detachedFromTarget', ({ sessionId }) =>
      this.pageDetached(sessionId),
    );
    mendDocuments(session, (frameId) => [...this.sessionsOfPages.values()].includes(frameId));
    await Promise.all([
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }, { type: 'other' }, { exclude: true }],
      }),
      session.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    ]);
    const { servedOrigin: origin, localServices } = this.settings;
    if (localServices.length === 0) return;
    for (const name of ['local-network-access', 'loopback-network', 'local-network']) {
      session.post('Browser.setPermission', { permission: { name }, setting: 'granted', origin });
    }
  }

  private async openNext(request: OpenRequest): Promise<BrowserPage> {
    if (request.hidden) await this.firstPage;
    if (this.startWindow && !request.hidden) return this.showStartWindow(request, this.startWindow);
    const anchor = this.native && !request.hidden ? await this.findAnchor() : undefined;
    if (anchor) await this.lastNative;
    const native = anchor && this.nextNativeWindow();
    const page = new Promise<BrowserPage>((found, fail) => {
      this.awaited = { request, native, found };
      this.createPage(request, anchor?.session).catch((error: unknown) => {
        // No window comes that the next one would have to wait for.
        this.lastNative = undefined;
        fail(error);
      });
    });
    try {
      return await soon(page);
    } finally {
      this.awaited = undefined;
      this.announceFirstWindow();
    }
  }

  private async showStartWindow(request: OpenRequest, start: BlankWindow): Promise<BrowserPage> {
    this.startWindow = undefined;
    const page = await soon(start.page);
    this.sessionsOfPages.set(page.session.id, page.targetId);
    // The page's own request waits until the page is prepared.
    request.prepare(page).catch(() => {});
    this.firstPage = showPage(page, request, start.native);
    if (this.native) this.anchored = this.openAnchorBeforehand();
    return page;
  }

  private async openAnchorBeforehand(): Promise<void> {
    await delay(ANCHOR_COMES_AFTER, undefined, { ref: false });
    this.opening = this.opening.then(() => this.findAnchor()).catch(() => {});
    await this.opening;
  }

  private findAnchor(): Promise<BrowserPage> {
    if (this.anchor) return this.anchor;
    this.anchor = this.openAnchor();
    this.anchor.catch(() => {
      this.anchor = undefined;
      this.blankPageAttached = undefined;
    });
    return this.anchor;
  }

  private async openAnchor(): Promise<BrowserPage> {
    await this.lastNative;
    const { page, native } = this.nextBlankWindow();
    this.process.openApplicationWindow(BLANK_ADDRESS);
    const anchor = await soon(page);
    this.anchorId = anchor.targetId;
    this.anchorSession = anchor.session.id;
    await native;
    return anchor;
  }

  private nextBlankWindow(): BlankWindow {
    const page = new Promise<BrowserPage>((resolve) => (this.blankPageAttached = resolve));
    return { page, native: this.nextNativeWindow() };
  }

  /**
   * The window system tells of a window later than the browser, and each goes to whoever asked last. So
   * nobody asks before the last one is known. Names don't tell them apart: until it has been shown, a window
   * bears the address of the page that opened it.
   */
  private nextNativeWindow(): Promise<NativeWindow | undefined> | undefined {
    const native = this.native?.next().then((window) => {
      window?.keepAway();
      return window;
    });
    this.lastNative = native;
    return native;
  }

  private async createPage(request: OpenRequest, anchor: Session | undefined): Promise<void> {
    const { bounds, hidden } = request;
    if (anchor) return openFrom(anchor, bounds);
    if (!hidden && !this.settings.headless) {
      return this.process.openApplicationWindow(BLANK_ADDRESS);
    }
    const { width, height } = bounds;
    await this.session.send('Target.createTarget', {
      url: 'about:blank',
      ...(hidden ? { hidden } : { newWindow: true, width, height }),
    });
  }

  private pageAttached(sessionId: string, info: TargetInfo): void {
    const session = this.process.connection.session(sessionId);
    const page = { targetId: info.targetId, session };
    const { awaited } = this;
    const isDevTools = info.url.startsWith('devtools://');
    const isBlank = this.blankPageAttached !== undefined && !isDevTools;
    if (isBlank) {
      this.blankPageAttached?.(page);
      this.blankPageAttached = undefined;
      session.on('Inspector.targetCrashed', () => this.blankPageCrashed(session));
      this.announceFirstWindow();
    }
    if (isDevTools) void this.placeDevTools(info.targetId).catch(() => {});
    if (isBlank || isDevTools) return session.post('Runtime.runIfWaitingForDebugger');
    const isOurs = info.openerId === undefined || info.openerId === this.anchorId;
    if (!awaited || !isOurs) {
      this.closeAtOnce(info.targetId);
      // As long as it waits, the page that has opened it stands still.
      return session.post('Runtime.runIfWaitingForDebugger');
    }
    this.awaited = undefined;
    this.sessionsOfPages.set(sessionId, info.targetId);
    const { request, native, found } = awaited;
    void request
      .prepare(page)
      .catch(() => {})
      .then(() => {
        session.post('Runtime.runIfWaitingForDebugger');
        void showPage(page, request, native);
      });
    found(page);
  }

  /** It doesn't answer until it is loaded anew; closing it could end the browser. A window sees to its own. */
  private blankPageCrashed(session: Session): void {
    if (this.sessionsOfPages.has(session.id)) return;
    session.post('Page.navigate', { url: BLANK_ADDRESS });
  }

  private async placeDevTools(targetId: string): Promise<void> {
    this.devTools.add(targetId);
    const { windowId } = await this.session.send<{ windowId: number }>(
      'Browser.getWindowForTarget',
      { targetId },
    );
    const bounds = { left: 80, top: 80, width: 1000, height: 700 };
    this.session.post('Browser.setWindowBounds', { windowId, bounds });
  }

  private pageDetached(sessionId: string): void {
    const targetId = this.sessionsOfPages.get(sessionId);
    this.sessionsOfPages.delete(sessionId);
    this.process.connection.forget(sessionId);
    if (targetId) this.onPageClosed(targetId);
    else if (sessionId === this.anchorSession) this.anchor = undefined;
  }
}

/** Resolves when the page is there. Its window follows, so that nobody sees it empty. */
async function showPage(
  { session }: BrowserPage,
  request: OpenRequest,
  native: Promise<NativeWindow | undefined> | undefined,
): Promise<void> {
  await soon(session.send('Page.navigate', { url: request.address })).catch(() => {});
  void native?.then(async (window) => {
    if (!window) return;
    await request.prepareNative(window);
    window.bringBack();
  });
}

/** A window opened by a page has neither tabs nor an address bar, like the page's own window. */
async function openFrom(anchor: Session, bounds: Partial<Rectangle>): Promise<void> {
  const { x = 0, y = 0, width, height } = bounds;
  const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`;
  await anchor.send('Runtime.evaluate', {
    expression: `void open('about:blank', '', '${features}')`,
    userGesture: true,
  });
}

/** Every wait for the browser has an end. */
function soon<Value>(awaited: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const late = (): void => reject(new Error('The browser did not open the window'));
    const timer = setTimeout(late, OPENING_TAKES_AT_MOST);
    awaited.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
