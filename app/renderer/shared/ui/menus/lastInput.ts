let isByKey = true;
for (const name of ['mousedown', 'keydown']) {
  document.addEventListener(name, ({ type }) => (isByKey = type === 'keydown'), true);
}

/**
 * Whether what opens now was asked for by keyboard, which then begins on its first entry. The browser's own
 * `:focus-visible` still holds after Esc, when the mouse opens the next menu.
 */
export function wasKeyLast(): boolean {
  return isByKey;
}
