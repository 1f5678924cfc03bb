import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { walkArchive } from './archive';
import { decodeText } from './decodeText';
import { pdfText, runningText } from './pdfText';
import { readHead } from './readHead';

const LONGEST_TEXT = 500_000;
/** Bytes unpacked of one document, whatever its archive promises. */
const MOST_UNPACKED = 32 * 1024 * 1024;

const partsWithText =
  /^(word\/document|ppt\/slides\/slide\d+|xl\/(sharedStrings|.*sheet\d*))\.xml$/;

/** The words of a document, cut when there are very many. */
export async function extractText(path: string): Promise<string> {
  return (await readText(path)).slice(0, LONGEST_TEXT);
}

/** One content can lie under many names, and is read once for all of them. */
async function readText(path: string): Promise<string> {
  const head = await readHead(path);
  if (/^%PDF-\d/m.test(head)) return runningText(await pdfText(path, LONGEST_TEXT));
  if (head.startsWith('PK\x03\x04')) return readOfficeText(path);
  return head.startsWith('{\\rtf') ? '' : readPlainText(path);
}

async function readPlainText(path: string): Promise<string> {
  const file = await open(path);
  try {
    const buffer = Buffer.alloc(LONGEST_TEXT * 2);
    const { bytesRead } = await file.read(buffer, 0, buffer.length, 0);
    return decodeText(buffer.subarray(0, bytesRead), bytesRead === buffer.length) ?? '';
  } finally {
    await file.close();
  }
}

async function readOfficeText(path: string): Promise<string> {
  let text = '';
  let left = MOST_UNPACKED;
  await walkArchive(path, async (entry, openEntry) => {
    if (!partsWithText.test(entry.fileName)) return true;
    const part = await readStart(await openEntry(), left);
    left -= part.length;
    text += wordsOf(part.toString('utf8'));
    return text.length < LONGEST_TEXT && left > 0;
  });
  return text;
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

/** The texts of an office document's part, one paragraph or cell a line. */
export function wordsOf(xml: string): string {
  const pieces = /<(?:\w+:)?t(?:\s[^<>]*)?>([^<]*)<|<\/(?:\w+:)?(?:p|si|is)>/g;
  return Array.from(xml.matchAll(pieces), ([, text]) => text ?? '\n')
    .join('')
    .replace(/&(lt|gt|quot|apos|amp);/g, (_, name: string) => entities[name]);
}

const entities: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };
