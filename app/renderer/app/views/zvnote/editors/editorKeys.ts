/** Keys that write something. */
const WRITING = /^(.|Enter|Backspace|Delete|Process|Unidentified)$/u;

/**
 * Listeners of an editor's element, which hear its keys before the editor does. The command key with S
 * saves. Tab indents while one is writing; it leads out after Escape, and for those who only pass by.
 */
export function editorKeys(save: () => void) {
  let isWriting = false;
  return {
    /** An editor has no use for some, as in the middle of a line: the next words would be typed elsewhere. */
    onKeydown(event: KeyboardEvent): void {
      if (event.key === 'Tab' && isWriting) event.preventDefault();
    },
    onPointerdown: () => (isWriting = true),
    onFocusout({ currentTarget, relatedTarget }: FocusEvent): void {
      const isLeft = !(currentTarget as Element).contains(relatedTarget as Node | null);
      if (isLeft && document.hasFocus()) isWriting = false;
    },
    onKeydownCapture(event: KeyboardEvent): void {
      const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
      const isCommand = (ctrlKey || metaKey) && !altKey;
      if (key === 'Escape') isWriting = false;
      else if (WRITING.test(key) && !isCommand) isWriting = true;
      if (key === 'Tab' && !isWriting) event.stopPropagation();
      else if (isCommand && !shiftKey && key.toLowerCase() === 's') save();
      else passKeyOn(event);
    },
  };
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
