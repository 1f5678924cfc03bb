import MarkdownIt from 'markdown-it';
import { html, join, Markup } from '../pages/html';
import { NoteType } from './noteItems';
import { decodeEntities, wordsOf } from './wordsOf';

const KEPT_TAGS = /^(p|div|br|h[1-6]|[ou]l|li|blockquote|pre|code|strong|em|[bisu]|su[bp])$/;

const markdown = new MarkdownIt({ breaks: true, linkify: true });

/**
 * A note for strangers to read, as safe markup. Nothing of its own is passed on: it is written anew.
 * Some texts take minutes, so only readers do it.
 */
export function noteMarkup(type: number, content: string): string {
  if (type === NoteType.markdown) return markdown.render(wordsOf(type, content));
  const pieces = content.split(/(<[^<>]*>)/);
  return join(
    pieces.map((piece, place) => (place % 2 ? tagOf(piece) : html`${decodeEntities(piece)}`)),
  ).text;
}

function tagOf(tag: string): Markup {
  const [, slash = '', name = ''] = /^<(\/?)([a-z\d]+)/.exec(tag.toLowerCase()) ?? [];
  if (name === 'input') return html`${/\schecked/i.test(tag) ? '☑' : '☐'} `;
  const picture = name === 'img' && /\/notepic\/[\w.-]+/.exec(tag)?.[0];
  if (picture) return html`<img src="${picture}" alt="" />`;
  // A stray end of a `div` would close the page's own.
  return new Markup(KEPT_TAGS.test(name) ? `<${slash}${name === 'div' ? 'p' : name}>` : '');
}
