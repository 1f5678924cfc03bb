/** For the capturing phase of an editor's element. The command key with S saves. */
export function takeKey(event: KeyboardEvent, save: () => void): void {
  const isCommand = (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey;
  if (isCommand && event.key.toLowerCase() === 's') save();
  else passKeyOn(event);
}

/**
 * Keys with a modifier arrive cancelled, which both editors take for "handled elsewhere". So they get
 * a copy that nobody can cancel.
 */
function passKeyOn(event: KeyboardEvent): void {
  if (!event.defaultPrevented) return;
  event.stopPropagation();
  const { key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey } = event;
  const copy = { key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey, bubbles: true };
  event.target?.dispatchEvent(new KeyboardEvent(event.type, copy));
}
