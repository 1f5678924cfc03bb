/*
 * Opens a frameless window over the main window and turns some of its navigation into calls to the
 * client. The constructor creates the window and its listeners; `load` then fetches the page, so
 * no navigation comes before its listener. Each navigation goes through `parseJsApi`: ordinary
 * addresses pass, `zyvo:` ones are stopped and, if their origin may call, handed to the owner's
 * callbacks.
 */
import type { JsApiCall, ModalOptions } from '@bridge';
import type { Rectangle, Shell, ShellWindow } from '@shell/api';
import { logger } from '../common';
import type { ExternalService } from '../links';
import { parseJsApi } from './jsApi';

export interface ModalCallbacks {
  onJsApi(call: JsApiCall): void;
  onEvent(name: 'ready-to-show' | 'closed'): void;
}

export interface ModalParts {
  shell: Shell;
  external: ExternalService;
  /** Whether pages of this origin belong to the service. */
  isServiceOrigin(origin: string): boolean;
}

/** A page of the web over the main window. It has no bridge: it calls by going to `zyvo:` addresses. */
export class ModalWindow {
  /** Whether the client keeps running when the window closes. */
  __ZV_NOQUIT__: boolean;
  readonly window: ShellWindow;
  private readonly width_: number;
  private readonly height_: number;
  private readonly trustedOrigin_: string;

  constructor(
    private readonly parts_: ModalParts,
    private readonly parent_: ShellWindow,
    private readonly address_: string,
    options: ModalOptions,
    private readonly callbacks_: ModalCallbacks,
  ) {
    // Both sizes have to be set before `createWindow`, because `place_` reads them.
    this.width_ = options.width ?? 402;
    this.height_ = options.height ?? 440;
    // One option decides two things: a closable window gets the close button, and its closing
    // leaves the client running.
    this.__ZV_NOQUIT__ = options.closable ?? false;
    this.trustedOrigin_ = originOf(address_);
    this.window = parts_.shell.createWindow({
      name: 'modal',
      ...this.place_(),
      parent: parent_,
      modal: options.modal ?? false,
      show: options.showImmediately ?? false,
      resizable: false,
      maximizable: false,
      frame: false,
      backgroundColor: options.backgroundColor ?? '#000',
      closeButton: options.closable ? '关闭' : undefined,
    });
    this.window.setWindowOpenHandler(() => {});
    this.window.on('will-navigate', (event, address, from) => this.navigate_(event, address, from));
    this.window.once('ready-to-show', () => {
      logger.info('[app] modal ready to show');
      if (options.showImmediately) this.window.show();
      callbacks_.onEvent('ready-to-show');
    });
    // The window goes with its parent. If it closes first, the listener on the parent is taken off
    // again, so modals opened one after another leave none behind.
    const stopFollowing = parent_.once('closed', () => this.window.close());
    this.window.once('closed', stopFollowing);
  }

  /**
   * Neither failure rejects: without a built address the plain one is loaded, and a page that
   * fails to load is only logged.
   */
  async load(): Promise<void> {
    const address = await this.parts_.external
      .buildOwnUrl(this.address_)
      .catch((error: unknown) => {
        logger.error(`[app] build external url error: ${String(error)}`);
        return this.address_;
      });
    logger.info(`[app] open modal url: ${withoutQuery(address)}`);
    await this.window.loadAddress(address).catch((error: unknown) => {
      logger.error(`[app] the modal page can't be loaded: ${String(error)}`);
    });
  }

  /** Puts the window over the middle of the main window again. */
  center(): void {
    this.window.setBounds(this.place_());
  }

  private place_(): Rectangle {
    // With the default 402 by 440 over a main window of 1200 by 798 at 0, 0 this gives x 399 and y
    // 179. Halves are cut off, as bounds are whole pixels.
    const main = this.parent_.getBounds();
    return {
      x: Math.trunc(main.x + (main.width - this.width_) / 2),
      y: Math.trunc(main.y + (main.height - this.height_) / 2),
      width: Math.trunc(this.width_),
      height: Math.trunc(this.height_),
    };
  }

  private navigate_(event: { preventDefault(): void }, address: string, from: string): void {
    logger.info(`[app] modal did start navigation ${withoutQuery(address)}`);
    const call = parseJsApi(address);
    if (!call.scheme) return;
    // Stopped before the origin is looked at, so a refused call doesn't navigate either.
    event.preventDefault();
    const isTrusted = from === this.trustedOrigin_ || this.parts_.isServiceOrigin(from);
    const opensPage = call.namespace === 'web' && call.method === 'open';
    // `takePress` comes last because it uses the press up: only a `web/open` from an origin that
    // may call spends one.
    if (isTrusted && (!opensPage || this.window.takePress())) this.callbacks_.onJsApi(call);
    else logger.warn(`[app] the modal page of ${from} may not call the client`);
  }
}

/** Addresses carry tickets in their query. */
function withoutQuery(address: string): string {
  // Cuts at the first `?` or `#`: `page?ticket=1#top` becomes `page`. The `s` flag lets the cut
  // run past line breaks.
  return address.replace(/[?#].*$/s, '');
}

/**
 * `new URL` throws on what it can't parse, which would make the constructor fail.
 */
function originOf(address: string): string {
  return URL.canParse(address) ? new URL(address).origin : '';
}
