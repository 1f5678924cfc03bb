/** In characters of markup: reading this much takes a few milliseconds. */
const PIECE = 3000;
/** One line, or one cell, can't be divided. In a longer one, an editor takes a fifth of a second for a key. */
export const LONGEST_LINE = 150_000;
/** The time that a line takes to open grows with their square. */
const MOST_TAGS = 1000;
/** Only a picture's data are longer, and they are never shown. */
const LONGEST_TAG = 5000;
/** Of a whole note: an editor with more lines answers slowly. */
const MOST_TAGS_OF_ALL = 20_000;
const MOST_PIECES = 300;
const DEEPEST = 40;

const TAG = /<(\/?)([a-z][a-z\d]*)/iy;
const END_OF_TAG = /=\s*(["'])|>/g;
const EMPTY_ELEMENT = /^(area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/;
const BLOCK = /^(blockquote|div|h[1-6]|[ou]l|p|pre|table)$/;
/** Begun again, these would be another line or cell. */
const UNDIVIDED = /^(h[1-6]|li|p|t[dhr])$/;

/**
 * Stored HTML in pieces of whole lines, each of which can be read by itself, so that nothing waits for all of them.
 * Every element ends where it should: a few that are left open would become millions. Answers in the end whether that
 * was all; more than an editor can hold doesn't come.
 */
export function* piecesOf(html: string): Generator<string, boolean> {
  const open: { name: string; tag: string }[] = [];
  const endsFrom = (depth: number) =>
    open
      .splice(depth)
      .reverse()
      .map(({ name }) => `</${name}>`)
      .join('');
  let piece = '';
  /** All that is shown of a piece that is too much. */
  let beginning = '';
  /** Anywhere else, a new piece would be another line. */
  let isLineOver = false;
  let tags = 0;
  let pieces = 0;
  let tagsBefore = 0;

  const add = (part: string) => {
    if (piece.length < PIECE) beginning = piece + part.slice(0, PIECE);
    piece += part;
  };
  const isFull = () =>
    isLineOver && piece.length > PIECE && !open.some(({ name }) => UNDIVIDED.test(name));
  const takePiece = () => {
    const again = [...open];
    const taken = piece + endsFrom(0);
    open.push(...again);
    piece = again.map(({ tag }) => tag).join('');
    beginning = '';
    tagsBefore += tags;
    tags = 0;
    pieces += 1;
    return taken;
  };

  for (let place = 0; place < html.length;) {
    const start = html.indexOf('<', place);
    const text = html.slice(place, start < 0 ? html.length : start);
    if (text.trim()) {
      if (isFull()) yield takePiece();
      isLineOver = false;
    }
    add(text);
    if (
      piece.length > LONGEST_LINE ||
      tags > MOST_TAGS ||
      pieces > MOST_PIECES ||
      tagsBefore > MOST_TAGS_OF_ALL
    ) {
      yield beginning;
      return false;
    }
    if (start < 0) break;
    TAG.lastIndex = start;
    const [, slash, wanted = ''] = TAG.exec(html) ?? [];
    place = endOfTag(html, start, Boolean(wanted));
    const name = wanted.toLowerCase();
    if (place - start > LONGEST_TAG) continue;
    if (slash) {
      const depth = open.findLastIndex((element) => element.name === name);
      if (depth >= 0) piece += endsFrom(depth);
      isLineOver ||= BLOCK.test(name) || UNDIVIDED.test(name);
      continue;
    }
    if (!name) {
      if (/[^!/?]/.test(html[start + 1] ?? ' ')) piece += '&lt;';
      continue;
    }
    const paragraph = BLOCK.test(name) ? open.findLastIndex((element) => element.name === 'p') : -1;
    if (paragraph >= 0) {
      piece += endsFrom(paragraph);
      isLineOver = true;
    }
    if (isFull()) yield takePiece();
    isLineOver = name === 'br';
    const tag = `<${html.slice(start + 1, place).replaceAll('<', '&lt;')}`;
    tags += 1;
    if (EMPTY_ELEMENT.test(name)) add(tag);
    else if (open.length < DEEPEST) {
      open.push({ name, tag });
      add(tag);
    }
  }
  yield takePiece();
  return true;
}

/** What only looks like a tag is a single sign, and a remark or a declaration ends like one. */
function endOfTag(html: string, start: number, isTag: boolean): number {
  if (!isTag) {
    const next = html[start + 1] ?? '';
    if (!'!/?'.includes(next) || !next) return start + 1;
    const end = html.startsWith('<!--', start) ? '-->' : '>';
    const place = html.indexOf(end, start);
    return place < 0 ? html.length : place + end.length;
  }
  END_OF_TAG.lastIndex = start;
  for (let found; (found = END_OF_TAG.exec(html));) {
    const [, quote] = found;
    if (!quote) return END_OF_TAG.lastIndex;
    const end = html.indexOf(quote, END_OF_TAG.lastIndex);
    if (end < 0) break;
    END_OF_TAG.lastIndex = end + 1;
  }
  return html.length;
}
