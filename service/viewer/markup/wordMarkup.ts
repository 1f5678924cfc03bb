import mammoth from 'mammoth';
import { html, Markup } from '../../site/html';

/** In characters. A page lays out a paragraph as a whole, and a longer one can take it minutes. */
const LONGEST_PARAGRAPH = 20_000;

export async function wordMarkup(path: string): Promise<Markup> {
  // A style map in the document could name any element, and a linked picture any file of ours.
  const { value } = await mammoth.convertToHtml(
    { path },
    { includeEmbeddedStyleMap: false, externalFileAccess: false, styleMap: ['u => u'] },
  );
  return html`<article>
    ${new Markup(inParagraphs(value.replace(/<a [^>]*>/g, harmlessLink)))}
  </article>`;
}

/** The converter escapes every text and value, but lets a link lead anywhere. */
function harmlessLink(tag: string): string {
  const [, address] = / href="([^"]*)"/.exec(tag) ?? [];
  if (address === undefined || address.startsWith('#')) return tag;
  return /^https?:\/\//i.test(address) ? `<a href="${address}" target="_blank">` : '<a>';
}

/** What stands open around the new end, such as bold text, goes on behind it by the rules of HTML. */
function inParagraphs(markup: string): string {
  let length = 0;
  return markup.replace(/<[^>]*>|(?:&[^;]*;|[^<&]){1,1000}/gu, (part) => {
    if (part.startsWith('<')) {
      if (/^<\/(p|li|h\d)>/.test(part)) length = 0;
      return part;
    }
    length += part.length;
    if (length < LONGEST_PARAGRAPH) return part;
    length = 0;
    return `${part}</p><p>`;
  });
}
