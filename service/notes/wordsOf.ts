import { NoteType } from './noteItems';

const entities: Record<string, string | undefined> = {
  nbsp: ' ',
  lt: '<',
  gt: '>',
  amp: '&',
  quot: '"',
  apos: "'",
  '#39': "'",
  '#36': '$',
  '#63': '?',
};

/** What a reader sees of a note's stored content. */
export function wordsOf(type: number, content: string): string {
  const text =
    type === NoteType.markdown
      ? content
      : content
          .replace(/<(?:br|\/(?:p|div|li|pre|td|h\d))\b[^<>]*>/gi, '\n')
          .replace(/<[^<>]*>/g, '');
  return decodeEntities(text);
}

export function decodeEntities(text: string): string {
  return text.replace(/&(#?\w{2,4});/g, (entity, name: string) => entities[name] ?? entity);
}
