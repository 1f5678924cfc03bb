import { openDialog } from './openDialog';
import NativeNotice from './ZvNativeNotice.vue';

export interface NoticeButton {
  text?: string;
  action?: () => unknown;
}

/**
 * Asks a question in the manner of the system's message boxes. Resolves with what the clicked
 * button's action returns; the action runs when the notice is already gone. Never rejects. `shown` is
 * given what closes it as its cross does.
 */
export function showNativeNotice(
  title: string,
  msg: string,
  hint = '',
  confirm: NoticeButton = {},
  cancel: NoticeButton = {},
  close: NoticeButton = cancel,
  shown?: (close: () => void) => void,
): Promise<unknown> {
  const notice = openDialog(NativeNotice, (finish: (chosen?: NoticeButton) => void) => ({
    title,
    msg,
    hint,
    confirm,
    cancel,
    close,
    onClick: (action: NoticeButton['action']) => finish({ action }),
  }));
  shown?.(notice.close);
  return notice.answer.then((chosen = close) => chosen.action?.());
}
