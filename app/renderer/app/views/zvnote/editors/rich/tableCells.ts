import Quill, { Delta, Parchment, type Op, type Range } from 'quill';
import { TableCell } from 'quill/formats/table';
import type Keyboard from 'quill/modules/keyboard';
import type { Context } from 'quill/modules/keyboard';
import { PictureLine, PictureWithin } from './pictureBlots';
import { clearCells } from './replaced';

/**
 * To the editor each line of a table is a cell of its own, so what reads as lines within a cell is held
 * together by breaks.
 */
export class CellBreak extends Parchment.EmbedBlot {
  static override blotName = 'cell-break';
  static override className = 'ql-cell-break';
  static override tagName = 'BR';

  static override value(): boolean {
    return true;
  }
}

const BLOCK =
  /^(address|article|blockquote|center|d[dlt]|div|fig\w+|footer|form|h[1-6]|header|hr|li|main|nav|[ou]l|p|pre|section|table|tbody|t[dhr]|thead)$/i;
const CONTENT = /^(img|input)$/i;
let rows = 0;

/** A picture between blocks has a line of its own, which the editor sees only of texts. */
export function endPictureLines(page: Document): void {
  for (const picture of page.querySelectorAll('img')) {
    const next = picture.nextElementSibling;
    if (next && BLOCK.test(next.nodeName)) next.before(page.createElement('br'));
  }
}

/** Makes one line of every cell, and tells its row from those of all other tables. */
export function readCells(page: Document): void {
  for (const lineBreak of page.querySelectorAll(`.${CellBreak.className}`)) {
    lineBreak.removeAttribute('class');
  }
  page.querySelectorAll('thead, tbody, tfoot').forEach(fillMerged);
  for (const row of page.querySelectorAll('tr')) {
    rows += 1;
    for (const cell of row.cells) {
      cell.dataset.row = String(rows);
      if (cell.firstElementChild) joinLines(cell);
    }
  }
}

/** The editor knows no merged cells: empty ones keep what stands behind these in its column. */
function fillMerged(section: Element): void {
  /** For each column, how many of the next rows a cell from above covers. */
  let covered: number[] = [];
  for (const row of (section as HTMLTableSectionElement).rows) {
    const before = covered;
    covered = before.map((rowCount) => rowCount - 1);
    let column = 0;
    let missing = 0;
    for (const cell of [...row.cells]) {
      for (; before[column]! > 0; column += 1) missing += 1;
      for (; missing > 0; missing -= 1) cell.before(row.ownerDocument.createElement('td'));
      missing = cell.colSpan - 1;
      const end = column + cell.colSpan;
      for (; column < end; column += 1) covered[column] = cell.rowSpan - 1;
    }
  }
}

function joinLines(cell: Element): void {
  let hasContent = false;
  let breaks = 0;
  const read = (parent: Element) => {
    for (const child of [...parent.childNodes]) {
      const isBlock = BLOCK.test(child.nodeName);
      if (isBlock && hasContent) breaks = Math.max(breaks, 1);
      if (child.nodeName === 'BR') {
        breaks += 1;
        child.remove();
      } else if (CONTENT.test(child.nodeName) || (child instanceof Text && child.data.trim())) {
        for (; breaks > 0; breaks -= 1) child.before(newBreak(cell));
        hasContent = true;
      } else if (child instanceof Element) read(child);
      else if (!hasContent || breaks > 0) child.remove();
      if (!isBlock) continue;
      if (hasContent) breaks = Math.max(breaks, 1);
      (child as Element).replaceWith(...child.childNodes);
    }
  };
  read(cell);
  // The last one of a cell is not seen.
  if (breaks > 1) for (; breaks > 0; breaks -= 1) cell.append(newBreak(cell));
}

/** The clipboard takes each "br" for the end of a line. */
function newBreak({ ownerDocument }: Element): Element {
  return Object.assign(ownerDocument.createElement('span'), { className: CellBreak.className });
}

export function formatsOf(scope: Parchment.Scope, formats: Op['attributes'], { scroll }: Quill) {
  const names = Object.keys(formats ?? {}).filter((name) => scroll.query(name, scope));
  return Object.fromEntries(names.map((name) => [name, formats![name]]));
}

/** What is pasted into a cell stays in it: the ends of its lines become breaks. */
export function withinCell({ ops }: Delta, quill: Quill): Delta {
  const contents = new Delta();
  for (const { insert, attributes } of ops) {
    const formats = formatsOf(Parchment.Scope.INLINE, attributes, quill);
    if (typeof insert === 'string') {
      insert.split('\n').forEach((text, line) => {
        if (line > 0) contents.insert({ [CellBreak.blotName]: true });
        contents.insert(text, formats);
      });
    } else if (insert) {
      const picture = insert[PictureLine.blotName];
      contents.insert(picture ? { [PictureWithin.blotName]: picture } : insert, formats);
    }
  }
  const last = contents.ops.at(-1)?.insert;
  const endsWithBreak = typeof last === 'object' && CellBreak.blotName in last;
  return endsWithBreak ? new Delta(contents.ops.slice(0, -1)) : contents;
}

export function beginsWithTable({ ops }: Delta): boolean {
  const firstEnd = ops.find(({ insert }) => typeof insert === 'string' && insert.includes('\n'));
  return Boolean(firstEnd?.attributes?.table);
}

/** For the editor's keys: Enter begins another line in the cell, and takes no single cell away. */
export const enterAmongCells = {
  key: 'Enter',
  shiftKey: null,
  handler(this: Keyboard, range: Range, context: Context): boolean {
    const { quill } = this;
    const { index, length } = range;
    const isInCell = quill.getLine(index)[0] instanceof TableCell;
    const isCleared = clearCells(range, quill);
    if (!isInCell && !isCleared) return true;
    if (isInCell && (isCleared || length === 0)) breakLine(quill, index);
    else {
      if (!isCleared) quill.deleteText(range, 'user');
      this.handleEnter({ index, length: 0 }, { ...context, format: {} });
    }
    return false;
  },
};

function breakLine(quill: Quill, index: number): void {
  const lineBreak = { [CellBreak.blotName]: true };
  const change = new Delta().retain(index).insert(lineBreak);
  // The last one of a cell is not seen.
  if (quill.getText(index, 1) === '\n') change.insert(lineBreak);
  quill.updateContents(change, 'user');
  quill.setSelection(index + 1, 'silent');
}

/** For the editor's keys: no text leaves its cell, and none comes into one. An empty line beside a table goes. */
export function keepCellEnds(key: 'Delete' | 'Backspace') {
  return {
    key,
    altKey: null,
    ctrlKey: null,
    metaKey: null,
    shiftKey: null,
    collapsed: true,
    handler(this: { quill: Quill }, { index }: Range): boolean {
      const { quill } = this;
      const [line, offset] = quill.getLine(index);
      const isAtEnd = key === 'Delete' ? offset === line!.length() - 1 : offset === 0;
      const [neighbour] = quill.getLine(key === 'Delete' ? index + 1 : index - 1);
      const isCell = line instanceof TableCell;
      if (!isAtEnd || !(isCell || neighbour instanceof TableCell)) return true;
      const isLast = index === quill.getLength() - 1;
      if (!isCell && line!.length() === 1 && !isLast) quill.deleteText(index, 1, 'user');
      if (!isCell && key === 'Backspace') quill.setSelection(index - 1, 'user');
      return false;
    },
  };
}
