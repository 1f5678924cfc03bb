import type { Editor, Position } from 'codemirror';

/**
 * The field that has the keyboard holds none of the text, so a screen reader finds nothing to read. It is
 * told what the cursor comes to: a line, what was passed within it, or the selection.
 */
export function readAloud(editor: Editor): void {
  const voice = document.createElement('div');
  voice.className = 'zv-visually-hidden';
  voice.setAttribute('aria-live', 'assertive');
  editor.getWrapperElement().append(voice);
  let before: Position = { line: -1, ch: 0 };
  let text = editor.changeGeneration();

  function tell(): void {
    const cursor = editor.getCursor();
    const known = text;
    text = editor.changeGeneration();
    if (text === known) voice.textContent = wordsAt(cursor) || '空行';
    before = cursor;
  }

  function wordsAt(cursor: Position): string {
    if (editor.somethingSelected()) return `已选中 ${editor.getSelection()}`;
    if (cursor.line !== before.line) return editor.getLine(cursor.line);
    const [start, end] = [before.ch, cursor.ch].sort((left, right) => left - right);
    const isOneSign = end! - start! === 1;
    return isOneSign
      ? editor.getLine(cursor.line).charAt(cursor.ch)
      : editor.getLine(cursor.line).slice(start, end);
  }

  editor.on('cursorActivity', tell);
  editor.on('focus', () => {
    before = { line: -1, ch: 0 };
    tell();
  });
}
