import Quill, { Delta, type Range } from 'quill';
import Block, { BlockEmbed, bubbleFormats } from 'quill/blots/block';
import Container from 'quill/blots/container';
import TextBlot from 'quill/blots/text';

const CURSOR = '\ufeff';

/** Left alone, the editor spends more on a key the longer the note is. */
export function keepKeysQuick(quill: Quill): void {
  readLittle(quill);
  setCursorOnce(quill);
}

/**
 * The editor reads and compares the whole note at each key in a line that is not plain ASCII, and
 * reading copies all earlier lines for each line.
 */
function readLittle({ editor, scroll }: Quill): void {
  const update = editor.update.bind(editor);
  editor.getDelta = () => appendLines(new Delta(), scroll);
  editor.update = (given, mutations = [], selections) => {
    const [mutation] = mutations;
    const isTyping = mutations.length === 1 && mutation!.type === 'characterData';
    const text = isTyping ? scroll.find(mutation!.target) : null;
    const before = mutation?.oldValue ?? CURSOR;
    if (!(text instanceof TextBlot) || before.includes(CURSOR)) {
      return update(given, mutations, selections);
    }
    const start = text.offset(scroll);
    const within = ({ index, length }: Range) => ({ index: index - start, length });
    const { ops } = new Delta().insert(before).diff(
      new Delta().insert(text.value()),
      selections && {
        oldRange: within(selections.oldRange),
        newRange: within(selections.newRange),
      },
    );
    const change = new Delta().retain(start);
    for (const op of ops) {
      if (op.insert) change.insert(op.insert, bubbleFormats(text));
      else change.push(op);
    }
    editor.delta = editor.delta.compose(change.chop());
    return change;
  };
}

/**
 * The editor takes the cursor away before it sets it anew, and the browser works through the note
 * for both.
 */
function setCursorOnce({ selection }: Quill): void {
  const setNativeRange = selection.setNativeRange.bind(selection);
  selection.setNativeRange = (start, offset, end = start, endOffset = offset, force) => {
    const isCursor = start === end && offset === endOffset && start instanceof Text;
    if (isCursor && selection.hasFocus()) document.getSelection()?.collapse(start, offset);
    else setNativeRange(start, offset, end, endOffset, force);
  };
}

function appendLines(contents: Delta, parent: Quill['scroll'] | Container): Delta {
  parent.children.forEach((child) => {
    if (child instanceof Container) appendLines(contents, child);
    else if (child instanceof Block || child instanceof BlockEmbed) append(contents, child.delta());
  });
  return contents;
}

/** Only an op that may merge with the last one needs `push`, which makes a deep copy. */
function append(contents: Delta, { ops: [first, ...rest] }: Delta): void {
  if (!first) return;
  if (!first.attributes === !contents.ops.at(-1)?.attributes) contents.push(first);
  else contents.ops.push(first);
  contents.ops.push(...rest);
}
