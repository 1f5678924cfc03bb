import type { Display, Rectangle, WindowOptions } from '../api';
import { colorOf } from '../color';
import type { NativeWindow } from '../x11/nativeWindow';
import type { Browser, BrowserPage } from './browser';
import type { Session } from './connection';
import { fitBounds, startBounds } from './startBounds';

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface BrowserBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: WindowState;
}

const CALM_AFTER = 100;

/** Where a window stands, how large it is and whether it is seen. */
export class WindowPlace {
  state: WindowState = 'normal';
  isVisible: boolean;
  native?: NativeWindow;
  /** Nothing until the window is opened, moved or resized. */
  private known?: Rectangle;
  private windowId?: number;
  /** Only without a display: what the browser keeps of the height for itself, and a page that knows. */
  private toolbarHeight = 0;
  private pageBelowToolbar?: Session;
  private placing = Promise.resolve();
  private reading?: Promise<void>;
  private isOutdated = false;
  private lastLook?: NodeJS.Timeout;

  constructor(
    private readonly options: WindowOptions,
    private readonly system: { display: Display },
    private readonly browser: () => Promise<Browser>,
    private readonly changed: (event: 'move' | 'resize') => void,
  ) {
    this.isVisible = options.show !== false && !options.hidden;
  }

  get bounds(): Rectangle {
    return this.known ?? startBounds(this.options, this.system.display.workArea);
  }

  /** The smallest size that the user can give the window, where there is one. */
  get minimum(): { width: number; height: number } | undefined {
    const { minWidth: width, minHeight: height } = this.options;
    return width && height ? this.fit({ width, height }) : undefined;
  }

  show(): void {
    const wasVisible = this.isVisible;
    this.isVisible = true;
    if (this.state === 'minimized') this.setState('normal');
    if (wasVisible) return;
    this.native?.show();
    if (this.state === 'normal') void this.applyBounds(this.bounds);
  }

  /** Minimised where the window system can't be asked to take the window away. */
  hide(): void {
    this.isVisible = false;
    if (this.native) this.native.hide();
    else this.setState('minimized');
  }

  setBounds(bounds: Partial<Rectangle>): void {
    const before = this.bounds;
    const isFixed = this.options.resizable === false;
    const fitting = isFixed ? { ...bounds, ...this.fit({ ...before, ...bounds }) } : bounds;
    this.known = { ...before, ...fitting };
    const { x, y, width, height } = this.known;
    if (isFixed) this.native?.setSmallestSize(this.inPixels(this.known));
    void this.applyBounds(fitting);
    if (before.x !== x || before.y !== y) this.changed('move');
    if (before.width !== width || before.height !== height) this.changed('resize');
  }

  setState(state: WindowState): void {
    // A maximised window that is minimised comes back maximised.
    const changesDirectly =
      [state, this.state].includes('normal') ||
      this.state === state ||
      (this.state === 'maximized' && state === 'minimized');
    const isNew = state !== this.state;
    this.state = state;
    if (!changesDirectly) void this.change({ windowState: 'normal' });
    void this.change({ windowState: state });
    if (isNew) this.changed('resize');
  }

  /** The browser has opened the window of this page. */
  opened(page: BrowserPage): void {
    this.placing = this.putInPlace(page).catch(() => {});
  }

  /** The window system knows the window. Resolves when it can be shown. */
  async openedNatively(window: NativeWindow, parent: NativeWindow | undefined): Promise<void> {
    const { frame = true, skipTaskbar = false, modal = false, resizable = true } = this.options;
    const { takesFocus = true, backgroundColor = '' } = this.options;
    const minimum = resizable ? this.minimum : this.bounds;
    this.native = window;
    window.onChange = () => this.changedOutside();
    const look = {
      ...{ frame, skipTaskbar, takesFocus, modal, parent },
      isFixed: !resizable,
      isShown: this.isVisible,
      minimum: minimum && this.inPixels(minimum),
      background: colorOf(backgroundColor),
    };
    await Promise.all([window.apply(look), this.placing]);
  }

  /** Panels and monitors come and go: what fitted the screen may reach beyond it now. */
  displayChanged(): void {
    const { bounds, minimum, native } = this;
    const { workArea, bounds: screen } = this.system.display;
    const fitting = fitBounds(bounds, this.hasFrame, workArea);
    if (minimum && this.options.resizable !== false) {
      // The window manager would enlarge a window that is smaller.
      const width = Math.min(minimum.width, fitting.width);
      const height = Math.min(minimum.height, fitting.height);
      native?.setSmallestSize(this.inPixels({ width, height }));
    }
    const isBetween = (place: number, start: number, size: number): boolean =>
      place >= start && place < start + size;
    const isHere =
      isBetween(bounds.x, screen.x, screen.width) && isBetween(bounds.y, screen.y, screen.height);
    const isTooLarge = fitting.width < bounds.width || fitting.height < bounds.height;
    if (this.state === 'normal' && isHere && isTooLarge) this.setBounds(fitting);
  }

