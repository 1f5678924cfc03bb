/** Stands in the text where a picture can't come along. */
const MISSING = '［图片］';
/** Of a picture's two forms the second is for programs that don't know the first. */
const PICTURE_START = /(\{\\nonshppict\s*)?\{\\pict\b/g;

/**
 * An office program names the pictures in a copied text by files of its own. Those are never read, since any
 * web page can name files, too. The text's other form, RTF, holds the pictures themselves, in the same order.
 * Answers whether all were there.
 */
export function takeOfficePictures(
  { images }: Document,
  rtf: string,
  take: (picture: File) => string,
): boolean {
  const given = picturesIn(rtf);
  const shown = [...images];
  const missing = shown.filter((image, place) => {
    if (!image.src.startsWith('file:')) return false;
    const picture = given.length === shown.length && given[place];
    if (picture) image.src = take(picture);
    else image.replaceWith(MISSING);
    return !picture;
  });
  return missing.length === 0;
}

function picturesIn(rtf: string): (File | undefined)[] {
  return [...rtf.matchAll(PICTURE_START)]
    .filter(([, isSecond]) => !isSecond)
    .map(({ index }) => pictureOf(contentOf(rtf.slice(index))));
}

/** Of the group with which the text begins, without the groups in it. */
function contentOf(rtf: string): string {
  let content = '';
  let depth = 0;
  let from = 0;
  for (const { 0: sign, index } of rtf.matchAll(/\\[\\{}]|[{}]/g)) {
    if (sign.startsWith('\\')) continue;
    if (depth === 1) content += rtf.slice(from, index);
    depth += sign === '{' ? 1 : -1;
    if (depth === 0) break;
    from = index + 1;
  }
  return content;
}

function pictureOf(content: string): File | undefined {
  const [, kind] = /\\(png|jpeg)blip\b/.exec(content) ?? [];
  if (!kind) return undefined;
  const digits = content.replace(/\\[a-z]+-?\d* ?|\s/g, '');
  const bytes = Uint8Array.from({ length: digits.length / 2 }, (_, place) =>
    parseInt(digits.slice(place * 2, place * 2 + 2), 16),
  );
  return new File([bytes], '', { type: `image/${kind}` });
}
