import { reactive } from 'vue';
import { showWhile } from '../progress';
import { openDialog, type OpenDialog, type Precedence } from './openDialog';
import ConfirmDialog from './ZvConfirm.vue';

export type ConfirmType = 'ok' | 'info' | 'alert';

export interface ConfirmProperties {
  title?: string;
  msg?: string;
  /** The name of the one item that it is about, or how many there are. */
  item?: string;
  /** A second, smaller line. */
  desc?: string;
  /** Draws `desc` in the alarm colour. */
  isSevere?: boolean;
  linkText?: string;
  linkUrl?: string;
  cancelBtnText?: string;
  okBtnText?: string;
  /** Hides the close cross as well. */
  hideCancelBtn?: boolean;
  hideOkBtn?: boolean;
  /** What "ok" does can't be taken back. So it is with every "alert" that can be cancelled. */
  destroys?: boolean;
}

export interface ConfirmOptions extends ConfirmProperties, Precedence {
  /**
   * The dialog stays open only when this returns exactly false. While a promise is pending it stays
   * as well, and takes no second answer: only the cross leads away, and the work goes on.
   */
  ok?: () => unknown;
  cancel?: () => unknown;
  link?: () => unknown;
  /** Is given what takes the question back. */
  shown?: (dialog: OpenDialog<unknown>) => void;
}

/** Modal questions and messages with up to two buttons; the answer arrives through the callbacks. */
export const zvConfirm = {
  ok: (options: ConfirmOptions): void => show('ok', options),
  info: (options: ConfirmOptions): void => show('info', options),
  alert: (options: ConfirmOptions): void => show('alert', options),
};

function show(type: ConfirmType, options: ConfirmOptions): void {
  const { ok, cancel, link, shown, beforeSignIn, ...texts } = options;
  const state = reactive({ isBusy: false });
  const properties = (close: (isAnswered?: true) => void) => ({
    ...texts,
    type,
    state,
    onOk: async () => {
      if (state.isBusy) return;
      let result = ok?.();
      if (result instanceof Promise) {
        state.isBusy = true;
        result = await showWhile(result).finally(() => (state.isBusy = false));
      }
      if (result !== false) close(true);
    },
    onCancel: () => {
      if (!state.isBusy) cancel?.();
      close(true);
    },
    onClickLink: () => {
      link?.();
      close(true);
    },
  });
  const dialog = openDialog(ConfirmDialog, properties, { beforeSignIn });
  // Something else has taken the question back, and somebody may wait for its answer.
  void dialog.answer.then((isAnswered) => isAnswered || state.isBusy || cancel?.());
  shown?.(dialog);
}
