import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Need } from '../rights';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { requireFolder, spaceOfHead } from './access';
import { resultOf } from './changes';
import type { CommandContext, Commands } from './command';
import { checkDepth } from './folders';
import { thumbnailAddresses } from './items';

const byTime = 1;
const everything = 1_000_000_000;

export const recycleBinCommands: Commands = {
  DiskRecycleList(context, request) {
    const { recycleBin } = context.store;
    recycleBin.clearEnded();
    const space = spaceOfHead(context, 'change').id;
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
      file_list: files.slice(0, wantedFiles).map((entry) => {
        const { thumb_url, https_url } = entry.thumb_key
          ? thumbnailAddresses(context, context.store.files.byKey(entry.key)!)
          : {};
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

  DiskRecycleDirFileBatchRestore(context, request) {
    const chosen = request.dst_pdir_key
      ? requireFolder(context, 'add', request.dst_pdir_key)
      : undefined;
    const { recycleBin, spaces } = context.store;
    const targetOf = (item: Folder | DriveFile) => {
      if (chosen && chosen.space !== item.space) throw new Refusal(resultCodes.otherSpace);
      const place =
        chosen ?? recycleBin.oldPlace(recycleBin.entryOf(item), spaces.byId(item.space)!);
      return requireFolder(context, 'add', place.key);
    };
    return {
      dir_list: (request.dir_list ?? []).map((item) => ({
        ...item,
        ...resultOf(context, () => {
          const folder = requireRecycledFolder(context, 'change', item.recycle_dir_key);
          const target = targetOf(folder);
          checkDepth(context, target, context.store.folders.height(folder.id));
          recycleBin.restoreFolder(folder, target);
        }),
      })),
      file_list: (request.file_list ?? []).map((item) => ({
        ...item,
        ...resultOf(context, () => {
          const file = requireRecycledFile(context, 'change', item.recycle_file_id);
          recycleBin.restoreFile(file, targetOf(file));
        }),
      })),
    };
  },

  DiskRecycleDirFileClear(context, request) {
    const { recycleBin } = context.store;
    return {
      dir_list: (request.dir_list ?? []).map(({ dir_key, dir_name }) => ({
        dir_key,
        dir_name,
        ...resultOf(context, () =>
          recycleBin.clear(requireRecycledFolder(context, 'manage', dir_key).recycled!),
        ),
      })),
      file_list: (request.file_list ?? []).map(({ file_id, filename }) => ({
        file_id,
        filename,
        ...resultOf(context, () =>
          recycleBin.clear(requireRecycledFile(context, 'manage', file_id).recycled!),
        ),
      })),
    };
  },

  DiskRecycleClear(context) {
    context.store.recycleBin.clearAll(spaceOfHead(context, 'manage').id);
    return {};
  },
};

/** Only what was deleted itself is an entry of the bin, not what lay in a deleted folder. */
function requireRecycledFolder(
  context: CommandContext,
  need: Need,
  key: string | undefined,
): Folder {
  const folder = key ? context.store.folders.byKey(key) : undefined;
  const isEntry = folder && folder.recycled !== null && folder.parent === null;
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
  const isEntry = file && file.recycled !== null && file.folder === null;
  if (!isEntry) throw new Refusal(resultCodes.recycleItemGone);
  context.rights.check(context.caller, need, file, resultCodes.recycleItemGone);
  return file;
}
