import { openDialog } from './openDialog';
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
  /** Called with the accepted text, untrimmed; the box closes in any case. */
  submit?: (text: string) => void;
}

/** Asks for one line of text. */
export const zvInputBox = {
  show(options: InputBoxOptions): void {
    const { submit, ...given } = options;
    openDialog(InputBox, (close) => ({
      ...given,
      onSubmit: (text: string) => {
        submit?.(text);
        close();
      },
      onClose: () => close(),
    }));
  },
};
