import Quill, { Delta } from 'quill';
import { PictureLine } from './pictureBlots';

const WRITING = /^(.|Enter|Process|Unidentified)$/u;

/**
 * A click on a picture with a line of its own selects it. The browser would leave the cursor where it
 * was, or nowhere, and with it what is typed next. That goes into a line behind the picture instead:
 * between two of them there is no other way to write.
 */
export function selectPictures(quill: Quill): void {
  const { root } = quill;
  root.addEventListener('click', ({ target }) => {
    const picture = Quill.find(target as Node, true);
    if (!quill.isEnabled() || !(picture instanceof PictureLine)) return;
    quill.setSelection(quill.getIndex(picture), 1, 'silent');
  });
  root.addEventListener('paste', () => goBehind(quill), true);
  const onKeydown = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (ctrlKey || metaKey || altKey || !WRITING.test(key) || !goBehind(quill)) return;
    if (key !== 'Enter') return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  root.addEventListener('keydown', onKeydown, true);
}

/** Answers whether a picture was selected, and nothing else. */
function goBehind(quill: Quill): boolean {
  // To ask for the selection anew would make each key look through the note.
  const range = quill.isEnabled() ? quill.selection.lastRange : null;
  if (range?.length !== 1 || !(quill.getLine(range.index)[0] instanceof PictureLine)) return false;
  const behind = range.index + 1;
  const [next] = quill.getLine(behind);
  const isBlank = next?.length() === 1 && next.statics.blotName === 'block';
  if (!isBlank) quill.updateContents(new Delta().retain(behind).insert('\n'), 'user');
  quill.setSelection(behind, 'silent');
  return true;
}
