import { resultCodes } from '@protocol';
import { findFile, findFolder, requireFile, requireFolder } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { Refusal } from '../refusal';
import { MOST_SHARED_ITEMS } from './ownerCommands';
import type { SharedItems } from './sharedItems';

/** A key that opens items to their own user alone, for a day. */
export const clipboardCommands: Commands = {
  ClipBoardTrans(context, { dir_list = [], file_list = [] }) {
    const count = dir_list.length + file_list.length;
    if (count === 0 || count > MOST_SHARED_ITEMS) throw new Refusal(resultCodes.badRequest);
    const trans_key = context.store.clipboards.add(context.account.uin, {
      folders: dir_list.map(({ dir_key }) => requireFolder(context, 'read', dir_key).key),
      files: file_list.map(({ file_id }) => requireFile(context, 'read', file_id).key),
    });
    return { trans_key };
  },
};

/** What is left of the items behind the key. Nothing when it is no key of this user's clipboard. */
export function clippedItems(context: CommandContext, key = ''): SharedItems | undefined {
  const clipping = context.store.clipboards.find(context.account.uin, key);
  if (!clipping) return undefined;
  const folders = clipping.folders.flatMap((each) => findFolder(context, 'read', each) ?? []);
  const files = clipping.files.flatMap((each) => findFile(context, 'read', each) ?? []);
  const total = folders.length + files.length;
  if (total === 0) throw new Refusal(resultCodes.fileGone);
  return { folders, files, total };
}
