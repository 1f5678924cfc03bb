import { openDialog, type OpenDialog } from './openDialog';
import ConfirmDialog from './ZvConfirm.vue';

export interface NoticeButton {
  text?: string;
  action?: () => unknown;
}

/**
 * Asks a question without darkening the window. Resolves with what the clicked
 * button's action returns; the action runs when the notice is already gone. Never rejects. Closing the
 * notice that `shown` is given does what its cross does.
 */
export function showNativeNotice(
  title: string,
  msg: string,
  hint = '',
  confirm: NoticeButton = {},
  cancel: NoticeButton = {},
  close: NoticeButton = cancel,
  shown?: (notice: OpenDialog<unknown>) => void,
): Promise<unknown> {
  const notice = openDialog(ConfirmDialog, (finish: (chosen?: NoticeButton) => void) => ({
    title,
    msg,
    desc: hint,
    okBtnText: confirm.text || undefined,
    cancelBtnText: cancel.text || undefined,
    hasMask: false,
    onOk: () => finish(confirm),
    onCancel: (isByCross) => finish(isByCross ? close : cancel),
  }));
  shown?.(notice);
  return notice.answer.then((chosen = close) => chosen.action?.());
}
