/** What the next "<" begins, with the text before it. */
const MARK =
  /[^<]*<(?:!--[^]*?-->|!\[CDATA\[[^]*?\]\]>|\?[^]*?\?>|!DOCTYPE[^<>[]*>|(?<end>\/?)(?:[^\s<>/:]+:)?(?<name>[^\s<>/:]+)(?<attributes>(?:"[^<"]*"|'[^<']*'|[^<>"'])*)>)/iy;
const ESCAPED = /&#x([\da-f]+);|&#(\d+);|\\([\da-f]{1,6})\s?|%([\da-f]{2})/gi;
/** It may hold a picture of the same kind, or styles. Dots and letters are harmless. */
const INNER_FILE = /data:(?!image\/(?:png|jpe?g|gif|webp|avif)|font\/|application\/(?:x-)?font)/i;
/** Letters are written otherwise than they are read here. */
const OTHER_ENCODING = /[\0\x1b]/;
export const LONGEST_PICTURE = 5_000_000;
const MOST_LEVELS = 500;

interface Element {
  name: string;
  attributes: string;
  parts: Element[];
  weight?: number;
}

/**
 * How many elements the browser draws for an SVG picture. Each can stand for many others, so that a few lines
 * keep a window busy for ever. Endless where that can't be told.
 */
export function pictureWeight(svg: string): number {
  if (svg.length > LONGEST_PICTURE || OTHER_ENCODING.test(svg) || INNER_FILE.test(unescape(svg))) {
    return Infinity;
  }
  const picture: Element = { name: '', attributes: '', parts: [] };
  const named = new Map<string, Element>();
  const open = [picture];
  let styles = '';
  MARK.lastIndex = 0;
  for (let end = 0; svg.includes('<', end); end = MARK.lastIndex) {
    const mark = MARK.exec(svg);
    if (!mark) return Infinity;
    if (open.at(-1)?.name === 'style') styles += mark[0];
    const { end: isEnd, name, attributes = '' } = mark.groups!;
    if (isEnd) open.pop();
    if (isEnd || !name) continue;
    const element: Element = { name, attributes: unescape(attributes), parts: [] };
    open.at(-1)?.parts.push(element);
    const [, id] = /\sid\s*=\s*["']([^"']*)/.exec(element.attributes) ?? [];
    if (id) named.set(id, element);
    if (!attributes.endsWith('/')) open.push(element);
  }
  const meantBy = (text: string) =>
    [...text.matchAll(/#([^\s"'();,]+)/g)].flatMap(([, id]) => named.get(id!) ?? []);
  // Who they are for isn't asked here, but colours that run into each other hold nothing else.
  const isSimple = ({ name }: Element) => /^(linear|radial)Gradient$/.test(name);
  if (!meantBy(unescape(styles)).every(isSimple)) return Infinity;

  const weigh = (element: Element, level = 0): number => {
    if (level > MOST_LEVELS) return Infinity;
    if (element.weight !== undefined) return element.weight;
    // What stands for itself isn't drawn.
    element.weight = 0;
    const drawn = [...element.parts, ...meantBy(element.attributes)];
    return (element.weight = drawn.reduce((sum, part) => sum + weigh(part, level + 1), 1));
  };
  return weigh(picture);
}

function unescape(text: string): string {
  return text.replace(
    ESCAPED,
    (_, hex?: string, decimal?: string, style?: string, web?: string) => {
      const code = decimal ? Number(decimal) : Number.parseInt((hex ?? style ?? web)!, 16);
      return code <= 0x10ffff ? String.fromCodePoint(code) : '';
    },
  );
}
