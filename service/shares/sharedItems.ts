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
  const { shares, folders, files } = guest.store;
  const hidden = folder ? guest.rights.hiddenIn(guest.caller, folder) : [];
  const totals = folder
    ? { folders: folders.count(folder.id) - hidden.length, files: files.count(folder.id) }
    : shares.countItems(share.id);
  const ownFolders = folder
    ? folders.list(folder.id, 'name', false, start, count, hidden)
    : shares.folders(share.id, start, count);
  const rest = [Math.max(0, start - totals.folders), count - ownFolders.length] as const;
  return {
    folders: ownFolders.filter((each) => may(guest, 'read', each)),
    files: folder ? files.list(folder.id, 'name', false, ...rest) : shares.files(share.id, ...rest),
    total: totals.folders + totals.files,
  };
}

/** All that can be saved or downloaded. Refuses a link of notes alone. */
export function requireSharedFiles(guest: Actor, share: Share): SharedItems {
  const items = sharedItems(guest, share);
  if (items.total === 0) throw new Refusal(resultCodes.notAllowed, '笔记只能在分享页面查看');
  return items;
}
