import type { Editor } from 'codemirror';

/**
 * Carries out a click into a text that wasn't there yet, and what was typed after it, in the editor that has
 * got the keyboard. A click beside the text means its end.
 */
export function writeAhead(
  { clientX: left, clientY: top }: Pick<MouseEvent, 'clientX' | 'clientY'>,
  typed: string,
): void {
  const editor = document.activeElement?.closest<HTMLElement & { CodeMirror?: Editor }>(
    '.CodeMirror, .ql-editor',
  );
  if (!editor) return;
  const isHit = editor.contains(document.elementFromPoint(left, top));
  const markdown = editor.CodeMirror;
  if (markdown) {
    markdown.setCursor(isHit ? markdown.coordsChar({ left, top }, 'window') : AT_END);
  } else {
    const place = isHit ? document.caretPositionFromPoint(left, top) : null;
    const { offsetNode = editor, offset = editor.childNodes.length } = place ?? {};
    getSelection()?.collapse(offsetNode, offset);
  }
  // They know best what becomes of lines in a list or a table.
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', typed);
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  if (typed) document.activeElement?.dispatchEvent(paste);
}

const AT_END = { line: Infinity, ch: 0 };
