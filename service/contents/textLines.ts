import { withoutRadicals } from './radicals';

/** Text at a place of a page: `y` is its base line, `size` the height of its font. */
export interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  size: number;
}

/** What stands side by side with wide gaps between, as the cells of a table do. Never empty. */
export type Line = Piece[];

/** Gaps, as parts of the font's height. */
const BETWEEN_WORDS = 0.15;
const BETWEEN_CELLS = 1;
const BETWEEN_LINES = 0.6;

/** Joins what a page draws piece by piece, in the order in which it is drawn. */
export function linesOf(pieces: Piece[]): Line[] {
  const lines: Line[] = [];
  let followsBlank = false;
  for (const drawn of pieces) {
    const piece = { ...drawn, text: readable(drawn.text) };
    const isBlank = piece.text.trim() === '';
    if (!isBlank) add(lines, piece, followsBlank);
    followsBlank = isBlank && (followsBlank || piece.text !== '');
  }
  return lines;
}

export function textOfLine(line: Line, separator = ' '): string {
  return line.map(({ text }) => text).join(separator);
}

function add(lines: Line[], piece: Piece, followsBlank: boolean): void {
  const line = lines.at(-1) ?? [];
  const last = line.at(-1);
  const size = Math.max(piece.size, last?.size ?? 0);
  if (!last || Math.abs(piece.y - last.y) > size * BETWEEN_LINES) return void lines.push([piece]);
  const gap = piece.x - (last.x + last.width);
  if (Math.abs(gap) > size * BETWEEN_CELLS) return void line.push(piece);
  const isNewWord = (followsBlank || gap > size * BETWEEN_WORDS) && !last.text.endsWith(' ');
  last.text += isNewWord ? ` ${piece.text}` : piece.text;
  last.width = piece.x + piece.width - last.x;
  last.size = size;
}

/** Fonts without a proper table give signs that no text may hold. */
function readable(text: string): string {
  return withoutRadicals(text.replace(/[\p{Cc}\p{Cs}\ufffe\uffff]/gu, ''));
}
