import type { Directive } from 'vue';
import { mayTakeKeyboard, startWriting } from '../../gestures';
import { onceArrived } from '../dialogs/comeByItself';

/**
 * Puts the keyboard into a field at once, so that no key gets lost, and selects what a renaming
 * user wants to replace: the text up to its last dot, or `v-focus:all` of it.
 */
export const vFocus: Directive<HTMLInputElement> = {
  mounted: (field, { arg }) =>
    onceArrived(field, () => takeKeyboard(field) && arg === 'all' && field.select()),
};

/** Answers whether it got it. */
export function takeKeyboard(field: HTMLInputElement): boolean {
  if (!mayTakeKeyboard(field)) return false;
  field.focus();
  startWriting(field);
  const hasTextSelection = field.selectionStart !== null;
  const dot = field.value.lastIndexOf('.');
  if (hasTextSelection) field.setSelectionRange(0, dot < 0 ? field.value.length : dot);
  return true;
}
