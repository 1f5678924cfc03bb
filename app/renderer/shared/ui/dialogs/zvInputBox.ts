import { openDialog } from './openDialog';
import InputBox from './ZvInputBox.vue';

export interface InputBoxProperties {
  title?: string;
  /** Extra style class names of the dialog. */
  cls?: string;
  type?: string;
  /** What stands in the field at first, such as the present name. */
  present?: string;
  placeholder?: string;
  okBtnText?: string;
  cancelBtnText?: string;
  /** Accepts or refuses the typed text; the confirm button follows it. */
  verify?: (text: string) => boolean;
}

export interface InputBoxOptions extends InputBoxProperties {
  /**
   * Called with the accepted text, without blanks at its ends unless it is a password. While its promise is under way
   * the box stays; when that fails the text can be mended there, below the reason.
   */
  submit?: (text: string) => unknown;
  /** What `submit` has promised is done, and the box no longer lies over what may come now. */
  done?: () => void;
}

/** Asks for one line of text. */
export const zvInputBox = {
  show(options: InputBoxOptions): void {
    openDialog(InputBox, (close) => ({ ...options, onClose: () => close() }));
  },
};
