import type { Directive } from 'vue';
import { onceArrived } from '../dialogs/comeByItself';
import { mayTakeKeyboard, startWriting } from '../dialogs/isInUserEvent';

/**
 * Puts the keyboard into a field at once, so that no key gets lost, and selects what a renaming
 * user wants to replace: the text up to its last dot. Who opened it with a double click stays in it.
 */
export const vFocus: Directive<HTMLInputElement> = {
  mounted: (field) => onceArrived(field, () => takeKeyboard(field)),
};

/** Answers whether it got it. */
export function takeKeyboard(field: HTMLInputElement): boolean {
  if (!mayTakeKeyboard(field)) return false;
  field.focus();
  startWriting(field);
  document.addEventListener('mousedown', ignoreSecondPress, { capture: true, once: true });
  const hasTextSelection = field.selectionStart !== null;
  const dot = field.value.lastIndexOf('.');
  if (hasTextSelection) field.setSelectionRange(0, dot < 0 ? field.value.length : dot);
  return true;
}

function ignoreSecondPress(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault();
}
