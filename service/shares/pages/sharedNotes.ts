import { noteMarkup } from '../../notes/noteMarkup';
import { html, join, type Markup } from '../../pages/html';
import type { LinkVisit } from './linkVisit';

export const noteStyle = `
.note { margin-top: 20px; padding-top: 20px; border-top: 1px solid #e5e8ef; font-size: 15px;
  line-height: 26px; overflow-wrap: anywhere }
.note p { margin: 0 0 6px }
.note :is(h1, h2, h3, ol, ul, pre, blockquote, table) { margin: 12px 0 }
.note img { max-width: 100% }
.note pre { padding: 12px; border-radius: 8px; background: #f4f5f7; font: 13px/20px monospace }
.note blockquote { padding-left: 12px; border-left: 3px solid #e5e8ef; color: #626b79 }
`;

/** The link's notes as they are now. */
export function sharedNotes({ share, guest }: LinkVisit): Markup {
  const { notes } = guest.store;
  const articles = notes.ofShare(share.id).map((note) => {
    const text = noteMarkup(note.type, notes.textOf(note).content);
    return html`<article class="note" aria-label="${note.title}">${text}</article>`;
  });
  return join(articles);
}
