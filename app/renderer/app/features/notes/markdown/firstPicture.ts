import createRenderer from 'markdown-it';

/** Pictures, the references that they may use, and fences, which hide both. */
const DECIDING_LINE = /!\[|\]:|```|~~~/;
/** In characters: it is asked for at every key. */
const MOST_READ = 10_000;

/** Knows pictures, and what keeps a text from being one. */
const reader = createRenderer('zero').enable([
  'fence',
  'reference',
  'backticks',
  'escape',
  'image',
]);

/** The address of the text's first picture from the web, or nothing. Cheap enough for every key. */
export function firstPicture(text: string): string {
  if (!text.includes('![')) return '';
  const lines = text.split('\n').filter((line) => DECIDING_LINE.test(line));
  const deciding = lines.map((line) => line.trimStart()).join('\n\n');
  const addresses = reader
    .parse(deciding.slice(0, MOST_READ), {})
    .flatMap((block) => block.children ?? [])
    .filter(({ type }) => type === 'image')
    .map((picture) => String(picture.attrGet('src')));
  return addresses.find((address) => /^https?:\/\//i.test(address)) ?? '';
}
