import { open } from 'node:fs/promises';
import { decodeText } from './decodeText';
import { officeText } from './officeText';
import { pdfText, runningText } from './pdfText';
import { readHead } from './readHead';

const LONGEST_TEXT = 500_000;

/** The words of a document, cut when there are very many. */
export async function extractText(path: string): Promise<string> {
  return (await readText(path)).slice(0, LONGEST_TEXT);
}

/** One content can lie under many names, and is read once for all of them. */
async function readText(path: string): Promise<string> {
  const head = await readHead(path);
  if (/^%PDF-\d/m.test(head)) return runningText(await pdfText(path, LONGEST_TEXT));
  if (head.startsWith('PK\x03\x04')) return officeText(path, LONGEST_TEXT);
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
