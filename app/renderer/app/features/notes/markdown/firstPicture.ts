import { markdownRenderer } from './markdownRenderer';

/** Pictures, the references that they may use, and fences, which hide both. */
const DECIDING_LINE = /!\[|\]:|```|~~~/;

/** The address of the text's first picture from the web, or nothing. Cheap enough for every key. */
export function firstPicture(text: string): string {
  if (!text.includes('![')) return '';
  const lines = text.split('\n').filter((line) => DECIDING_LINE.test(line));
  const addresses = markdownRenderer
    .parse(lines.map((line) => line.trimStart()).join('\n\n'), {})
    .flatMap((block) => block.children ?? [])
    .filter(({ type }) => type === 'image')
    .map((picture) => String(picture.attrGet('src')));
  return addresses.find((address) => /^https?:\/\//i.test(address)) ?? '';
}
