/*
 * Renders the listing of a link, or of one folder in it, with the actions that the link's level
 * permits. showItems has three outcomes: a link without 'view' gets only an upload area or a
 * choice of folders, a first page with notes is sent as a long page with the notes streamed in,
 * and anything else is one plain page. The helpers build the markup from the same LinkVisit.
 * Folder, view and download addresses lead back to the link's own route, where the query decides
 * what happens next.
 */
import { Readable } from 'node:stream';
import { Library } from '@base/fileKinds';
import { may } from '../../commands/access';
import { dropPage } from '../../deliveries';
import { html, join, LATER, type Markup } from '../../site/html';
import { isFile, type Item } from '../../rights';
import { avatar } from '../../site/avatar';
import { fileRow, fileTable, pageTurner } from '../../site/fileTable';
import { howToKeepDownloads } from '../../site/keepDownloads';
import { showLongPage, showPage } from '../../site/layout';
import type { DriveFile } from '../../store/files';
import { isPlayed } from '../../viewer';
import type { Folder } from '../../store/folders';
import { extensionOf } from '../../store/libraries';
import { sharedItems } from '../sharedItems';
import { linkAllows } from '../linkLevels';
import { ADMITTED_FOR } from '../shareGate';
import { sharePath } from '../shareItem';
import { downloadAddress } from './linkDownloads';
import { linkStyle } from './linkStyle';
import { folderChoice, uploadArea } from './linkUploads';
import type { LinkVisit } from './linkVisit';
import { noteStyle, sharedNotes } from './sharedNotes';

const PAGE_LENGTH = 200;
/**
 * Extensions that faceOf sends to the viewer even where the link forbids downloading.
 */
const VIEWED_KINDS = ['pdf', 'docx', 'xlsx', 'pptx', 'txt', 'md'];

/** The top of a link, or one of its folders. */
export function showItems(visit: LinkVisit, folder?: Folder): void | Promise<void> {
  const { share, guest, url } = visit;
  const upload = uploadArea(visit, folder);
  const manner = {
    style: linkStyle + noteStyle + dropPage.style,
    script: upload.text ? dropPage.script : undefined,
  };
  // This returns before sharedItems is asked, so the content stays out of the page. A link with
  // two folders and none open has an empty upload area, and the visitor chooses a folder instead.
  if (!linkAllows(share, 'view')) {
    const body = html`${head(visit)} ${upload.text ? upload : folderChoice(visit)}`;
    return showPage(visit, folder?.name ?? share.name, body, manner);
  }
  // A missing page gives 0 and "abc" gives NaN, and both become 1; "-3" is raised to 1 and "2.7"
  // cut to 2. The upper bound keeps even "Infinity" from reaching the offset below.
  const page = Math.min(1e6, Math.max(1, Math.trunc(Number(url.searchParams.get('page'))) || 1));
  // Page 3 starts at offset 400.
  const start = (page - 1) * PAGE_LENGTH;
  const { folders, files, total } = sharedItems(guest, share, folder, start, PAGE_LENGTH);
  const hasNotes = !folder && page === 1 && guest.store.notes.ofShare(share.id).length > 0;
  // The notes are handed on as a stream instead of being joined into the body first.
  const showWithNotes = (body: Markup) => {
    const notes = Readable.from(sharedNotes(visit));
    return showLongPage(visit, share.name, html`${body} ${LATER}`, notes, manner);
  };
  // A link that holds nothing but notes gets neither table nor download buttons, just the button
  // for saving.
  if (total === 0 && hasNotes) return showWithNotes(head(visit, saveButton(visit)));
  // The hint appears only at the top of the link, when no upload area is shown there but folders
  // are listed that could be opened for it.
  const takesBelow = !folder && !upload.text && folders.length > 0 && linkAllows(share, 'upload');
  const rows = [...folders, ...files].map((item) => itemRow(visit, item));
  // At the top of the link the spread adds nothing, so the address carries only the page; inside a
  // folder it keeps `dir` as well.
  const addressOf = (to: number) =>
    sharePath(share, { ...(folder && { dir: folder.key }), page: String(to) });
  // Stays undefined when the single item is a folder, and downloadAddress then points to the whole
  // link.
  const only = !folder && total === 1 ? files[0] : undefined;
  const body = html`${head(visit, fileActions(visit, hasNotes, only))}
  ${folder ? path(visit, folder) : ''} ${upload}
  ${takesBelow ? html`<p class="quiet choice">打开文件夹，即可上传文件到其中</p>` : ''}
  ${fileTable(rows)} ${linkAllows(share, 'download') ? howToKeepDownloads(visit) : ''}
  ${pageTurner(total, page, PAGE_LENGTH, addressOf)}`;
  return hasNotes ? showWithNotes(body) : showPage(visit, share.name, body, manner);
}

