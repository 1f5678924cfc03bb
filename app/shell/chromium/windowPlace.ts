import type { Rectangle, WindowOptions } from '../api';
import type { NativeWindow } from '../x11/nativeWindow';
import type { Browser } from './browser';

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface BrowserBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: WindowState;
}

/** Where a window stands, how large it is and whether it is seen. */
export class WindowPlace {
  state: WindowState = 'normal';
  isVisible: boolean;
  bounds: Rectangle;
  native?: NativeWindow;
  private windowId?: number;
  private reading?: Promise<void>;
  private isOutdated = false;

  constructor(
    private readonly options: WindowOptions,
    screen: Rectangle,
    private readonly browser: () => Promise<Browser>,
    private readonly changed: (event: 'move' | 'resize') => void,
  ) {
    this.isVisible = options.show !== false && !options.hidden;
    const { width = 800, height = 600 } = options;
    const x = options.x ?? screen.x + Math.max(0, Math.round((screen.width - width) / 2));
    const y = options.y ?? screen.y + Math.max(0, Math.round((screen.height - height) / 2));
    this.bounds = { x, y, width, height };
  }

  show(): void {
    const wasVisible = this.isVisible;
    this.isVisible = true;
    if (this.state === 'minimized') this.setState('normal');
    if (wasVisible) return;
    this.native?.show();
    if (this.state === 'normal') this.applyBounds(this.bounds);
  }

  /** Minimised where the window system can't be asked to take the window away. */
  hide(): void {
    this.isVisible = false;
    if (this.native) this.native.hide();
    else this.setState('minimized');
  }

  setBounds(bounds: Partial<Rectangle>): void {
    const before = this.bounds;
    this.bounds = { ...before, ...bounds };
    const { x, y, width, height } = this.bounds;
    if (this.options.resizable === false) this.native?.setFixedSize({ width, height });
    this.applyBounds(bounds);
    if (before.x !== x || before.y !== y) this.changed('move');
    if (before.width !== width || before.height !== height) this.changed('resize');
  }

  setState(state: WindowState): void {
    const changesDirectly = this.state === 'normal' || state === 'normal' || this.state === state;
    this.state = state;
    if (!changesDirectly) this.change({ windowState: 'normal' });
    this.change({ windowState: state });
  }

  /** The browser has opened the window of this page. */
  async opened(targetId: string): Promise<void> {
    const { session } = await this.browser();
    const { windowId } = await session.send<{ windowId: number }>('Browser.getWindowForTarget', {
      targetId,
    });
    this.windowId = windowId;
    this.applyBounds(this.bounds);
    if (this.state !== 'normal') this.setState(this.state);
    if (!this.isVisible && !this.native) this.hide();
  }

  /** The window system knows the window and is about to show it. */
  openedNatively(window: NativeWindow, parent: NativeWindow | undefined): void {
    const { frame = true, skipTaskbar = false, modal = false, resizable = true } = this.options;
    const { minWidth, minHeight } = this.options;
    const { width, height } = this.bounds;
    const minimum = minWidth && minHeight ? { width: minWidth, height: minHeight } : undefined;
    this.native = window;
    window.onChange = () => this.changedOutside();
    void window.apply({
      ...{ frame, skipTaskbar, modal, parent },
      isFixed: !resizable,
      isShown: this.isVisible,
      minimum: resizable ? minimum : { width, height },
    });
  }

  /** The user or the window manager has changed the window, perhaps many times a second. */
  changedOutside(): void {
    this.isOutdated = true;
    if (this.reading || this.windowId === undefined) return;
    this.reading = this.readChanges()
      .catch(() => {})
      .finally(() => (this.reading = undefined));
  }

  private async readChanges(): Promise<void> {
    while (this.isOutdated) {
      this.isOutdated = false;
      const before = this.bounds;
      await this.read();
      const { x, y, width, height } = this.bounds;
      if (x !== before.x || y !== before.y) this.changed('move');
      if (width !== before.width || height !== before.height) this.changed('resize');
    }
  }

  private async read(): Promise<void> {
    const { session } = await this.browser();
    const { bounds } = await session.send<{ bounds: BrowserBounds }>('Browser.getWindowBounds', {
      windowId: this.windowId,
    });
    this.state = bounds.windowState;
    if (bounds.windowState === 'minimized') return;
    this.bounds = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height };
  }

  private applyBounds({ x, y, width, height }: Partial<Rectangle>): void {
    this.change({ left: x, top: y, width, height });
  }

  private change(bounds: object): void {
    const { windowId } = this;
    if (windowId === undefined) return;
    void this.browser().then(({ session }) =>
      session.post('Browser.setWindowBounds', { windowId, bounds }),
    );
  }
}
