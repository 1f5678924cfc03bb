import Quill, { Delta } from 'quill';

/** A shorter text takes the editor's own way. */
const MANY_LINES = 50;

/**
 * For each line that is inserted the editor looks for its place from the top of the note: a long text
 * would halt the window for minutes. Here all its lines go in together.
 */
export function pasteQuickly({ editor }: Quill): void {
  const applyDelta = editor.applyDelta.bind(editor);
  editor.applyDelta = (change) => {
    const [first, ...others] = change.ops;
    const isFurtherDown = typeof first?.retain === 'number' && !first.attributes;
    const index = isFurtherDown ? Number(first.retain) : 0;
    const ops = isFurtherDown ? others : change.ops;
    const inserted = new Delta(ops.filter((op) => op.insert !== undefined));
    const isInOnePlace = ops.every((op) => op.retain === undefined);
    // A picture that comes first would end up behind the text.
    const beginsWithText = typeof inserted.ops[0]?.insert === 'string';
    if (!isInOnePlace || !beginsWithText || linesIn(inserted) < MANY_LINES) {
      return applyDelta(change);
    }
    const removed = ops.reduce((sum, op) => sum + (op.delete ?? 0), 0);
    if (removed === 0) return editor.insertContents(index, inserted);
    // First, since the editor may end the last new line on its own, as it does before a picture.
    const removal = editor.deleteText(index, removed);
    return removal.compose(editor.insertContents(index, inserted));
  };
}

function linesIn({ ops }: Delta): number {
  const texts = ops.map(({ insert }) => (typeof insert === 'string' ? insert : ''));
  return texts.join('').split('\n').length;
}
