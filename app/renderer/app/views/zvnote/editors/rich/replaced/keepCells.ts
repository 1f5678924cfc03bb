import Quill, { Delta, Op, Parchment, type Range } from 'quill';
import Block from 'quill/blots/block';
import { TableCell } from 'quill/formats/table';

/** The editor takes seconds to change more lines one by one, and again to undo that: they are written anew. */
const MOST_LINES = 300;

/** Without one of its cells a row's others would move, so only a table that is selected whole loses any. */
export function keepCells(quill: Quill): void {
  const { editor, scroll } = quill;
  const deleteText = quill.deleteText.bind(quill) as (...given: unknown[]) => Delta;
  quill.deleteText = (...given: unknown[]) => {
    const [range] = given;
    const isCleared = typeof range === 'object' && clearCells(range as Range, quill);
    return isCleared ? new Delta() : deleteText(...given);
  };

  /** No cell becomes another kind of line, and no line a cell. */
  editor.formatLine = (index, length, formats = {}) => {
    scroll.update();
    for (const [name, value] of Object.entries(formats)) {
      const staysLine = scroll.query(name) instanceof Parchment.Attributor;
      for (const line of scroll.lines(index, Math.max(length, 1))) {
        const isKept = staysLine || !(name === 'table' || line instanceof TableCell);
        if (isKept) line.format(name, value);
      }
    }
    scroll.optimize();
    return editor.update(new Delta().retain(index).retain(length, formats));
  };

  /** The editor itself would delete pictures and the breaks in cells: plain text has none. */
  editor.removeFormat = (index, length) => {
    const change = new Delta().retain(index);
    const clear = (from: number, count: number) => {
      const { ops } = editor.getContents(from, count);
      for (const op of ops) change.retain(Op.length(op), noneOf(op));
    };
    clear(index, length);
    const [line, offset] = scroll.line(index + length);
    const rest = line ? line.length() - offset - 1 : -1;
    change.retain(rest);
    if (rest >= 0) clear(index + length + rest, 1);
    return editor.applyDelta(change);
  };
}

function noneOf({ insert, attributes = {} }: Op): Op['attributes'] {
  const names = typeof insert === 'string' ? Object.keys(attributes) : [];
  return Object.fromEntries(names.filter((name) => name !== 'table').map((name) => [name, null]));
}

/** Deletes what is selected, up to the ends of cells. Answers false, and does nothing, where none is at stake. */
export function clearCells({ index, length }: Range, quill: Quill): boolean {
  const end = index + length;
  const lines = quill.getLines(index, length);
  const isSplit = (table?: Parchment.Blot) => {
    const start = table?.offset(quill.scroll) ?? index;
    return start < index || start + (table?.length() ?? 0) > end;
  };
  const split = [lines[0], lines.at(-1)].map(tableOf).filter(isSplit);
  if (length === 0 || split.length === 0) return false;
  const isCell = (line?: Parchment.Blot) => split.includes(tableOf(line));
  const change = new Delta();
  let place = index;
  let [, offset] = quill.getLine(index);
  lines.forEach((line, number) => {
    const hasEnd = line instanceof Block;
    const text = Math.min(line.length() - offset - Number(hasEnd), end - place);
    change.delete(text);
    place += text;
    offset = 0;
    if (!hasEnd || place === end) return;
    if (isCell(line) || isCell(lines[number + 1])) change.retain(1);
    else change.delete(1);
    place += 1;
  });
  const start = new Delta().retain(index);
  const whole =
    lines.length > MOST_LINES
      ? start.delete(length).concat(quill.getContents(index, length).compose(change))
      : start.concat(change).chop();
  quill.updateContents(whole, 'user');
  return true;
}

function tableOf(line?: Parchment.Blot): Parchment.Blot | undefined {
  return line instanceof TableCell ? line.table() : undefined;
}
