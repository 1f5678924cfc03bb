import { format, getFormatFromId, isDateFormat } from 'numfmt';
import { decodeXml, tagsOf, wordsOf } from './officeWords';

/** What the sheets of a workbook refer to. */
export interface Workbook {
  strings: string[];
  /** The format of numbers by a cell's style. */
  formats: string[];
  /** How days are counted that are numbers. */
  firstDay: number;
}

const FIRST_DAY_OF_OLD_MACS = 1462;

/** Formats that only Chinese programs know by these numbers. */
const chineseFormats = new Map([
  ...[27, 36, 50, 52, 57].map((id) => [id, 'yyyy"年"m"月"'] as const),
  ...[28, 29, 51, 53, 54, 58].map((id) => [id, 'm"月"d"日"'] as const),
  [31, 'yyyy"年"m"月"d"日"'],
  [32, 'h"时"mm"分"'],
  [33, 'h"时"mm"分"ss"秒"'],
]);

/** Parts that are missing are empty. */
export function workbookOf(strings: string, styles: string, workbook: string): Workbook {
  return {
    strings: strings.split(/<\/(?:\w+:)?si>|<(?:\w+:)?si\/>/).map((each) => wordsOf(each)),
    formats: formatsIn(styles),
    firstDay: /\sdate1904="(1|true)"/.test(workbook) ? FIRST_DAY_OF_OLD_MACS : 0,
  };
}

function formatsIn(styles: string): string[] {
  const own = new Map<number, string>();
  const formats: string[] = [];
  let isForCells = false;
  for (const { name, isEnd, attributes } of tagsOf(styles)) {
    if (name === 'cellXfs') isForCells = !isEnd;
    const id = Number(valueOf(attributes, 'numFmtId') ?? 0);
    if (name === 'numFmt') own.set(id, decodeXml(valueOf(attributes, 'formatCode') ?? ''));
    if (name !== 'xf' || isEnd || !isForCells) continue;
    formats.push(own.get(id) ?? chineseFormats.get(id) ?? getFormatFromId(id, 'zh-CN'));
  }
  return formats;
}

/** In a workbook of either kind. */
export function namesOfSheets(xml: string): string {
  const names = xml.matchAll(/<(?:\w+:)?(?:sheet|table)(?=\s)[^<>]*?[\s:]name="([^"]*)"/g);
  return Array.from(names, ([, name]) => `${decodeXml(name)}\n`).join('');
}

/** An amount is also looked for without its commas. */
export function withPlainNumbers(text: string): string {
  return text.replace(
    /(?<!\d)\d{1,3}(?:,\d{3})+(?:\.\d+)?/g,
    (shown) => `${shown} ${shown.replaceAll(',', '')}`,
  );
}

/** What the cells of a sheet show, one row a line, until that is longer than `most`. */
export function sheetText(xml: string, workbook: Workbook, most: number): string {
  let text = '';
  let cell = '';
  for (const tag of tagsOf(xml)) {
    if (tag.isEnd) {
      if (tag.name === 'row') text += '\n';
      if (tag.name === 'c') text += '\t';
      if (text.length > most) break;
    } else if (tag.name === 'c') cell = tag.attributes;
    else if (tag.name === 'v') text += shownIn(cell, decodeXml(tag.text), workbook);
    else if (tag.name === 't') text += decodeXml(tag.text);
  }
  return text;
}

function shownIn(cell: string, value: string, { strings, formats, firstDay }: Workbook): string {
  const type = valueOf(cell, 't') ?? 'n';
  if (type === 's') return strings[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  const number = Number(value);
  if (type !== 'n' || !Number.isFinite(number)) return value;
  const pattern = formats[Number(valueOf(cell, 's') ?? 0)] ?? 'General';
  // Fifteen digits, as spreadsheets know them; a narrow column shows fewer.
  if (/^(General|@)$/i.test(pattern)) return String(Number(number.toPrecision(15)));
  const shown = isDateFormat(pattern) ? number + firstDay : number;
  return format(pattern, shown, { locale: 'zh-CN', throws: false, invalid: value }).trim();
}

function valueOf(attributes: string, name: string): string | undefined {
  return new RegExp(`(?:^|\\s)${name}="([^"]*)"`).exec(attributes)?.[1];
}
