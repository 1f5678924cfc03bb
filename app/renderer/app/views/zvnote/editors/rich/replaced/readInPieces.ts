import type Quill from 'quill';
import { Delta, Op, Parchment } from 'quill';

/** Formatted texts of a line that are put in together: the time for them grows with their square. */
const MOST_TEXTS = 25;

/** Without a look at each of the lines that go. */
export function empty({ scroll, editor }: Quill): void {
  while (scroll.children.head) scroll.children.head.remove();
  scroll.optimize();
  editor.delta = editor.getDelta();
}

/**
 * The editor compares all that it holds at each change. While a note comes piece by piece, it learns what it holds
 * only in the end, by `endReading`. What is too much of a line comes in lines of its own, and is moved there.
 */
export function* append({ scroll }: Quill, contents: Delta): Generator<void> {
  const beginnings = new Delta();
  const rests: { place: number; parts: Delta[] }[] = [];
  const start = scroll.length() - 1;
  let texts = 0;
  let place = start;
  for (const op of contents.ops.flatMap(withOwnEnds)) {
    texts = isWithinLine(op, scroll) ? texts + 1 : 0;
    if (texts <= MOST_TEXTS) {
      beginnings.push(op);
      place += Op.length(op);
      continue;
    }
    if (texts === MOST_TEXTS + 1) rests.push({ place: place - 1, parts: [] });
    const { parts } = rests.at(-1)!;
    if (texts % MOST_TEXTS === 1) parts.push(new Delta());
    parts.at(-1)!.push(op);
  }
  scroll.insertContents(start, beginnings);
  const lines = rests.map((rest) => scroll.line(rest.place)[0] as Parchment.ParentBlot);
  for (const [number, { parts }] of rests.entries()) {
    for (const part of parts) {
      yield;
      const end = scroll.length() - 1;
      scroll.insertContents(end, part.insert('\n'));
      const line = scroll.line(end)[0] as Parchment.ParentBlot;
      line.moveChildren(lines[number]!);
      line.remove();
    }
  }
}

/** The end of a line may stand in one op with texts of both lines. */
function withOwnEnds(op: Op): Op[] {
  if (typeof op.insert !== 'string') return [op];
  const texts = op.insert.split(/(\n+)/).filter(Boolean);
  return texts.map((insert) => ({ ...op, insert }));
}

function isWithinLine({ insert }: Op, scroll: Quill['scroll']): boolean {
  if (typeof insert === 'string') return !insert.startsWith('\n');
  return scroll.query(Object.keys(insert!)[0]!, Parchment.Scope.INLINE) !== null;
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
