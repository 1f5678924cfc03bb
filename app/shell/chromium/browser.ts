import type { Display, Rectangle } from '../api';
import type { NativeWindow } from '../x11/nativeWindow';
import { NativeWindows } from '../x11/nativeWindows';
import { anchorAddress, BrowserProcess, type BrowserSettings } from './browserProcess';
import type { Session } from './connection';

export interface OpenRequest {
  address: string;
  bounds: Partial<Rectangle>;
  /** A page without a window, for work that nobody sees. */
  hidden: boolean;
  /** Runs while the page is held before its first script. */
  prepare: (page: BrowserPage) => Promise<unknown>;
  /** Runs as soon as the window system knows the window, before it is shown. */
  prepareNative: (window: NativeWindow) => void;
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

interface Awaited {
  request: OpenRequest;
  /** The page was created empty, because nobody could have answered its first request. */
  isEmpty: boolean;
  found: (page: BrowserPage) => void;
}

const openingTakesAtMost = 20_000;

/** Opens pages one after another and holds each before its first script. */
export class Browser {
  onPageClosed: (targetId: string) => void = () => {};
  private readonly sessionsOfPages = new Map<string, string>();
  private readonly devTools = new Set<string>();
  private opening: Promise<unknown> = Promise.resolve();
  private awaited?: Awaited;
  private readonly anchor: Promise<Session | undefined>;
  private anchorId?: string;
  private foundAnchor: (session: Session) => void = () => {};
  private readonly firstWindow: Promise<void>;
  private announceFirstWindow: () => void = () => {};

  private constructor(
    private readonly process: BrowserProcess,
    private readonly settings: Omit<BrowserSettings, 'withAnchor'>,
    readonly native: NativeWindows | undefined,
  ) {
    this.firstWindow = new Promise((resolve) => (this.announceFirstWindow = resolve));
    this.anchor = native
      ? new Promise((resolve) => (this.foundAnchor = resolve))
      : Promise.resolve(undefined);
  }

  static async start(settings: Omit<BrowserSettings, 'withAnchor'>): Promise<Browser> {
    const { headless, environment } = settings;
    const native = headless ? undefined : await NativeWindows.open(environment.DISPLAY);
    const withAnchor = native !== undefined;
    const process = await BrowserProcess.start({ ...settings, withAnchor });
    if (native) {
      native.browserProcess = process.id ?? 0;
      void native.next().then((window) => window?.keepAway());
    }
    const browser = new Browser(process, settings, native);
    await browser.attachToEveryPage();
    return browser;
  }

  get session(): Session {
    return this.process.connection.browser;
  }

  get closed(): Promise<void> {
    return this.process.connection.closed;
  }

  async display(): Promise<Display | undefined> {
    return this.native?.display();
  }

  async open(request: OpenRequest): Promise<BrowserPage> {
    if (request.hidden && !this.settings.headless) await this.firstWindow;
    const page = this.opening.then(() => this.openNext(request));
    this.opening = page.catch(() => {});
    return page;
  }

  closePage(targetId: string): void {
    this.session.post('Target.closeTarget', { targetId });
  }

  closeDevTools(): void {
    this.devTools.forEach((targetId) => this.closePage(targetId));
    this.devTools.clear();
  }

  close(): Promise<void> {
    this.native?.close();
    return this.process.close();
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
    const anchor = request.hidden ? undefined : await this.anchor;
    const isEmpty = request.hidden || this.settings.headless || anchor !== undefined;
    if (!request.hidden)
      void this.native?.next().then((window) => window && request.prepareNative(window));
    return new Promise((resolve, reject) => {
      const fail = (error: Error): void => {
        clearTimeout(timer);
        this.awaited = undefined;
        reject(error);
      };
      const timer = setTimeout(
        () => fail(new Error('The browser did not open the window')),
        openingTakesAtMost,
      );
      const found = (page: BrowserPage): void => {
        clearTimeout(timer);
        if (!request.hidden) this.announceFirstWindow();
        resolve(page);
      };
      this.awaited = { request, isEmpty, found };
      this.createPage(request, anchor).catch(fail);
    });
  }

  private async createPage(request: OpenRequest, anchor: Session | undefined): Promise<void> {
    const { address, bounds, hidden } = request;
    if (anchor) return openFrom(anchor, bounds);
    if (!hidden && !this.settings.headless) return this.process.openApplicationWindow(address);
    const { width, height } = bounds;
    await this.session.send('Target.createTarget', {
      url: 'about:blank',
      ...(hidden && !this.settings.headless ? { hidden } : { newWindow: true, width, height }),
    });
  }

  private pageAttached(sessionId: string, info: TargetInfo): void {
    const session = this.process.connection.session(sessionId);
    const { awaited } = this;
    if (info.url === anchorAddress) {
      this.anchorId = info.targetId;
      this.foundAnchor(session);
      this.announceFirstWindow();
    }
    if (info.url.startsWith('devtools://')) void this.placeDevTools(info.targetId).catch(() => {});
    if (info.url === anchorAddress || info.url.startsWith('devtools://')) {
      return session.post('Runtime.runIfWaitingForDebugger');
    }
    const isOurs = info.openerId === undefined || info.openerId === this.anchorId;
    if (!awaited || !isOurs) return this.closePage(info.targetId);
    this.awaited = undefined;
    this.sessionsOfPages.set(sessionId, info.targetId);
    const page = { targetId: info.targetId, session };
    const { request, isEmpty, found } = awaited;
    request
      .prepare(page)
      .catch(() => {})
      .then(() => {
        session.post('Runtime.runIfWaitingForDebugger');
        if (isEmpty) session.post('Page.navigate', { url: request.address });
      });
    found(page);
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
  }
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
