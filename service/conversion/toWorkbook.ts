import writeExcelFile from 'write-excel-file/node';
import type { PdfPage } from '../contents/pdfPages';
import type { Line, Piece } from '../contents/textLines';

const POINTS_OF_CHARACTER = 5;
const NARROWEST_COLUMN = 10;
const LONGEST_CELL = 32_767;

interface Column {
  left: number;
  right: number;
}

/** A sheet for a page, a row for a line; what stands below each other shares a column. */
export function toWorkbook(pages: PdfPage[]): Promise<Buffer> {
  return writeExcelFile(pages.map(sheetOf)).toBuffer();
}

function sheetOf({ number, lines }: PdfPage) {
  const columns = columnsOf(lines);
  return {
    sheet: `第${number}页`,
    data: lines.map((line) => rowOf(line, columns)),
    columns: columns.map(({ left, right }) => ({
      width: Math.min(100, Math.max(NARROWEST_COLUMN, (right - left) / POINTS_OF_CHARACTER)),
    })),
  };
}

/** Cells that overlap from left to right. Headings and running text, which span columns, don't count. */
function columnsOf(lines: Line[]): Column[] {
  const cells = lines.filter((line) => line.length > 1).flat();
  const columns: Column[] = [];
  for (const { x, width } of cells.sort((a, b) => a.x - b.x)) {
    const last = columns.at(-1);
    if (last && x <= last.right) last.right = Math.max(last.right, x + width);
    else columns.push({ left: x, right: x + width });
  }
  return columns;
}

function rowOf(line: Line, columns: Column[]): (string | number | null)[] {
  const row: (string | number | null)[] = [];
  for (const cell of line.toSorted((a, b) => a.x - b.x)) {
    const column = columns.findLastIndex(({ left }) => left <= cell.x);
    while (row.length < column) row.push(null);
    row.push(...valuesOf(cell));
  }
  return row;
}

/** A number only where nothing of its spelling is lost: "007" and long ids stay texts. */
function valuesOf({ text }: Piece): (string | number)[] {
  const plain = text.trim();
  if (/^-?[\d.]{1,11}$/.test(plain) && String(Number(plain)) === plain) return [Number(plain)];
  return plain.match(new RegExp(`.{1,${LONGEST_CELL}}`, 'gsu')) ?? [];
}
