/*
 * Streams a link's notes as HTML and serves the pictures inside them. `sharedNotes` walks the
 * notes' ids and takes the markup of each from `markupOf`, which gives a reader the link's own
 * path for pictures. `sendNotePicture` answers for a single picture. Both use the seal that
 * belongs to the link's key, so an address sealed under one link doesn't open under another.
 */
import { decodeEntities } from '../../notes/wordsOf';
import { askerOf } from '../../asker';
import { answerNotePicture, answerPicture } from '../../notePictures/answerPicture';
import { fetchThroughGateway } from '../../notePictures/gateway';
import { unsealAddress } from '../../notes/sealedAddresses';
import { html } from '../../site/html';
import { Unreadable } from '../../readers';
import type { Note } from '../../store/notes';
import { requireUse } from '../linkLevels';
import { isOpenTo } from '../linkRule';
import { sharePath } from '../shareItem';
import type { LinkVisit } from './linkVisit';

export const noteStyle = `
.note { margin-top: 20px; padding-top: 20px; border-top: 1px solid #e5e8ef; font-size: 15px;
  line-height: 26px; overflow-wrap: anywhere }
.note :is(p, div) { margin: 0 0 6px; color: inherit }
.note :is(h1, h2, h3, ol, ul, pre, blockquote, table) { margin: 12px 0 }
.note :is(td, th) { padding: 6px 8px; border: 1px solid #e5e8ef; text-align: left }
.note li:has(> .taskListItem, > p > .taskListItem) { list-style: none }
.note :is(ol, ul) :is(ol, ul) { margin: 0 }
.note img { max-width: 100% }
.note pre { padding: 12px; border-radius: 8px; background: #f4f5f7; font: 13px/20px monospace;
  white-space: pre-wrap }
.note blockquote { padding-left: 12px; border-left: 3px solid #e5e8ef; color: #626b79 }
`;

/** The link's notes as they are now, one after the other, until it ends. */
export async function* sharedNotes(visit: LinkVisit): AsyncGenerator<string | Buffer> {
  const { store, caller } = visit.guest;
  const { notes, shares } = store;
  for (const id of notes.ofShare(visit.share.id)) {
    // The link is read anew before each note, because the ids were listed once and time passes
    // between two yields. A link that is removed or closes to this guest meanwhile leaves the rest
    // unsent.
    const share = shares.byId(visit.share.id);
    if (!share || !isOpenTo(share, caller.proof, visit.core.now())) return;
    const note = notes.byId(id);
    if (!note || note.clear_time !== null) continue;
    yield `<article class="note" aria-label="${html`${decodeEntities(note.title)}`.text}">`;
    yield* await markupOf(visit, note);
    yield '</article>';
  }
}

/** A picture of these notes, at an address that ends with the link. Those of other sites have sealed ones. */
export async function sendNotePicture(visit: LinkVisit, id: string): Promise<void> {
  const { core, guest, request, response, share } = visit;
  requireUse(share, 'view');
  const address = unsealAddress(core.keys.sealOf(share.key), id);
  if (address !== undefined) {
    const asker = askerOf(guest.caller.uin, request);
    const content = await fetchThroughGateway(core.outside, asker, address);
    // `no-store` keeps browsers from holding a copy, so a later showing asks again and meets the
    // link as it is then.
    return answerPicture(response, content, 'no-store');
  }
  // An id that did not unseal is read as the number of a stored picture, and looked up together
  // with this link's id.
  const picture = guest.store.notePictures.inShare(share.id, Number(id));
  return answerNotePicture(core.blobs, response, picture, 'no-store');
}

async function markupOf({ core, guest, request, share }: LinkVisit, { id }: Note) {
  const { keys, markupFiles, readers, store } = core;
  const asker = askerOf(guest.caller.uin, request);
  const pictureRoad = sharePath(share, { picture: '' });
  try {
    return await markupFiles.made((target) =>
      readers.read(
        asker,
        'noteMarkup',
        target,
        store.database.name,
        id,
        pictureRoad,
        keys.sealOf(share.key),
      ),
    );
  } catch (error) {
    // The article's opening tag is already out by now, so one unreadable note becomes a line of
    // text instead of breaking off the stream. Other errors still do that.
    if (error instanceof Unreadable) return ['<p>这篇笔记无法在网页中显示</p>'];
    throw error;
  }
}
