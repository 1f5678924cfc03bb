import { reactive } from 'vue';
import { mountAtPageEnd } from './mountAtPageEnd';
import type { Precedence } from './openDialog';
import Toast from './ZvToast.vue';
import { zvLimit } from './zvLimit';

export type ToastType = 'ok' | 'error' | 'warn' | 'info';

export interface ToastOptions extends Precedence {
  message?: string;
  /** Milliseconds until it closes; 3000 when missing or 0. */
  duration?: number;
  /** Text of a link after the message; draws the close control as well. */
  actionText?: string;
  /** Called for a click on the link. A toast that has it doesn't close by itself. */
  actionClick?: () => void;
  /** The user has ended it, by the link or the close control. */
  onEnd?: () => void;
  hasClose?: boolean;
  /** What the toast speaks of is over once this resolves; then it closes. */
  until?: Promise<unknown>;
}

export interface ToastState {
  message: string;
  type: ToastType;
  actionText: string;
  hasClose: boolean;
  visible: boolean;
  closed: boolean;
}

/** For what happened without the user, who may be in another program: it waits until they have read it. */
export const UNTIL_READ = { actionText: '知道了', actionClick: () => {} };

/**
 * Short messages that block nothing, above everything else in the window. A missing or empty text
 * shows nothing, so an absent error text can be passed as it is.
 */
export const zvToast = {
  ok: (toast?: string | ToastOptions): void => show('ok', toast),
  error: (toast?: string | ToastOptions): void => show('error', toast),
  warn: (toast?: string | ToastOptions): void => show('warn', toast),
  info: (toast?: string | ToastOptions): void => show('info', toast),
  /**
   * Takes away what is on the screen, for it may name what is to be seen no more. Toasts that only the user
   * ends stay: they name nothing of the safebox.
   */
  clear(): void {
    for (const box of shown) if (!box.staysForUser()) box.vanish();
  },
  /** A text shortened for a message; any other value as it is. */
  simplify: <Value>(value: Value): Value | string =>
    typeof value === 'string' ? zvLimit(value) : value,
};

const DEFAULT_DURATION = 3000;
const HIDING_TIME = 2000;

/** Toasts that have slid out and wait to be shown again, the longest waiting first. */
const pool: ToastBox[] = [];
const shown = new Set<ToastBox>();

function show(type: ToastType, toast: string | ToastOptions | undefined): void {
  if (!toast) return;
  const box = pool.shift() ?? new ToastBox();
  box.show(type, typeof toast === 'string' ? { message: toast } : toast);
}

class ToastBox {
  private readonly state: ToastState = reactive({
    message: '',
    type: 'ok',
    actionText: '',
    hasClose: false,
    visible: false,
    closed: true,
  });
  private readonly element = document.createElement('div');
  private timer: ReturnType<typeof setTimeout> | undefined;
  private options: ToastOptions = {};

  private readonly unmount = mountAtPageEnd(
    Toast,
    {
      toast: this.state,
      onAction: () => this.act(),
      onClose: () => {
        this.options.onEnd?.();
        this.vanish();
      },
    },
    this.element,
  );

  show(type: ToastType, options: ToastOptions): void {
    clearTimeout(this.timer);
    this.options = options;
    Object.assign(this.state, {
      type,
      message: options.message ?? '',
      actionText: options.actionText ?? '',
      hasClose: Boolean(options.actionText || options.hasClose),
      closed: false,
    });
    this.element.classList.toggle('before-sign-in', Boolean(options.beforeSignIn));
    document.body.append(this.element);
    shown.add(this);
    requestAnimationFrame(() => {
      if (this.state.closed) return;
      this.state.visible = true;
      void options.until?.then(() => this.options === options && this.slideOut());
      if (options.actionClick) return;
      this.timer = setTimeout(() => this.slideOut(), options.duration || DEFAULT_DURATION);
    });
  }

  staysForUser(): boolean {
    const { actionClick, until, beforeSignIn } = this.options;
    return Boolean(actionClick && (!until || beforeSignIn));
  }

  private act(): void {
    if (!this.options.actionClick) return;
    this.options.actionClick();
    this.options.onEnd?.();
    this.slideOut();
  }

  private slideOut(): void {
    if (this.state.closed || !this.state.visible) return;
    clearTimeout(this.timer);
    this.state.visible = false;
    this.timer = setTimeout(() => {
      this.state.closed = true;
      this.element.remove();
      shown.delete(this);
      pool.push(this);
    }, HIDING_TIME);
  }

  vanish(): void {
    clearTimeout(this.timer);
    shown.delete(this);
    this.state.closed = true;
    this.unmount();
  }
}
