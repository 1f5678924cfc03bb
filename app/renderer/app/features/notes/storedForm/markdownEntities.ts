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

const LONGEST_LINE = 25_000;

/** All of a stored text, but for one that would halt the window: that ends where it becomes too much. */
export function readablePart(stored: string, longest = 500_000, mostLines = 50_000): string {
  let lines = 0;
  for (let start = 0; start < stored.length; lines += 1) {
    const next = stored.indexOf('\n', start) + 1 || stored.length;
    const end = Math.min(next, start + LONGEST_LINE, longest);
    if (end < next || lines === mostLines) return stored.slice(0, end);
    start = next;
  }
  return stored;
}
