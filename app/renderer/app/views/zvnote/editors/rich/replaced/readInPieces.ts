import type Quill from 'quill';
import type { Delta } from 'quill';

/** Without a look at each of the lines that go. */
export function empty({ scroll, editor }: Quill): void {
  while (scroll.children.head) scroll.children.head.remove();
  scroll.optimize();
  editor.delta = editor.getDelta();
}

/**
 * The editor compares all that it holds at each change. While a note comes piece by piece, it learns what it holds
 * only in the end, by `endReading`.
 */
export function append({ scroll }: Quill, contents: Delta): void {
  scroll.insertContents(scroll.length() - 1, contents);
}

/** The empty line before which all was put goes, unless it is wanted. */
export function endReading({ scroll, editor, root }: Quill, keepsLastLine: boolean): void {
  if (!keepsLastLine) scroll.deleteAt(scroll.length() - 1, 1);
  scroll.optimize();
  editor.delta = editor.getDelta();
  root.classList.toggle('ql-blank', editor.isBlank());
}

/** The editor would read and compare the whole note for the attribute that says so. */
export function enable(quill: Quill, canEdit: boolean): void {
  quill.update();
  quill.enable(canEdit);
  quill.root.ariaReadOnly = String(!canEdit);
  quill.scroll.observer.takeRecords();
}
