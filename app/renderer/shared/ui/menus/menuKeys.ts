/** The entry to which a key leads from the focused one; nothing for keys that don't walk. */
export function entryByKey(key: string, entries: readonly HTMLElement[]): HTMLElement | undefined {
  const place = entries.indexOf(document.activeElement as HTMLElement);
  if (key === 'ArrowDown') return entries[(place + 1) % entries.length];
  if (key === 'ArrowUp') return entries.at(place <= 0 ? -1 : place - 1);
  if (key === 'Home') return entries[0];
  if (key === 'End') return entries.at(-1);
  return undefined;
}

/** In every menu the keys go on from the entry under the pointer. */
function followPointer({ target }: MouseEvent): void {
  const entry =
    target instanceof Element && target.closest<HTMLElement>('[role="menu"] .zv-menu-item');
  if (entry) entry.focus({ preventScroll: true });
}
globalThis.document?.addEventListener('mousemove', followPointer);
