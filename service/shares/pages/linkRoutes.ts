/*
 * Routes a request for a link to the page that its query names. letIn comes first and yields the
 * share and the guest that the pages work with; an invitation then goes to its own page, and a
 * request without a known wish to the list of items. Downloading, saving and opening in the client
 * run with the guest that byTaker swaps in. A Refusal thrown on the way becomes a notice, while
 * other errors pass through.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { Library } from '@base/fileKinds';
import { resultCodes } from '@protocol';
import { askerOf } from '../../asker';
import { requireFile, requireFolder } from '../../commands/access';
import type { DeliveryPart } from '../../deliveries';
import { FairTurns } from '../../fairTurns';
import { html } from '../../site/html';
import { Refusal } from '../../refusal';
import { carryOutOnce } from '../../site/carryOutOnce';
import { showOutcome } from '../../site/layout';
import { forMembers } from '../../site/member';
import { sendOn, type Routes, type Visit } from '../../site/visit';
import type { Folder } from '../../store/folders';
import { showDocument, showPicture } from '../../viewer';
import { linkAllows } from '../linkLevels';
import { SAVED, type Saving } from '../saving';
import { sharedItems } from '../sharedItems';
import { NOBODY, taking, type ShareGate } from '../shareGate';
import { sharePath } from '../shareItem';
import { pictureAddress, showItems } from './itemsPage';
import { sendItems } from './linkDownloads';
import { requireDropFolder, takeUpload } from './linkUploads';
import { letIn, type LinkVisit } from './linkVisit';
import { sendNotePicture } from './sharedNotes';

/** A long page takes a while to write, so everybody else has their turn between two of them. */
const turns = new FairTurns(2);

type Page = (visit: LinkVisit, value: string) => void | Promise<void>;

/** The page of a link that invites into the shared group with this top folder. */
export type InvitationPage = (visit: Visit, top: Folder, inviter: number) => Promise<void>;

/** `/s/<key>`: a link in anybody's browser. The query says what is wanted of it. */
export function linkRoutes(
  gate: ShareGate,
  saving: Saving,
  deliveries: DeliveryPart,
  showInvitation: InvitationPage,
): Routes {
  // The order decides when a query has several of these names: the first one listed here wins.
  const pages: Record<string, Page> = {
    dir: openFolder,
    view: viewFile,
    picture: sendNotePicture,
    download: (visit, key) => sendItems(byTaker(visit), key),
    upload: (visit, key) => takeUpload(visit, gate, deliveries, key),
    client: (visit, key) => openInClient(byTaker(visit), key),
    // byTaker runs before the sign-in check, and its visit is the one that startSaving gets,
    // whatever forMembers passes on.
    save: (visit) => forMembers(() => startSaving(byTaker(visit), saving))(visit),
    saving: (visit, key) => showSaving(visit, saving, key),
  };

  async function route(visit: Visit): Promise<void> {
    const query = visit.url.searchParams;
    try {
      const admitted = await letIn(visit, gate);
      // letIn has answered already, so going on would write a second response.
      if (!admitted) return;
      const { share, guest } = admitted;
      // The turn itself only waits for the event loop to come round once; the page is built after
      // it, outside the queue.
      await turns.run(askerOf(guest.caller.uin, visit.request), () => nextTurn());
      // Checked before the query, so none of the pages above can be reached through an invitation.
      if (share.kind === 'invitation') {
        // Awaited here, because a promise returned as it is would reject outside this try.
        return await showInvitation(visit, guest.store.shares.folders(share.id)[0], share.maker);
      }
      // Presence counts, not the value: `?download=` asks for the whole link.
      const wish = Object.keys(pages).find((name) => query.has(name));
      await (wish ? pages[wish](admitted, query.get(wish)!) : showItems(admitted));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const status = error.code === resultCodes.noSpaceLeft ? 409 : 404;
      showOutcome(visit, { status, mark: 'alert', text: error.message });
    }
  }

  return { 'GET /s/*': route, 'POST /s/*': route };
}

/**
 * Makes a copy, so the admitted visit keeps its own guest.
 */
