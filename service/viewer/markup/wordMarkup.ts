import mammoth from 'mammoth';
import { html, Markup } from '../../pages/html';

export async function wordMarkup(path: string): Promise<Markup> {
  // A style map in the document could name any element, and a linked picture any file of ours.
  const { value } = await mammoth.convertToHtml(
    { path },
    { includeEmbeddedStyleMap: false, externalFileAccess: false, styleMap: ['u => u'] },
  );
  return html`<article>${new Markup(value.replace(/<a [^>]*>/g, harmlessLink))}</article>`;
}

/** The converter escapes every text and value, but lets a link lead anywhere. */
function harmlessLink(tag: string): string {
  const [, address] = / href="([^"]*)"/.exec(tag) ?? [];
  if (address === undefined || address.startsWith('#')) return tag;
  return /^https?:\/\//i.test(address) ? `<a href="${address}" target="_blank">` : '<a>';
}
