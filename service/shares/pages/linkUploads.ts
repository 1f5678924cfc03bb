import { resultCodes } from '@protocol';
import { may, requireFolder } from '../../commands/access';
import type { Actor } from '../../commands/command';
import { dropArea, type DeliveryPart } from '../../deliveries';
import { html, join, type Markup } from '../../site/html';
import { Refusal } from '../../refusal';
import type { Folder } from '../../store/folders';
import { linkAllows, requireUse } from '../linkLevels';
import { sharedAbove } from '../linkRule';
import { NOBODY, type ShareGate } from '../shareGate';
import { sharePath } from '../shareItem';
import type { LinkVisit } from './linkVisit';

/** Takes a file that a visitor announces, as long as the link lets them upload. */
export function takeUpload(
  visit: LinkVisit,
  gate: ShareGate,
  deliveries: DeliveryPart,
  folderKey: string,
): Promise<void> {
  const { share, guest } = visit;
  const { accounts, shares } = guest.store;
  const { uin } = guest.caller;
  const nameOf = (sender: string) => accounts.byUin(uin)?.nickname ?? sender;
  return deliveries.announce(visit, () => {
    const { password_version } = gate.find(share.key);
    if (password_version !== share.password_version) throw new Refusal(resultCodes.shareGone);
    return {
      folder: requireDropFolder(visit, folderKey),
      actor: makerOf(visit),
      giver: (sender) => (uin === share.maker ? undefined : nameOf(sender)),
      arrived(_file, sender) {
        if (uin !== share.maker) shares.noteVisitor(share.id, 'uploads', nameOf(sender));
      },
    };
  });
}

/** One of the link's folders, or one below them, that takes files now. */
export function requireDropFolder(visit: LinkVisit, key: string): Folder {
  const { store } = visit.guest;
  const share = store.shares.byKey(visit.share.key)!;
  requireUse(share, 'upload');
  const folder = requireFolder(makerOf(visit), 'add', key);
  if (!sharedAbove(store, share, folder)) throw new Refusal(resultCodes.folderGone);
  return folder;
}

/** Where visitors hand files in on the page of this folder, or on the link's own page. */
export function uploadArea(visit: LinkVisit, open?: Folder): Markup {
  const { share, guest } = visit;
  if (!linkAllows(share, 'upload')) return html``;
  const folder = open ?? onlyFolder(visit);
  if (!folder || !may(makerOf(visit), 'add', folder)) return html``;
  const address = sharePath(share, { upload: folder.key });
  return dropArea(address, guest.caller.uin === NOBODY);
}

/** The names of the folders among which a visitor chooses who sees nothing of their content. */
export function folderChoice({ share, guest }: LinkVisit): Markup {
  const folders = guest.store.shares
    .folders(share.id)
    .map(
      ({ key, name }) =>
        html`<a class="button" href="${sharePath(share, { dir: key })}"><bdi>${name}</bdi></a>`,
    );
  return html`<p class="quiet choice">请选择上传到哪个文件夹</p>
    <div class="stack">${join(folders)}</div>`;
}

function onlyFolder({ share, guest }: LinkVisit): Folder | undefined {
  const { shares } = guest.store;
  const { folders, files } = shares.countItems(share.id);
  return folders === 1 && files === 0 ? shares.folders(share.id)[0] : undefined;
}

/** Visitors add to the link's folders in its maker's name. */
function makerOf({ share, guest }: LinkVisit): Actor {
  return { ...guest, caller: { uin: share.maker, session: '', proof: {} } };
}
