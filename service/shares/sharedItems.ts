/*
 * Lists what a guest finds behind a link, either at its top or in one folder, as a single sequence
 * of folders and then files that pages cut through. Entries the guest may not read are dropped
 * after the page is cut, so a page can be shorter than asked.
 */
import { resultCodes } from '@protocol';
import { may } from '../commands/access';
import type { Actor } from '../commands/command';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { Share } from '../store/shares';

export interface SharedItems {
  folders: Folder[];
  files: DriveFile[];
  /** Of all pages. */
  total: number;
}

/** A page of a folder that the guest may read, or without one of the link's top: folders first. */
export function sharedItems(
  guest: Actor,
  share: Share,
  folder?: Folder,
  start = 0,
  count = Number.MAX_SAFE_INTEGER,
): SharedItems {
  if (share.kind === 'invitation') {
    throw new Refusal(resultCodes.notAllowed, '请在浏览器中打开共享组的邀请链接');
  }
  const { shares, folders, files } = guest.store;
  const sight = folder && guest.rights.sightIn(guest.caller, folder);
  const totals = folder
    ? { folders: folders.count(folder.id, sight), files: files.count(folder.id) }
    : shares.countItems(share.id);
  const ownFolders = folder
    ? folders.list(folder.id, 'name', false, start, count, sight)
    : shares.folders(share.id, start, count);
  // What the folders leave of the page goes to files. With 3 folders, a start of 2 and a count of
  // 5, one folder comes and files get [0, 4]; from a start of 5 they get [2, 5]. The unfiltered
  // folder count keeps neighbouring pages from overlapping.
  const rest = [Math.max(0, start - totals.folders), count - ownFolders.length] as const;
  const ownFiles = folder
    ? files.list(folder.id, 'name', false, ...rest)
    : shares.files(share.id, ...rest).filter((each) => may(guest, 'read', each));
  return {
    folders: ownFolders.filter((each) => may(guest, 'read', each)),
    files: ownFiles,
    total: totals.folders + totals.files,
  };
}

/** All that can be downloaded. Refuses a link of notes alone. */
export function requireSharedFiles(guest: Actor, share: Share): SharedItems {
  const items = sharedItems(guest, share);
  if (items.total === 0)
    throw new Refusal(resultCodes.notAllowed, '笔记不能下载，请在分享页面查看或保存');
  return items;
}
