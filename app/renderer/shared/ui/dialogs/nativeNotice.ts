import { openDialog } from './openDialog';
import NativeNotice from './ZvNativeNotice.vue';

export interface NoticeButton {
  text?: string;
  action?: () => unknown;
}

/**
 * Asks a question in the manner of the system's message boxes. Resolves with what the clicked
 * button's action returns; the action runs when the notice is already gone. Never rejects.
 */
export function showNativeNotice(
  title: string,
  msg: string,
  hint = '',
  confirm: NoticeButton = {},
  cancel: NoticeButton = {},
  close: NoticeButton = cancel,
): Promise<unknown> {
  return new Promise((resolve) => {
    openDialog(NativeNotice, (finish) => ({
      title,
      msg,
      hint,
      confirm,
      cancel,
      close,
      onClick: (action: NoticeButton['action']) => {
        finish();
        resolve(action?.());
      },
    }));
  });
}
