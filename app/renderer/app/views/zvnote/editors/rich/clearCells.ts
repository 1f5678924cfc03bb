import Quill, { Delta, type Parchment, type Range } from 'quill';
import Block from 'quill/blots/block';
import { TableCell } from 'quill/formats/table';

/** The editor takes seconds to change more lines one by one, and again to undo that. */
const MOST_LINES = 300;

/** Without one of its cells a row's others would move, so only a table that is selected whole loses any. */
export function keepCells(quill: Quill): void {
  const deleteText = quill.deleteText.bind(quill) as (...given: unknown[]) => Delta;
  quill.deleteText = (...given: unknown[]) => {
    const [range] = given;
    const isCleared = typeof range === 'object' && clearCells(range as Range, quill);
    return isCleared ? new Delta() : deleteText(...given);
  };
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
  if (length === 0 || split.length === 0 || lines.length > MOST_LINES) return false;
  const isCell = (line?: Parchment.Blot) => split.includes(tableOf(line));
  const change = new Delta().retain(index);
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
  quill.updateContents(change.chop(), 'user');
  return true;
}

function tableOf(line?: Parchment.Blot): Parchment.Blot | undefined {
  return line instanceof TableCell ? line.table() : undefined;
}
