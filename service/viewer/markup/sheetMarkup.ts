/*
 * Turns a workbook into one section per sheet, with column letters, row numbers and values. The
 * allowance of cells is split evenly among the sheets, and each table is cut to its share, with a
 * hint where something is left out.
 */
import readXlsxFile from 'read-excel-file/node';
import { html, join, type Markup } from '../../site/html';

const MOST_COLUMNS = 200;
/**
 * For the whole workbook: with four sheets, each may show about 25,000 cells.
 */
const MOST_CELLS = 100_000;

/** Every sheet as a table of its values. */
export async function sheetMarkup(path: string): Promise<Markup> {
  const sheets = await readXlsxFile(path);
  return join(sheets.map(({ sheet, data }) => table(sheet, data, MOST_CELLS / sheets.length)));
}

function table(name: string, rows: unknown[][], mostCells: number): Markup {
  // The first row sets the width for all rows; a sheet without rows has width 0.
  const width = rows[0]?.length ?? 0;
  const columns = Array.from({ length: Math.min(width, MOST_COLUMNS) }, (_, index) => index);
  // 25,000 cells at 100 columns leave 250 rows. The lower bound of 1 avoids a division by zero.
  const shown = rows.slice(0, Math.ceil(mostCells / Math.max(columns.length, 1)));
  const isCut = shown.length < rows.length || columns.length < width;
  const head = join(columns.map((column) => html`<th>${columnName(column)}</th>`));
  const body = shown.map((row, index) => {
    const cells = join(columns.map((column) => cell(row[column])));
    // prettier-ignore
    return html`<tr><th>${String(index + 1)}</th>${cells}</tr>`;
  });
  // prettier-ignore
  const grid = html`<table><tr><td></td>${head}</tr>${join(body)}</table>`;
  return html`<section class="sheet">
    <h2>${name}</h2>
    ${rows.length > 0 ? html`<div tabindex="0">${grid}</div>` : html`<p class="hint">空白工作表</p>`}
    ${isCut ? html`<p class="hint">仅显示部分内容，请下载后查看全部</p>` : ''}
  </section>`;
}

function cell(value: unknown): Markup {
  // Fifteen digits, as spreadsheets show them: the rest is the noise of binary fractions.
  if (typeof value === 'number') {
    // The way back through Number drops the zeros that toPrecision pads with, so 0.1 + 0.2 shows
    // as 0.3.
    return html`<td class="number">${String(Number(value.toPrecision(15)))}</td>`;
  }
  if (value instanceof Date) return html`<td class="number">${dateText(value)}</td>`;
  if (typeof value === 'boolean') return html`<td>${value ? 'TRUE' : 'FALSE'}</td>`;
  return html`<td>${typeof value === 'string' ? value : ''}</td>`;
}

function dateText(date: Date): string {
  const rounded = new Date(Math.round(date.getTime() / 1000) * 1000);
  // Midnight is taken for a date without a time. An invalid date has null as its JSON and gives an
  // empty cell.
  return (rounded.toJSON() ?? '').slice(0, 19).replace('T00:00:00', '').replace('T', ' ');
}

function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  // There is no letter for zero, hence the minus one: 25 is Z, 26 is AA and 701 is ZZ.
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter;
}
