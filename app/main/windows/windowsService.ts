import type { Shell, ShellWindow, WindowOptions } from '@shell/api';
import { enviroment, logger } from '../common';

export interface PageOptions extends Omit<WindowOptions, 'preload' | 'remote' | 'hidden'> {
  /** Page file when it is not named after the window. */
  page?: string;
  /** Opens the developer tools. */
  debug?: boolean;
}

/**
 * One window a page name. All of them reach the main process through the bridge, so none of them
 * ever leaves its page.
 */
export class WindowsService {
  private readonly windows_ = new Map<string, ManagedWindow>();

  constructor(
    private readonly shell_: Shell,
    private readonly bridgeScript_: () => string,
  ) {}

  /** The window of that name as it is, or a new one that shows the page. */
  open(name: string, options: PageOptions = {}): ManagedWindow {
    const registered = this.windows_.get(name);
    if (registered) return registered;
    const started = performance.now();
    const { page = name, debug, ...windowOptions } = options;
    const window = this.shell_.createWindow({
      name,
      ...windowOptions,
      preload: this.bridgeScript_(),
      remote: true,
    });
    logger.info(`get preCreate time ${Math.round(performance.now() - started)}`);
    const managed = new ManagedWindow(window, `${page}/index.html`);
    this.windows_.set(name, managed);
    window.on('closed', () => this.windows_.delete(name));
    window.on('will-navigate', (event) => event.preventDefault());
    window.on('devtools-opened', () => {
      if (!enviroment.devMode) window.closeDevTools();
    });
    managed.show(true);
    if (debug) window.openDevTools();
    logger.info(`create window cost ${Math.round(performance.now() - started)}`);
    return managed;
  }

  exists(name: string): boolean {
    return this.windows_.has(name);
  }

  get(name: string): ManagedWindow | undefined {
    return this.windows_.get(name);
  }

  /** The window while the user sees it. A question that isn't asked over it could get behind it. */
  inSight(name: string): ShellWindow | undefined {
    const window = this.windows_.get(name)?.window;
    return window?.isVisible() && !window.isMinimized() ? window : undefined;
  }

  show(name: string, reload = false): void {
    this.windows_.get(name)?.show(reload);
  }

  hide(name: string): void {
    this.windows_.get(name)?.hide();
  }

  focus(name: string): void {
    const window = this.windows_.get(name);
    if (!window?.active) return;
    if (window.isMinimized()) window.restore();
    window.focus();
  }

  showAndFocus(name: string): void {
    this.show(name);
    this.focus(name);
  }

  minimize(name: string): void {
    this.windows_.get(name)?.minimize();
  }

  close(name: string): void {
    this.windows_.get(name)?.close();
  }

  maximize(name: string): void {
    this.windows_.get(name)?.maximize();
  }

  fullscreen(name: string): void {
    this.windows_.get(name)?.fullscreen();
  }
}

/** A registered window. */
export class ManagedWindow {
  private active_ = false;
  private hasPage_ = false;

  constructor(
    private readonly window_: ShellWindow,
    private readonly pathname_: string,
  ) {
    window_.on('dom-ready', () => (this.hasPage_ = true));
  }

  get window(): ShellWindow {
    return this.window_;
  }

  /** Shown and not hidden since. */
  get active(): boolean {
    return this.active_;
  }

  /** Whether a page has come up that can answer messages. */
  get hasPage(): boolean {
    return this.hasPage_;
  }

  show(reload = false): void {
    if (this.active_) return;
    this.active_ = true;
    if (reload) this.load_();
    else this.send('zv:putAway', false);
    if (!reload && this.window_.isMinimized()) this.window_.restore();
    else this.window_.show();
  }

  hide(): void {
    if (!this.active_) return;
    this.active_ = false;
    this.window_.hide();
    // To its page the browser still calls it visible.
    this.send('zv:putAway', true);
  }

  close(): void {
    this.window_.close();
  }

  focus(): void {
    this.window_.focus();
  }

  minimize(): void {
    this.window_.minimize();
  }

  isMinimized(): boolean {
    return this.window_.isMinimized();
  }

  restore(): void {
    this.window_.restore();
  }

  /** Maximises, or restores a maximised window. */
  maximize(): void {
    if (this.window_.isMaximized()) this.window_.unmaximize();
    else this.window_.maximize();
  }

  /** Enters full screen, or leaves it. */
  fullscreen(): void {
    this.window_.setFullScreen(!this.window_.isFullScreen());
  }

  send(channel: string, payload?: unknown): void {
    this.window_.send(channel, payload);
  }

  private load_(): void {
    this.window_.loadPage(this.pathname_).catch((error: unknown) => {
      logger.error(`the page ${this.pathname_} can't be loaded: ${String(error)}`);
      // Still known by its name, it would keep another from opening.
      if (!this.hasPage_) this.window_.destroy();
    });
  }
}