function byTaker(visit: LinkVisit): LinkVisit {
  return { ...visit, guest: taking(visit.guest, visit.share) };
}

function openFolder(visit: LinkVisit, key: string): void | Promise<void> {
  // Where the content is hidden, the folder must be one that takes uploads, and showItems then
  // offers just that.
  const isSeen = linkAllows(visit.share, 'view');
  return showItems(
    visit,
    isSeen ? requireFolder(visit.guest, 'read', key) : requireDropFolder(visit, key),
  );
}

/** Without a key, the link's first one. */
function viewFile(visit: LinkVisit, key: string): void | Promise<void> {
  const { core, guest, share } = visit;
  // A link with only folders has no first file, and its list is shown instead.
  const file = key ? requireFile(guest, 'read', key) : sharedItems(guest, share).files.at(0);
  if (!file) return showItems(visit);
  const shown = {
    ...visit,
    isOnlyShown: !linkAllows(share, 'download'),
    watermark: guest.store.teams.linkWatermark(share.space, share.maker),
  };
  return file.library === Library.pictures
    ? showPicture(shown, file.name, pictureAddress(visit, file))
    : showDocument(core, askerOf(guest.caller.uin, visit.request), shown, file);
}

/** Downloads everything, or plays the file. The client learns a password only through the account. */
function openInClient(visit: LinkVisit, fileKey: string): void | Promise<void> {
  const { share, guest } = visit;
  const open = (query: Record<string, string>) =>
    sendOn(visit, `/open_client?${new URLSearchParams(query)}`);
  if (fileKey) {
    const { key: fileId, folder } = requireFile(guest, 'read', fileKey);
    // The client is given the key of the folder that holds the file too, so the file must lie in
    // one.
    const pDirKey = guest.store.folders.byId(folder!)!.key;
    return open({ method: 'playVideo', shareKey: share.key, pDirKey, fileId });
  }
  const download = () => open({ method: 'download', share_key: share.key });
  // Only a link with a password, opened by somebody not signed in, takes the way through the
  // sign-in.
  return share.sealed_password && guest.caller.uin === NOBODY
    ? forMembers(download)(visit)
    : download();
}

/** Only a form changes the drive, so who comes back from signing in confirms once more. */
async function startSaving(visit: LinkVisit, saving: Saving): Promise<void> {
  const { share, guest, request } = visit;
  const { store, caller } = guest;
  // A GET changes nothing: it shows a form that posts to the same address, with `save` still in
  // the query.
  if (request.method !== 'POST') {
    const next = html`<form class="stack block" method="post">
      <button class="primary">保存到Zyvo</button>
    </form>`;
    return showOutcome(visit, { status: 200, mark: 'busy', text: share.name, next });
  }
  const drive = store.transaction(() => store.spaces.driveOf(caller.uin));
  const top = store.folders.byId(drive.top_folder)!;
  // The generator's result is the address of the progress page, so the browser ends up there and
  // not on the form's own answer.
  const next = await carryOutOnce(visit, guest, function* () {
    const key = yield* saving.start(guest, share, top.key);
    return sharePath(share, { saving: key });
  });
  sendOn(visit, next);
}

async function showSaving(visit: LinkVisit, saving: Saving, key: string): Promise<void> {
  const percent = await saving.progress(visit.guest.caller, key);
  if (percent < SAVED) {
    // The address holds the key of the saving, so reloading every second asks for the same
    // progress until SAVED is reached.
    visit.response.setHeader('refresh', '1');
    return showOutcome(visit, { status: 200, mark: 'busy', text: `正在保存 ${percent}%` });
  }
  const hasNotes = visit.guest.store.notes.ofShare(visit.share.id).length > 0;
  const next = html`${hasNotes ? html`<p class="quiet">笔记已存入客户端的“笔记”</p>` : ''}
    <a class="button primary" href="/disk">查看我的文件</a>
    <a class="button" href="${sharePath(visit.share)}">返回分享</a>`;
  showOutcome(visit, { status: 200, mark: 'done', text: '转存成功', next });
}
