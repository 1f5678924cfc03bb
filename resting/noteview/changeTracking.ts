import type { NoteEditor } from './noteEditor';

const QUIET_TIME = 500;
/** They move in the text or shorten it, also when it has reached its limit. */
const allowedKeys = new Set([
  'ArrowLeft',
  'ArrowUp',
  'ArrowRight',
  'ArrowDown',
  'Delete',
  'Backspace',
]);

/** Tells the editor's events of changes, at most one each half second, and of the save keys. */
export function trackChanges(editor: NoteEditor): void {
  const { doc, win, eventMgr } = editor;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let wasPasted = false;
  editor.lastChangeTime = 0;

  function tell(time: number): void {
    clearTimeout(waiting);
    waiting = undefined;
    if (wasPasted) eventMgr.raise('onPaste');
    wasPasted = false;
    eventMgr.raise('onchange');
    editor.lastChangeTime = time;
  }

  function takeChange(): void {
    const now = performance.now();
    if (isFull(editor)) {
      clearTimeout(waiting);
      waiting = undefined;
      editor.lastChangeTime = now;
      eventMgr.raise('onchange', false);
    } else if (now - editor.lastChangeTime > QUIET_TIME) tell(now);
    else waiting ??= setTimeout(() => tell(now), QUIET_TIME);
  }

  // What was written before a save is no change after it.
  eventMgr.on('button_save', () => {
    if (waiting) tell(performance.now());
  });
  // It comes for every change, however it was made.
  doc.body.addEventListener('input', takeChange);
  doc.body.addEventListener('paste', () => {
    wasPasted = true;
    setTimeout(takeChange);
  });
  doc.addEventListener('keydown', (event) => {
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey;
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 's') {
      event.preventDefault();
      eventMgr.raise('button_save');
    } else if (hasModifier || allowedKeys.has(event.key)) return;
    else if (editor.isSelectRangeEmpty() && isFull(editor)) event.preventDefault();
  });
  win.addEventListener('resize', () => eventMgr.raise('resize'));
}

export function isFull({ doc, options }: NoteEditor): boolean {
  return doc.body.innerHTML.length >= options.max_content;
}