function head({ share, guest }: LinkVisit, actions = html``): Markup {
  const { nickname } = guest.store.accounts.byUin(share.maker)!;
  // The save button submits this form, and it has to be a POST: startSaving answers other methods
  // with a confirmation only. The links among the actions are unaffected by it.
  const form = html`<form class="row" method="post" action="${sharePath(share, { save: '' })}">
    ${actions}
  </form>`;
  // Empty actions, as for the maker of a link with only notes, leave the form out altogether.
  return html`<div class="row sharer">
    ${avatar(nickname)}
    <div>
      <h1><bdi>${share.name}</bdi></h1>
      <p class="quiet"><bdi>${nickname}</bdi>分享于 ${dayOf(share.created)}</p>
    </div>
    ${actions.text && linkAllows(share, 'download') ? form : ''}
  </div>`;
}

function saveButton({ share, guest }: LinkVisit): Markup {
  return guest.caller.uin === share.maker ? html`` : html`<button>保存到Zyvo</button>`;
}

/** Notes can be saved, but not downloaded. */
function fileActions(visit: LinkVisit, hasNotes: boolean, only?: DriveFile): Markup {
  const { share } = visit;
  return html`<a class="button on-computer" href="${sharePath(share, { client: '' })}"
      >用客户端下载</a
    >
    ${saveButton(visit)}
    <a class="button primary" href="${downloadAddress(share, only)}"
      >${hasNotes ? '下载全部文件' : '下载全部'}</a
    >`;
}

/** The folders above the shared one stay unnamed. */
function path({ share, guest }: LinkVisit, folder: Folder): Markup {
  // The last entry is the open folder, named separately as the current page. With Private / Trip /
  // Day 1, where Trip is shared and Day 1 open, the cut leaves Private and Trip, and the guest's
  // rights then leave Trip.
  const above = guest.store.folders
    .path(folder)
    .slice(0, -1)
    .filter((each) => may(guest, 'read', each))
    .map(({ key, name }) => step(sharePath(share, { dir: key }), name));
  return html`<nav class="row path" aria-label="路径">
    ${step(sharePath(share), '全部文件')} ${join(above)}
    <bdi aria-current="page">${folder.name}</bdi>
  </nav>`;
}

function step(address: string, name: string): Markup {
  return html`<a class="quiet" href="${address}"><bdi>${name}</bdi></a>`;
}

function itemRow(visit: LinkVisit, item: Item): Markup {
  const { share } = visit;
  const download = downloadAddress(share, item);
  const isTaken = linkAllows(share, 'download');
  const playHere = html`<a
    class="on-phone"
    href="${sharePath(share, { view: item.key })}"
    aria-label="播放 ${item.name}"
    >播放</a
  >`;
  const play = html`<a
      class="on-computer"
      href="${sharePath(share, { client: item.key })}"
      aria-label="用客户端播放 ${item.name}"
      >播放</a
    >
    ${isPlayed(item.name) ? playHere : ''}`;
  // Videos get a button for the client on computers, and one for phones only if the browser can
  // play the file.
  const actions = html`${isFile(item) && item.library === Library.videos ? play : ''}
    <a href="${download}" aria-label="下载 ${item.name}">下载</a>`;
  // Without 'download', faceOf gets no download address and the row gets no actions, so the row
  // offers no way to download.
  return fileRow(item, {
    ...(isFile(item)
      ? faceOf(visit, item, isTaken ? download : undefined)
      : { address: sharePath(share, { dir: item.key }) }),
    actions: isTaken ? actions : undefined,
  });
}

/** What can't be looked at is downloaded, where the link allows it. */
function faceOf(visit: LinkVisit, file: DriveFile, download?: string) {
  const view = sharePath(visit.share, { view: file.key });
  // Playing counts as downloading here: without a download address, a film is not linked to the
  // viewer.
  const isFilm = Boolean(download) && isPlayed(file.name);
  if (!file.thumb_key) {
    // On a link without 'download', a pdf still opens in the viewer, while a zip gets no address
    // at all.
    const isViewed = isFilm || VIEWED_KINDS.includes(extensionOf(file.name));
    return { address: isViewed ? view : download };
  }
  // With a thumbnail, the extension no longer matters: pictures open in the viewer even without
  // 'download', other files only if they are playable and downloadable.
  return {
    address: isFilm || file.library === Library.pictures ? view : download,
    thumbnail: `${pictureAddress(visit, file)}?size=128`,
  };
}

/** Of the picture itself, or of the largest copy that the link shows. */
export function pictureAddress({ core, guest }: LinkVisit, file: DriveFile): string {
  return `/thumb/${core.keys.create(guest.caller, file, core.now() + ADMITTED_FOR, true)}`;
}

function dayOf(time: number): string {
  // The Swedish locale writes dates as 2024-03-05, in the server's time zone.
  return new Date(time).toLocaleDateString('sv');
}
