import { oneAtATime } from '../progress';
import { openDialog, type OpenDialog } from './openDialog';
import InputBox from './ZvInputBox.vue';

export interface InputBoxProperties {
  title?: string;
  /** Extra style class names of the dialog. */
  cls?: string;
  type?: string;
  placeholder?: string;
  okBtnText?: string;
  cancelBtnText?: string;
  /** Accepts or refuses the typed text; the confirm button follows it. */
  verify?: (text: string) => boolean;
}

export interface InputBoxOptions extends InputBoxProperties {
  /** Is given the accepted text, untrimmed. The box stays while a promise is pending, and when that brings false. */
  submit?: (text: string) => unknown;
}

/** Asks for one line of text. */
export const zvInputBox = {
  show(options: InputBoxOptions): OpenDialog<void> {
    const { submit, ...given } = options;
    return openDialog(InputBox, (close) => ({
      ...given,
      onSubmit: oneAtATime(async (text: string) => {
        if ((await submit?.(text)) !== false) close();
      }),
      onClose: () => close(),
    }));
  },
};
