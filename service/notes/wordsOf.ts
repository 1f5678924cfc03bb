import type { Steps } from '../store/commits';
import { NoteType } from './noteItems';

const PART_LENGTH = 64 * 1024;

const entities: Record<string, string | undefined> = {
  nbsp: ' ',
  lt: '<',
  gt: '>',
  amp: '&',
  quot: '"',
  apos: "'",
  '#9': '\t',
  '#39': "'",
  '#36': '$',
  '#63': '?',
};

/** What a reader sees of a note's stored content. */
export function wordsOf(type: number, content: string): string {
  const steps = wordsInSteps(type, content);
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/** The same for long ones, for which others shouldn't wait. */
export function* wordsInSteps(type: number, content: string): Steps<string> {
  const text = type === NoteType.markdown ? content : yield* changed(content, '<', withoutTags);
  return yield* changed(text, '&', decodeEntities);
}

/** Part by part, which also takes a tenth of the time. What is changed begins with `start` and has no other. */
function* changed(text: string, start: string, change: (part: string) => string): Steps<string> {
  const parts: string[] = [];
  for (let from = 0, to; from < text.length; from = to) {
    const next = text.indexOf(start, from + PART_LENGTH);
    to = next < 0 ? text.length : next;
    parts.push(change(text.slice(from, to)));
    yield;
  }
  return parts.join('');
}

function withoutTags(text: string): string {
  return text
    .replace(/<(?:br|\/(?:p|div|li|pre|td|h\d))\b[^<>]*>/gi, '\n')
    .replace(/<[^<>]*>/g, '');
}

export function decodeEntities(text: string): string {
  return text.replace(/&(#?\w{1,4});/g, (entity, name: string) => entities[name] ?? entity);
}
