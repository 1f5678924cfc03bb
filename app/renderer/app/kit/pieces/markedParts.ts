import { shownName } from '@shared/base/shownName';

export interface TextPart {
  text: string;
  isMarked: boolean;
}

/**
 * A text from outside as it may be shown, cut where the keyword begins and ends. Occurrences that
 * overlap or touch are one part.
 */
export function markedParts(content: string, keyword: string, caseSensitive = false): TextPart[] {
  const text = shownName(content);
  const parts: TextPart[] = [];
  let done = 0;
  for (const [start, end] of occurrences(text, shownName(keyword), caseSensitive)) {
    if (start > done) parts.push({ text: text.slice(done, start), isMarked: false });
    const last = parts.at(-1);
    if (last?.isMarked) last.text += text.slice(done, end);
    else parts.push({ text: text.slice(start, end), isMarked: true });
    done = end;
  }
  if (done < text.length) parts.push({ text: text.slice(done), isMarked: false });
  return parts;
}

function occurrences(text: string, keyword: string, caseSensitive: boolean): [number, number][] {
  if (!keyword) return [];
  const literal = keyword.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const starts = new RegExp(`(?=(${literal}))`, caseSensitive ? 'gu' : 'giu');
  return Array.from(text.matchAll(starts), ({ index, 1: found }) => [index, index + found!.length]);
}
