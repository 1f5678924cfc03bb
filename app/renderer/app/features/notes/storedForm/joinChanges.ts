interface Change {
  /** What it replaces of the text before. */
  start: number;
  end: number;
  text: string;
}

/**
 * A text with what the user has changed in it, and what somebody else has. Answers nothing where both have changed
 * the same words. What both have added in one place stands there twice, the other's first.
 */
export function joinChanges(before: string, own: string, others: string): string | undefined {
  if (own === others) return own;
  const ours = changeOf(before, own);
  const theirs = changeOf(before, others);
  const isFirst = ours.start - theirs.start || ours.end - theirs.end;
  const [first, second] = isFirst < 0 ? [ours, theirs] : [theirs, ours];
  if (first.end > second.start) return undefined;
  const between = before.slice(first.end, second.start);
  return (
    before.slice(0, first.start) + first.text + between + second.text + before.slice(second.end)
  );
}

/** Tags, entities and characters of two halves count as one sign. */
function changeOf(before: string, after: string): Change {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  start = Math.min(startOfSign(before, start), startOfSign(after, start));
  let behind = 0;
  while (behind < shorter - start && before.at(-behind - 1) === after.at(-behind - 1)) behind += 1;
  const ends = [before, after].map((text) => text.length - endOfSign(text, text.length - behind));
  behind = Math.min(...ends);
  return { start, end: before.length - behind, text: after.slice(start, after.length - behind) };
}

const LONGEST_ENTITY = 8;

/** Where the sign begins in which that place lies: the place itself between two. */
function startOfSign(text: string, place: number): number {
  const tag = place > 0 ? text.lastIndexOf('<', place - 1) : -1;
  if (tag >= 0 && text.lastIndexOf('>', place - 1) < tag) return tag;
  const entity = /&#?\w*$/.exec(text.slice(Math.max(0, place - LONGEST_ENTITY), place));
  if (entity && /^\w*;/.test(text.slice(place, place + LONGEST_ENTITY))) {
    return place - entity[0].length;
  }
  return /[\ud800-\udbff]$/.test(text.slice(Math.max(0, place - 1), place)) ? place - 1 : place;
}

function endOfSign(text: string, place: number): number {
  const start = startOfSign(text, place);
  if (start === place) return place;
  if (text[start] === '<') return text.indexOf('>', place) + 1 || text.length;
  return text[start] === '&' ? text.indexOf(';', place) + 1 : start + 2;
}
