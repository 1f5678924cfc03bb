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
import { mapInSteps } from './inSteps';
import { thumbnailAddresses } from './items';
import { checkRoom } from './room';

const byTime = 1;
const everything = 1_000_000_000;

export const recycleBinCommands: Commands = {
  *DiskRecycleList(context, request) {
    const { recycleBin } = context.store;
    const space = spaceOfHead(context, 'change').id;
    yield* recycleBin.clearEnded(space);
    const order = request.sort_field === byTime ? 'time' : 'name';
    const reverse = request.reverse_order ?? false;
    const start = request.start ?? 0;
    const count = request.count || everything;
    const folderCount = recycleBin.countFolders(space);

    const folders = recycleBin.listFolders(space, order, reverse, start, count);
    const firstFile = Math.max(0, start - folderCount);
    const wantedFiles = count - folders.length;
    // One more than wanted tells whether anything follows.
    const files = recycleBin.listFiles(space, order, reverse, firstFile, wantedFiles + 1);
    const isLast = start + folders.length >= folderCount && files.length <= wantedFiles;
    return {
      dir_list: folders.map((entry) => ({
        dir_key: entry.key,
        dir_name: entry.name,
        dir_dtime: entry.deleted,
        dir_ttl: entry.expires,
        space: entry.size,
      })),
      file_list: yield* mapInSteps(files.slice(0, wantedFiles), (entry) => {
        const picture = entry.thumb_key && context.store.files.byKey(entry.key);
        const { thumb_url, https_url } = picture ? thumbnailAddresses(context, picture) : {};
        return {
          file_id: entry.key,
          filename: entry.name,
          file_size: entry.size,
          file_dtime: entry.deleted,
          file_ttl: entry.expires,
          abstract_url: thumb_url,
          https_url,
        };
      }),
      finish_flag: isLast,
    };
  },

  *DiskRecycleDirFileBatchRestore(context, request) {
    const { recycleBin, spaces, folders } = context.store;
    const { dst_pdir_key: chosen } = request;
    if (chosen) requireFolder(context, 'add', chosen);
    const targetOf = (item: Item) => {
      const key =
        chosen || recycleBin.oldPlace(recycleBin.entryOf(item), spaces.byId(item.space)!).key;
      const target = requireFolder(context, 'add', key);
      if (target.space !== item.space) throw new Refusal(resultCodes.otherSpace);
      checkRoom(context.store, target, 1, 0);
      return target;
    };
    return {
      dir_list: yield* withResults(context, request.dir_list, ({ recycle_dir_key: key }) => {
        const folder = requireRecycledFolder(context, 'change', key);
        const target = targetOf(folder);
        checkDepth(context, target, folders.height(folder.id));
        context.rights.record(context.caller, { action: 'restored', item: folder });
        return recycleBin.restoreFolder(folder, target);
      }),
      file_list: yield* withResults(context, request.file_list, ({ recycle_file_id: key }) => {
        const file = requireRecycledFile(context, 'change', key);
        context.rights.record(context.caller, { action: 'restored', item: file });
        recycleBin.restoreFile(file, targetOf(file));
      }),
    };
  },

  *DiskRecycleDirFileClear(context, request) {
    const { recycleBin } = context.store;
    return {
      dir_list: yield* withResults(context, request.dir_list, ({ dir_key }) =>
        recycleBin.clear(requireRecycledFolder(context, 'manage', dir_key).recycled!),
      ),
      file_list: yield* withResults(context, request.file_list, ({ file_id }) =>
        recycleBin.clear(requireRecycledFile(context, 'manage', file_id).recycled!),
      ),
    };
  },

  *DiskRecycleClear(context) {
    yield* context.store.recycleBin.clearAll(spaceOfHead(context, 'manage').id);
    return {};
  },
};

function* withResults<Named>(
  context: CommandContext,
  items: Named[] | undefined,
  change: (item: Named) => Steps | void,
): Steps<Named[]> {
  const results = [];
  for (const item of items ?? []) {
    results.push({ ...item, ...(yield* resultOf(context, () => change(item))) });
  }
  return results;
}

function isKept(context: CommandContext, item: Item): boolean {
  return item.recycled !== null && context.store.recycleBin.entryOf(item).state === 'kept';
}

/** Only what was deleted itself is an entry of the bin, not what lay in a deleted folder. */
function requireRecycledFolder(
  context: CommandContext,
  need: Need,
  key: string | undefined,
): Folder {
  const folder = key ? context.store.folders.byKey(key) : undefined;
  const isEntry = folder?.parent === null && isKept(context, folder);
  if (!isEntry) throw new Refusal(resultCodes.recycleItemGone);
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
