import type { Rectangle } from '../api';
import { BrowserProcess, type BrowserSettings } from './browserProcess';
import type { Session } from './connection';

export interface OpenRequest {
  address: string;
  bounds: Partial<Rectangle>;
  /** A page without a window, for work that nobody sees. */
  hidden: boolean;
  /** Runs while the page is held before its first script. */
  prepare: (page: BrowserPage) => Promise<unknown>;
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

const openingTakesAtMost = 20_000;

/** Opens pages one after another and holds each before its first script. */
export class Browser {
  onPageClosed: (targetId: string) => void = () => {};
  private readonly sessionsOfPages = new Map<string, string>();
  private opening: Promise<unknown> = Promise.resolve();
  private awaited?: { request: OpenRequest; found: (page: BrowserPage) => void };
  private readonly firstWindow: Promise<void>;
  private announceFirstWindow: () => void = () => {};

  private constructor(
    private readonly process: BrowserProcess,
    private readonly settings: BrowserSettings,
  ) {
    this.firstWindow = new Promise((resolve) => (this.announceFirstWindow = resolve));
  }

  static async start(settings: BrowserSettings): Promise<Browser> {
    const browser = new Browser(await BrowserProcess.start(settings), settings);
    await browser.attachToEveryPage();
    return browser;
  }

  get session(): Session {
    return this.process.connection.browser;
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

  closePage(targetId: string): void {
    this.session.post('Target.closeTarget', { targetId });
  }

  close(): Promise<void> {
    return this.process.close();
  }

  private async attachToEveryPage(): Promise<void> {
    const { session } = this;
    session.on<{ sessionId: string; targetInfo: TargetInfo }>(
      'Target.attachedToTarget',
      ({ sessionId, targetInfo }) => this.pageAttached(sessionId, targetInfo),
    );
    session.on<{ sessionId: string; targetId: string }>('Target.detachedFromTarget', (event) =>
      this.pageDetached(event.sessionId),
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
  }

  private openNext(request: OpenRequest): Promise<BrowserPage> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.awaited = undefined;
        reject(new Error('The browser did not open the window'));
      }, openingTakesAtMost);
      const found = (page: BrowserPage): void => {
        clearTimeout(timer);
        if (!request.hidden) this.announceFirstWindow();
        resolve(page);
      };
      this.awaited = { request, found };
      this.createPage(request).catch((error: Error) => {
        clearTimeout(timer);
        this.awaited = undefined;
        reject(error);
      });
    });
  }

  private async createPage({ address, bounds, hidden }: OpenRequest): Promise<void> {
    if (this.opensWithAddress(hidden)) {
      this.process.openApplicationWindow(address);
      return;
    }
    const { width, height } = bounds;
    await this.session.send('Target.createTarget', {
      url: 'about:blank',
      ...(hidden && !this.settings.headless ? { hidden } : { newWindow: true, width, height }),
    });
  }

  private pageAttached(sessionId: string, info: TargetInfo): void {
    const session = this.process.connection.session(sessionId);
    const { awaited } = this;
    if (info.url.startsWith('devtools://')) {
      session.post('Runtime.runIfWaitingForDebugger');
      return;
    }
    if (!awaited || info.openerId) {
      this.closePage(info.targetId);
      return;
    }
    this.awaited = undefined;
    this.sessionsOfPages.set(sessionId, info.targetId);
    const page = { targetId: info.targetId, session };
    const { address, hidden, prepare } = awaited.request;
    prepare(page)
      .catch(() => {})
      .then(() => {
        session.post('Runtime.runIfWaitingForDebugger');
        if (!this.opensWithAddress(hidden)) session.post('Page.navigate', { url: address });
      });
    awaited.found(page);
  }

  /** A page that the protocol creates asks for its address before anyone could answer it. */
  private opensWithAddress(hidden: boolean): boolean {
    return !hidden && !this.settings.headless;
  }

  private pageDetached(sessionId: string): void {
    const targetId = this.sessionsOfPages.get(sessionId);
    this.sessionsOfPages.delete(sessionId);
    this.process.connection.forget(sessionId);
    if (targetId) this.onPageClosed(targetId);
  }
}
