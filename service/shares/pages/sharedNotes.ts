import { decodeEntities } from '../../notes/wordsOf';
import { html, join, Markup } from '../../pages/html';
import { Unreadable } from '../../readers';
import type { LinkVisit } from './linkVisit';

export const noteStyle = `
.note { margin-top: 20px; padding-top: 20px; border-top: 1px solid #e5e8ef; font-size: 15px;
  line-height: 26px; overflow-wrap: anywhere }
.note p { margin: 0 0 6px }
.note :is(h1, h2, h3, ol, ul, pre, blockquote, table) { margin: 12px 0 }
.note :is(td, th) { width: auto; height: auto; padding: 6px 8px; border: 1px solid #e5e8ef; color: inherit;
  font-size: 15px }
.note td a { color: #245eeb }
.note :is(ol, ul) :is(ol, ul) { margin: 0 }
.note img { max-width: 100% }
.note pre { padding: 12px; border-radius: 8px; background: #f4f5f7; font: 13px/20px monospace }
.note blockquote { padding-left: 12px; border-left: 3px solid #e5e8ef; color: #626b79 }
`;

/** The link's notes as they are now. */
export async function sharedNotes({ core, share, guest }: LinkVisit): Promise<Markup> {
  const { notes, spaces } = guest.store;
  const articles: Markup[] = [];
  for (const note of notes.ofShare(share.id)) {
    const space = spaces.driveOf(note.uin).id;
    const text = await core.readers
      .read(space, 'noteMarkup', note.type, notes.textOf(note).content)
      .then((markup) => new Markup(markup), showUnreadable);
    articles.push(
      html`<article class="note" aria-label="${decodeEntities(note.title)}">${text}</article>`,
    );
  }
  return join(articles);
}

function showUnreadable(error: unknown): Markup {
  if (error instanceof Unreadable) return html`<p>这篇笔记无法在网页中显示</p>`;
  throw error;
}
