import { pdfPages } from './pdfPages';
import { textOfLine } from './textLines';

/** The text of each page of a PDF, a line for a line. It ends after `most` characters. */
export async function pdfText(path: string, most: number): Promise<string[]> {
  const texts: string[] = [];
  let left = most;
  for await (const { lines } of pdfPages(path)) {
    const text = lines.map((line) => textOfLine(line)).join('\n');
    texts.push(text.slice(0, left));
    left -= text.length;
    if (left <= 0) break;
  }
  return texts;
}

/** A Chinese word goes on in the next line without a sign, so it is found only without the break. */
export function runningText(pages: string[]): string {
  return pages.join('\n').replace(/(?<=\p{Script=Han})\n(?=\p{Script=Han})/gu, '');
}
