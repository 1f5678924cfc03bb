import { html, join, Markup } from '../site/html';
import { markdownMarkup } from './markdownMarkup';
import { NoteType } from './noteItems';
import { decodeEntities, wordsOf } from './wordsOf';

const KEPT_TAGS =
  /^(p|div|h[1-6]|[ou]l|li|blockquote|pre|code|strong|em|[bisu]|su[bp]|table|tbody|t[rd])$/;
const WEB_ADDRESS = /^https?:/i;
export const outsidePictureRoad = '/mv_tls_gate=';

/**
 * A note for strangers to read, as safe markup. Nothing of its own is passed on: it is written anew.
 * Some texts take minutes, so only readers do it.
 */
export async function noteMarkup(
  type: number,
  content: string,
  timeForDrawing = 5000,
): Promise<string> {
  if (type === NoteType.markdown) {
    return markdownMarkup(
      wordsOf(type, content),
      (...shown) => picture(...shown).text,
      timeForDrawing,
    );
  }
  const pieces = withInnerLists(content).split(/(<[^<>]*>)/);
  const open: string[] = [];
  const written = pieces.map((piece, place) =>
    place % 2 ? tagOf(piece, open) : html`${decodeEntities(piece)}`,
  );
  return join([...written, endsOf(open)]).text;
}

/** The editor keeps an inner item in the same list as its outer one, and tells its depth by a class. */
function withInnerLists(content: string): string {
  let list = 'ul';
  let depth = 0;
  return content.replace(/<(\/?)(li|[ou]l)\b[^<>]*>/gi, (tag, slash: string, name: string) => {
    const isList = name.toLowerCase() !== 'li';
    if (slash && !isList) return tag;
    const wanted = Number(/ql-indent-(\d)/.exec(tag)?.[1] ?? 0);
    const begin = `<${list}>`.repeat(Math.max(0, wanted - depth));
    const end = `</${list}>`.repeat(Math.max(0, depth - wanted));
    depth = wanted;
    if (isList) list = name;
    return begin + end + tag;
  });
}

/** `open` names the elements around the tag. One left open or ended twice would change the page around the note. */
function tagOf(tag: string, open: string[]): Markup {
  const [, slash = '', name = ''] = /^<(\/?)([a-z\d]+)/.exec(tag.toLowerCase()) ?? [];
  if (name === 'input') return html`${/\schecked/i.test(tag) ? '☑' : '☐'} `;
  if (name === 'img') return picture(attributeOf(tag, 'src'));
  if (name === 'br') return new Markup('<br>');
  if (slash) {
    const place = open.lastIndexOf(name);
    return endsOf(place < 0 ? [] : open.splice(place));
  }
  const known = KEPT_TAGS.test(name) ? `<${name}>` : '';
  const start = name === 'a' ? linkTo(attributeOf(tag, 'href')) : known;
  if (start) open.push(name);
  return new Markup(start);
}

function endsOf(open: string[]): Markup {
  const ends = open.map((name) => `</${name}>`);
  return new Markup(ends.reverse().join(''));
}

/** One of another site comes by way of the service: that site would learn who reads the note. */
function picture(address: string, name = ''): Markup {
  const own = /\/notepic\/[\w.-]+/.exec(address)?.[0];
  if (own) return html`<img src="${own}" alt="${name}" />`;
  if (!WEB_ADDRESS.test(address)) return html`${name}`;
  const road = outsidePictureRoad + address.replace(/^https?:\/\/([^/]+\/mv_tls_gate=)*/i, '');
  return html`<img src="${road}" alt="${name || '图片'}" loading="lazy" />`;
}

function linkTo(address: string): string {
  return WEB_ADDRESS.test(address) ? `<a href="${html`${address}`.text}">` : '';
}

function attributeOf(tag: string, name: string): string {
  return decodeEntities(new RegExp(`\\s${name}="([^"]*)"`, 'i').exec(tag)?.[1] ?? '');
}
