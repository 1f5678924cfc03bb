import { readFile, stat } from 'node:fs/promises';
import { decodeText } from '../../contents/decodeText';
import { html } from '../../pages/html';

const LARGEST_TEXT = 4 * 1024 * 1024;
const LONGEST_MARKUP = 48 * 1024 * 1024;

export type Shown = { markup: string } | { refusal: 'too large' | 'unreadable' };

const officeFormats = new Map([
  ['docx', async (path: string) => (await import('./wordMarkup')).wordMarkup(path)],
  ['xlsx', async (path: string) => (await import('./sheetMarkup')).sheetMarkup(path)],
  ['pptx', async (path: string) => (await import('./slideMarkup')).slideMarkup(path)],
]);

/** An office document or a text as a piece of a page, in which nothing runs and nothing is fetched. */
export async function documentMarkup(path: string, extension: string): Promise<Shown> {
  const convert = officeFormats.get(extension);
  if (!convert) return textMarkup(path);
  const { text } = await convert(path);
  return text.length > LONGEST_MARKUP ? { refusal: 'too large' } : { markup: text };
}

async function textMarkup(path: string): Promise<Shown> {
  if ((await stat(path)).size > LARGEST_TEXT) return { refusal: 'too large' };
  const text = decodeText(await readFile(path));
  if (text === undefined) return { refusal: 'unreadable' };
  return { markup: html`<article><pre>${text}</pre></article>`.text };
}
