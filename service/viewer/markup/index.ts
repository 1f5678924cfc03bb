import { readFile, stat, writeFile } from 'node:fs/promises';
import { decodeText } from '../../contents/decodeText';
import { html, join, type Markup } from '../../site/html';

const LARGEST_TEXT = 4 * 1024 * 1024;
const LONGEST_MARKUP = 48 * 1024 * 1024;

/** Whole lines, where they are not too long. The page lays out only those pieces that are in view. */
const piecesOfText = /[^]{0,3999}\n|[^]{1,4000}/gu;

export type NotShown = 'too large' | 'unreadable';

const officeFormats = new Map([
  ['docx', async (path: string) => (await import('./wordMarkup')).wordMarkup(path)],
  ['xlsx', async (path: string) => (await import('./sheetMarkup')).sheetMarkup(path)],
  ['pptx', async (path: string) => (await import('./slideMarkup')).slideMarkup(path)],
]);

/**
 * Writes an office document or a text as a piece of a page, in which nothing runs and nothing is
 * fetched. Answers why where it can't be shown.
 */
export async function documentMarkup(
  target: string,
  path: string,
  extension: string,
): Promise<NotShown | undefined> {
  const convert = officeFormats.get(extension);
  const markup = await (convert ? convert(path) : textMarkup(path));
  if (typeof markup === 'string') return markup;
  if (markup.text.length > LONGEST_MARKUP) return 'too large';
  await writeFile(target, markup.text, { mode: 0o600 });
}

async function textMarkup(path: string): Promise<Markup | NotShown> {
  if ((await stat(path)).size > LARGEST_TEXT) return 'too large';
  const text = decodeText(await readFile(path));
  if (text === undefined) return 'unreadable';
  const pieces = text.match(piecesOfText) ?? [];
  return html`<article>
    <pre>${join(pieces.map((piece) => html`<div>${piece}</div>`))}</pre>
  </article>`;
}
