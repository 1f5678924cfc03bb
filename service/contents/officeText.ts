import type { Readable } from 'node:stream';
import { walkArchive } from './archive';
import { wordsOf } from './officeWords';
import { namesOfSheets, sheetText, withPlainNumbers, workbookOf } from './sheetText';

/** Bytes unpacked of one document at a time, whatever its archive promises. */
const MOST_UNPACKED = 32 * 1024 * 1024;

const sheets = /^xl\/.*sheet\d*\.xml$/;
/** Others need them. */
const firstParts = /^(mimetype|xl\/(sharedStrings|styles|workbook)\.xml)$/;
const openDocumentParts = /^(Object \d+\/)?content\.xml$/;
/** Headers and footers; what stands there for sheets and slides are samples. */
const openDocumentStyles = /^styles\.xml$/;
const officeParts = [
  /^word\/(document|header|footer|footnotes|endnotes|comments)\d*\.xml$/,
  /^ppt\/(slides\/slide\d+|notesSlides\/notesSlide\d+|comments\/\w+)\.xml$/,
  /^xl\/(comments\/comment|comments|drawings\/drawing)\d*\.xml$/,
  /^(word|ppt|xl)\/(charts\/chart|diagrams\/data)\d*\.xml$/,
];

/** What people see in an office document. It ends soon after `most` characters. */
export async function officeText(path: string, most: number): Promise<string> {
  const first = new Map<string, string>();
  await readParts(path, [firstParts], (name, xml) => void first.set(name, xml));
  const format = /opendocument\.(\w+)/.exec(first.get('mimetype') ?? '')?.[1];
  const text = await (format ? openDocumentText(path, format, most) : ownText(path, first, most));
  return text.replaceAll('\u2011', '-').replaceAll('\u00ad', '');
}

async function openDocumentText(path: string, format: string, most: number): Promise<string> {
  const names = format === 'text' ? [openDocumentParts, openDocumentStyles] : [openDocumentParts];
  let text = '';
  await readParts(path, names, (_name, xml) => {
    const words = wordsOf(xml, 'openDocument');
    text += format === 'spreadsheet' ? namesOfSheets(xml) + withPlainNumbers(words) : words;
    return text.length > most;
  });
  return text;
}

async function ownText(path: string, first: Map<string, string>, most: number): Promise<string> {
  const part = (name: string) => first.get(`xl/${name}.xml`) ?? '';
  const workbook = workbookOf(part('sharedStrings'), part('styles'), part('workbook'));
  let text = namesOfSheets(part('workbook'));
  await readParts(path, [sheets, ...officeParts], (name, xml) => {
    text += sheets.test(name)
      ? withPlainNumbers(sheetText(xml, workbook, most - text.length))
      : wordsOf(xml);
    return text.length > most;
  });
  // Each word once is worth more than the first of very many rows.
  return text.length > most ? [...workbook.strings, text].join('\n') : text;
}

/** Reads the parts with such names until `take` says that it is enough. */
async function readParts(
  path: string,
  names: RegExp[],
  take: (name: string, xml: string) => boolean | void,
): Promise<void> {
  let left = MOST_UNPACKED;
  await walkArchive(path, async ({ fileName }, openEntry) => {
    if (!names.some((each) => each.test(fileName))) return true;
    const part = await readStart(await openEntry(), left);
    left -= part.length;
    return !take(fileName, part.toString('utf8')) && left > 0;
  });
}

async function readStart(stream: Readable, most: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of stream as AsyncIterable<Buffer>) {
    chunks.push(chunk);
    length += chunk.length;
    if (length > most) break;
  }
  return Buffer.concat(chunks);
}
