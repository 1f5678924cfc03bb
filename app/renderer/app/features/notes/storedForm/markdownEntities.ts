import { LONGEST_LINE } from '@kit/pops/piecesOf';
import { HtmlEncode } from '@shared/base/escapeHelpers';

const signs: Record<string, string> = {
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  '#39': "'",
  '#63': '?',
  '#36': '$',
};
/** Of what no editor can hold. */
export const BEGINNING = 20_000;
const CODED = `((?:amp;)*)(${Object.keys(signs).join('|')});`;

/** The few characters that a stored Markdown text keeps as entities. */
export function encodeEntities(text: string): string {
  return text
    .replaceAll("'", '&apos;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('?', '&#63;')
    .replaceAll('$', '&#36;');
}

/** An ampersand is coded only where it would be read as the start of such an entity. */
export function storedMarkdown(typed: string): string {
  return encodeEntities(HtmlEncode(typed.replace(new RegExp(`&(?=${CODED})`, 'g'), '&amp;')));
}

/** The text as it was typed. */
export function typedMarkdown(stored: string): string {
  return stored.replace(new RegExp(`&${CODED}`, 'g'), (_entity, coded: string, name: string) =>
    coded ? `&${coded.slice('amp;'.length)}${name};` : signs[name]!,
  );
}

/** All of a stored text, or what comes before the line in which it becomes too much for an editor. */
export function readablePart(stored: string, longest = 1_500_000, mostLines = 50_000): string {
  let lines = 0;
  for (let start = 0; start < stored.length; lines += 1) {
    const end = stored.indexOf('\n', start) + 1 || stored.length;
    if (end - start > LONGEST_LINE) return stored.slice(0, start + BEGINNING);
    if (end > longest || lines === mostLines) return stored.slice(0, start);
    start = end;
  }
  return stored;
}
