/*
 * Gives callers a handle on a window that several of them may share: they subscribe with on or
 * once, ask for the end with close, and hear "close" when it has come. The page variant joins or
 * opens the window registered under its name, and that window's own "closed" event then ends the
 * controller, whoever caused it.
 */
import { EventEmitter } from 'node:events';
import type { ShellWindow } from '@shell/api';
import { Disposable, logger } from '../common';
import type { PageOptions, WindowsService } from './windowsService';

type Listener = (...values: never[]) => void;

/** What a window holds of something that another window or program shows. Emits "close" at its end. */
export class Controller extends Disposable {
  private readonly events_ = new EventEmitter();

  constructor(protected readonly name_: string) {
    super();
  }

  on(event: string, callback: Listener): void {
    logger.info(`[${this.name_}] on ${event}`);
    this.events_.on(event, callback as (...values: unknown[]) => void);
  }

  once(event: string, callback: Listener): void {
    logger.info(`[${this.name_}] once ${event}`);
    this.events_.once(event, callback as (...values: unknown[]) => void);
  }

  close(): Promise<void> {
    return Promise.resolve();
  }

  override dispose(): void {
    super.dispose();
    this.events_.removeAllListeners();
  }

  protected emit_(event: string, ...values: unknown[]): void {
    this.events_.emit(event, ...values);
  }
}

/** A controller over the window of one page; several may share the window. */
export class PageController extends Controller {
  protected window_: ShellWindow | undefined;

  constructor(
    name: string,
    protected readonly windows_: WindowsService,
    options: PageOptions,
  ) {
    super(name);
    const window = windows_.open(name, options).window;
    this.window_ = window;
    // The order matters: "close" goes out while the listeners are still attached, since dispose
    // removes them. The cleared reference lets a later close resolve at once.
    window.once('closed', () => {
      this.window_ = undefined;
      this.emit_('close');
      this.dispose();
    });
  }

  override close(): Promise<void> {
    logger.info(`[${this.name_}] close`);
    const window = this.window_;
    if (!window) return Promise.resolve();
    return new Promise((resolve) => {
      // Subscribed before the window is asked to close, so an end that comes during that call
      // still resolves the promise.
      window.once('closed', resolve);
      window.close();
    });
  }
}
