/*
 * Brings entries of the recycle bin back and clears them, singly or for a whole space. The batch
 * commands pass folders first and then files through `withResults`, which answers every item with
 * its own outcome. Each item is first looked up as an entry that is still kept, with the right the
 * command needs, and only then changed. Clearing marks entries within the command; their freeing
 * is put off until after its commit.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Item, Need } from '../rights';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { requireFolder, spaceOfHead } from './access';
import { resultOf } from './changes';
import type { CommandContext, Commands } from './command';
import { checkDepth } from './folders';
import { checkRoom } from './room';

export const recycleBinCommands = {
  *DiskRecycleDirFileBatchRestore(context, request) {
    const { recycleBin, spaces, folders } = context.store;
    const { dst_pdir_key: chosen } = request;
    // Stands outside `withResults`, so a bad target refuses the whole command before any item is
    // touched.
    if (chosen) requireFolder(context, 'add', chosen);
    const targetOf = (item: Item) => {
      // Without a chosen folder the item goes back to the place its entry remembers, and the
      // caller needs the right to add there as well.
      const key =
        chosen || recycleBin.oldPlace(recycleBin.entryOf(item), spaces.byId(item.space)!).key;
      const target = requireFolder(context, 'add', key);
      if (target.space !== item.space) throw new Refusal(resultCodes.otherSpace);
      // The item comes directly into the folder but isn't new to the space, hence 1 and 0: with 0
      // made, `checkRoom` skips the limit of the space and tests only that of the folder.
      checkRoom(context.store, target, 1, 0);
      return target;
    };
    return {
      dir_list: yield* withResults(context, request.dir_list, ({ recycle_dir_key: key }) => {
        const folder = requireRecycledFolder(context, 'change', key);
        const target = targetOf(folder);
        // A folder brings all its levels along, so its height counts; a file needs no such check.
        checkDepth(context, target, folders.height(folder.id));
        context.rights.record(context.caller, { action: 'restored', item: folder, target });
        context.rights.beforeMove(context.caller, folder, target);
        // Remembered for a repetition: if the folder has been recycled or moved to another space
        // by then, the kept answer no longer holds and the restoring is done anew.
        context.results?.noteBrought(folder);
        return recycleBin.restoreFolder(folder, target);
      }),
      file_list: yield* withResults(context, request.file_list, ({ recycle_file_id: key }) => {
        const file = requireRecycledFile(context, 'change', key);
        const target = targetOf(file);
        context.rights.record(context.caller, { action: 'restored', item: file, target });
        context.rights.beforeMove(context.caller, file, target);
        context.results?.noteBrought(file);
        recycleBin.restoreFile(file, target);
      }),
    };
  },

  *DiskRecycleDirFileClear(context, request) {
    const { recycleBin } = context.store;
    const spaces = new Set<number>();
    const clear = (item: Item) => {
      context.rights.record(context.caller, { action: 'cleared', item });
      // Never null here: both callers pass an item that `isKept` has accepted.
      recycleBin.clear(item.recycled!);
      spaces.add(item.space);
    };
    const results = {
      dir_list: yield* withResults(context, request.dir_list, ({ dir_key }) =>
        clear(requireRecycledFolder(context, 'manage', dir_key)),
      ),
      file_list: yield* withResults(context, request.file_list, ({ file_id }) =>
        clear(requireRecycledFile(context, 'manage', file_id)),
      ),
    };
    // Has to follow both lists, since `clear` fills the set while they run. Ten items of one space
    // lead to one freeing.
    freeAfterwards(context, spaces);
    return results;
  },

  *DiskRecycleClear(context, { latest_dtime }) {
    const { folders, recycleBin } = context.store;
    const space = spaceOfHead(context, 'manage');
    const top = folders.byId(space.top_folder)!;
    // The top folder stands for the whole bin in the record, in place of one record for each
    // entry.
    context.rights.record(context.caller, { action: 'cleared', item: top });
    yield* recycleBin.clearAll(space.id, latest_dtime);
    freeAfterwards(context, [space.id]);
    return {};
  },
} satisfies Commands;

/** Frees what the command has cleared in these spaces: that is gone for its users already. */
export function freeAfterwards(context: CommandContext, spaces: Iterable<number>): void {
  const { commits, recycleBin } = context.store;
  for (const space of spaces) context.afterCommit(() => commits.begin(recycleBin.free(space)));
}

function* withResults<Named>(
  context: CommandContext,
  items: Named[] | undefined,
  change: (item: Named) => Steps | void,
): Steps<Named[]> {
  const results = [];
  for (const item of items ?? []) {
    // The item's own fields are repeated in its result, so the client can match them. `change` is
    // called inside the function given to `resultOf`, so that a refusal thrown by a lookup arises
    // there and not in this loop.
    results.push({ ...item, ...(yield* resultOf(context, () => change(item))) });
  }
  return results;
}

function isKept(context: CommandContext, item: Item): boolean {
  // A cleared entry can still be found until it is freed, so being recycled isn't enough: the
  // state has to be asked too.
  return item.recycled !== null && context.store.recycleBin.entryOf(item).state === 'kept';
}

/** Only what was deleted itself is an entry of the bin, not what lay in a deleted folder. */
function requireRecycledFolder(
  context: CommandContext,
  need: Need,
  key: string | undefined,
): Folder {
  const folder = key ? context.store.folders.byKey(key) : undefined;
  // What lay in a deleted folder still has its parent. A top folder has none either, but it isn't
  // recycled, so `isKept` rules it out.
  const isEntry = folder?.parent === null && isKept(context, folder);
  if (!isEntry) throw new Refusal(resultCodes.recycleItemGone);
  // Refuses with the same code as for a missing entry, so the answer doesn't tell a caller without
  // the right that the item exists.
  context.rights.check(context.caller, need, folder, resultCodes.recycleItemGone);
  return folder;
}

function requireRecycledFile(
  context: CommandContext,
  need: Need,
  id: string | undefined,
): DriveFile {
  const file = id ? context.store.files.byKey(id) : undefined;
  const isEntry = file?.folder === null && isKept(context, file);
  if (!isEntry) throw new Refusal(resultCodes.recycleItemGone);
  context.rights.check(context.caller, need, file, resultCodes.recycleItemGone);
  return file;
}
