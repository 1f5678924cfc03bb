import type { SpaceCleanInfoMsg } from '@protocol';

export interface ToastOptions {
  message: string;
  actionText?: string;
  /** With an action the toast stays until the user closes it. */
  actionClick?: () => void;
  /** It closes once this resolves. */
  until?: Promise<unknown>;
  /** It shows also to someone who isn't in yet. */
  beforeSignIn?: boolean;
}

/**
 * What the core asks the window to show. The kit and the account views bring the dialogs with
 * `provideDialogs`; the core knows neither.
 */
export interface WindowDialogs {
  toast: {
    ok(text: string): void;
    error(message: string | ToastOptions): void;
  };
  alert(options: {
    title: string;
    msg: string;
    desc: string;
    okBtnText: string;
    hideCancelBtn: boolean;
    ok: () => void;
  }): void;
  /** Asks for the independent password; answers what removes the dialog again. */
  enterIndepPassword(options: {
    uin: number;
    name: string;
    done: () => void;
    leave: () => void;
  }): () => void;
  /** Advises a user whose passwords could not be recovered to set up a way. */
  recoveryPrompt(options: { isSafeboxOpen: boolean }): void;
  cleanNotice(options: {
    spaceCleanInfo: SpaceCleanInfoMsg | undefined;
    isCleanAlertStatus: boolean;
    isFromActionForbidden: boolean | undefined;
    cleanCloudConfig: Record<string, unknown> | null;
    subSubmit: () => void;
    close: () => void;
  }): void;
  frozenDialog(options: { userClearInfo: SpaceCleanInfoMsg }): void;
  resetNotice(options: { close: () => void }): void;
  spaceEmergency(options: { clearDir: () => void }): void;
  notion(address: string): void;
}

const missing = (name: string) => () => console.warn(`no dialog for ${name}`);

export const windowDialogs: WindowDialogs = {
  toast: { ok: missing('a toast'), error: missing('an error toast') },
  alert: missing('an alert'),
  enterIndepPassword: () => missing('the independent password'),
  recoveryPrompt: missing('the advice to set up a recovery'),
  cleanNotice: missing('the clean-up notice'),
  frozenDialog: missing('a frozen account'),
  resetNotice: missing('a reset account'),
  spaceEmergency: missing('the space emergency'),
  notion: missing('a notice of the service'),
};

export function provideDialogs(dialogs: Partial<WindowDialogs>): void {
  Object.assign(windowDialogs, dialogs);
}
