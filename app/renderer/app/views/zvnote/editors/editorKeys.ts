/**
 * Keys with a modifier arrive cancelled, which both editors take for "handled elsewhere". So they get
 * a copy that nobody can cancel. For the capturing phase.
 */
export function passKeyOn(event: KeyboardEvent): void {
  if (!event.defaultPrevented) return;
  event.stopPropagation();
  const { key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey } = event;
  const copy = { key, code, keyCode, ctrlKey, metaKey, altKey, shiftKey, bubbles: true };
  event.target?.dispatchEvent(new KeyboardEvent(event.type, copy));
}