  /**
   * The user or the window manager has changed the window, perhaps many times a second. The browser
   * may hear of it after us, so it is asked again when all is calm.
   */
  changedOutside(): void {
    clearTimeout(this.lastLook);
    this.lastLook = setTimeout(() => this.look(), CALM_AFTER).unref();
    this.look();
  }

  private look(): void {
    this.isOutdated = true;
    if (this.reading || this.windowId === undefined) return;
    this.reading = this.readChanges()
      .catch(() => {})
      .finally(() => (this.reading = undefined));
  }

  private async putInPlace({ targetId, session: page }: BrowserPage): Promise<void> {
    const { session, native, headless } = await this.browser();
    // Before the page goes elsewhere, which would leave the question without an answer.
    if (!native && !headless) this.system.display = await displayOf(page);
    const { windowId } = await session.send<{ windowId: number }>('Browser.getWindowForTarget', {
      targetId,
    });
    this.windowId = windowId;
    if (headless) {
      this.pageBelowToolbar = page;
      page.on('Page.domContentEventFired', () => this.changedOutside());
      await this.measureToolbar();
    }
    this.known = this.bounds;
    await this.applyBounds(this.known);
    if (this.state !== 'normal') this.setState(this.state);
    if (!this.isVisible && !native) this.hide();
  }

  private async readChanges(): Promise<void> {
    while (this.isOutdated) {
      this.isOutdated = false;
      const { bounds: before, state: stateBefore } = this;
      await this.read();
      const { x, y, width, height } = this.bounds;
      if (x !== before.x || y !== before.y) this.changed('move');
      // A window may be as large as the screen before it is maximised.
      const hasOtherSize = width !== before.width || height !== before.height;
      if (hasOtherSize || this.state !== stateBefore) this.changed('resize');
    }
  }

  private async read(): Promise<void> {
    const { session } = await this.browser();
    const { bounds } = await session.send<{ bounds: BrowserBounds }>('Browser.getWindowBounds', {
      windowId: this.windowId,
    });
    this.state = bounds.windowState;
    if (bounds.windowState === 'minimized') return;
    if (bounds.windowState === 'normal' && (await this.measureToolbar())) {
      return this.applyBounds(this.bounds);
    }
    const { left: x, top: y, width, height } = bounds;
    this.known = { x, y, width, height: height - this.toolbarHeight };
  }

  /** A new page may not know its size yet. Answers whether the toolbar's height was another one before. */
  private async measureToolbar(): Promise<boolean> {
    if (!this.pageBelowToolbar) return false;
    const before = this.toolbarHeight;
    const { result } = await this.pageBelowToolbar.send<{ result: { value: number } }>(
      'Runtime.evaluate',
      { expression: 'outerHeight - innerHeight' },
    );
    this.toolbarHeight = result.value;
    return this.toolbarHeight !== before;
  }

  private applyBounds({ x, y, width, height }: Partial<Rectangle>): Promise<void> {
    return this.change({ left: x, top: y, width, height: height && height + this.toolbarHeight });
  }

  /** Resolves when the browser has followed, or when the window is gone. */
  private async change(bounds: Partial<BrowserBounds>): Promise<void> {
    const { windowId } = this;
    if (windowId === undefined) return;
    const { session } = await this.browser();
    await session.send('Browser.setWindowBounds', { windowId, bounds }).catch(() => {});
  }

  private get hasFrame(): boolean {
    return this.options.frame !== false;
  }

  private fit(size: { width: number; height: number }): { width: number; height: number } {
    const { workArea } = this.system.display;
    const { width, height } = fitBounds({ x: 0, y: 0, ...size }, this.hasFrame, workArea);
    return { width, height };
  }

  private inPixels({ width, height }: { width: number; height: number }): {
    width: number;
    height: number;
  } {
    const { scaleFactor } = this.system.display;
    return { width: Math.round(width * scaleFactor), height: Math.round(height * scaleFactor) };
  }
}

/** What the browser knows of the display, where the window system can't be asked. */
async function displayOf(page: Session): Promise<Display> {
  const { result } = await page.send<{ result: { value: Display } }>('Runtime.evaluate', {
    expression: `({
      bounds: { x: 0, y: 0, width: screen.width, height: screen.height },
      workArea: {
        x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight,
      },
      scaleFactor: devicePixelRatio,
    })`,
    returnByValue: true,
  });
  return result.value;
}
