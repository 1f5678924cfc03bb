/**
 * For clicks around a list: a button there that the mouse has pressed gives the keyboard up, so that the
 * next keys are for the items. One with a menu keeps it for that, and so does a dialog that the click opened.
 */
export function leaveKeysToItems({ detail, currentTarget }: MouseEvent): void {
  const button = document.activeElement?.closest<HTMLElement>('button:not([aria-haspopup])');
  if (detail > 0 && button && (currentTarget as Node).contains(button)) button.blur();
}
