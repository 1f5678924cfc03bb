/**
 * For clicks around a list: a button that the mouse has pressed gives the keyboard up, so that the next
 * keys are for the items. One with a menu keeps it for that.
 */
export function leaveKeysToItems({ detail }: MouseEvent): void {
  const button = document.activeElement?.closest<HTMLElement>('button:not([aria-haspopup])');
  if (detail > 0) button?.blur();
}
