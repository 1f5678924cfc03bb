/*
 * Hooks cleanString into the editor's events. Text read out, loaded or pasted is cleaned on its
 * way; after a paste the body itself is cleaned in place.
 */
import type { NoteEditor } from '../noteEditor';
import { cleanString } from './cleanString';

/** Cleans what is read out, loaded and pasted. */
export function InstallToEditor(editor: NoteEditor): void {
  for (const name of ['html', 'setHtml', 'onPasteHtml'] as const) {
    editor.eventMgr.on(name, (args) => (args[0] = cleanString(args[0])));
  }
  editor.eventMgr.on('onPaste', () => cleanKeepingCaret(editor));
}

/** The whole text, since the browser also changes what stands around a pasted piece. */
function cleanKeepingCaret({ doc }: NoteEditor): void {
  const selection = doc.getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const { body } = doc;
  const isInText = range?.commonAncestorContainer.nodeType === Node.TEXT_NODE;
  // Setting innerHTML loses the caret, so a text that is clean already is left alone.
  if (!selection || !isInText || cleanString(body.innerHTML, false) === body.innerHTML) return;
  const marker = doc.createElement('button');
  marker.dataset.id = `cursorPos${Math.random()}`;
  marker.style.display = 'none';
  range.collapse();
  range.insertNode(marker);
  // The marker is hidden, and the rule for whole texts would remove it here, so the flag is false.
  body.innerHTML = cleanString(body.innerHTML, false);
  const kept = body.querySelector(`[data-id="${marker.dataset.id}"]`);
  if (!kept) return;
  // The marker's index is the caret's place once the marker is gone.
  selection.collapse(kept.parentNode, [...kept.parentNode!.childNodes].indexOf(kept));
  kept.remove();
}
