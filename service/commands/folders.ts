import { resultCodes, type DirListing, type DirListReqItem } from '../../protocol';
import { Refusal } from '../refusal';
import { ActivityAction } from '../store/activity';
import type { Folder, ItemOrder } from '../store/folders';
import { checkName } from '../store/names';
import { findFolder, owns, requireFolder } from './access';
import type { CommandContext, Commands } from './command';
import { dirItem, fileItem, placeIn } from './items';
import { deepestFolder } from './limits';

const mergeIntoExisting = 2;
const madeByUser = 1;
const topOfUpload = 2;
const foldersOnly = 1;

export const folderCommands: Commands = {
  DiskDirBatchList(context, request) {
    const wanted = request.dir_list ?? [];
    return { dir_list: wanted.map((entry) => listFolder(context, entry)) };
  },

  DiskDirCreate(context, request) {
    const parent = requireFolder(context, request.pdir_key);
    const name = request.dir_name ?? '';
    checkName(name);
    const taken = context.store.folders.inFolder(parent.id, name);
    if (taken && request.file_exist_option === mergeIntoExisting) return dirItem(context, taken);
    if (taken) throw new Refusal(resultCodes.folderNameTaken);
    checkDepth(context, parent, 1);
    const folder = context.store.folders.add(parent, name);
    const type = request.create_type ?? madeByUser;
    if (type === madeByUser || type === topOfUpload) {
      context.store.activity.add(context.account.uin, ActivityAction.made, { folder: folder.id });
    }
    return dirItem(context, folder);
  },

  DiskDirAttrModify(context, request) {
    const folder = requireFolder(context, request.dir_key);
    const name = request.dst_dir_name ?? '';
    checkName(name);
    if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
    const taken = context.store.folders.inFolder(folder.parent, name);
    if (taken && taken.id !== folder.id) throw new Refusal(resultCodes.folderNameTaken);
    if (name === folder.name) return {};
    context.store.folders.rename(folder.id, name);
    context.store.activity.add(context.account.uin, ActivityAction.renamed, { folder: folder.id });
    return {};
  },

  DiskDirQuery(context, request) {
    const size = context.store.folders.size(requireFolder(context, request.dir_key).id);
    return {
      total_dir_count: size.folders,
      total_file_count: size.files,
      total_file_size: size.bytes,
    };
  },

  LibDirPathGet(context, request) {
    const path = context.store.folders.path(requireFolder(context, request.dir_key));
    return { items: path.map((folder) => dirItem(context, folder)) };
  },

  LibGetDirDetail(context, request) {
    const { folders } = context.store;
    const found = (request.dir_list ?? []).flatMap((key) => findFolder(context, key) ?? []);
    return {
      dir_info_list: found.map((folder) => ({
        dir_key: folder.key,
        total_file_size: request.get_all
          ? folders.size(folder.id).bytes
          : folders.ownBytes(folder.id),
      })),
    };
  },
};

/** Refuses to put `levels` levels of folders into the parent when that goes too deep. */
export function checkDepth(context: CommandContext, parent: Folder, levels: number): void {
  const depth = context.store.folders.path(parent).length - 1;
  if (depth + levels > deepestFolder) throw new Refusal(resultCodes.tooDeep);
}

function listFolder(context: CommandContext, wanted: DirListReqItem): DirListing {
  const folder = findFolder(context, wanted.dir_key);
  if (!folder || !owns(context, folder.space)) {
    return { retcode: resultCodes.folderGone, dir_key: wanted.dir_key, finish_flag: true };
  }
  const { folders, files } = context.store;
  const withFiles = wanted.get_type !== foldersOnly;
  const folderCount = folders.count(folder.id);
  const fileCount = withFiles ? files.count(folder.id) : 0;
  const start = wanted.count ? (wanted.start ?? 0) : 0;
  const count = wanted.count || folderCount + fileCount;
  const order = orderOf(wanted.sort_field);
  const reverse = wanted.reverse_order ?? false;

  const listedFolders =
    start < folderCount ? folders.list(folder.id, order, reverse, start, count) : [];
  const place = placeIn(context, folder);
  const firstFile = Math.max(0, start - folderCount);
  const restCount = count - listedFolders.length;
  const listedFiles =
    restCount > 0 && firstFile < fileCount
      ? files.list(folder.id, order, reverse, firstFile, restCount)
      : [];
  return {
    retcode: resultCodes.done,
    dir_key: folder.key,
    pdir_key: place.parentKey,
    dir_list: listedFolders.map((listed) => dirItem(context, listed, place)),
    file_list: listedFiles.map((listed) => fileItem(context, listed, place)),
    total_dir_count: folderCount,
    total_file_count: fileCount,
    total_space: 0,
    finish_flag: start + count >= folderCount + fileCount,
    hide_dir_count: 0,
    hide_file_count: 0,
  };
}

function orderOf(sortField: number | undefined): ItemOrder {
  if (sortField === 1) return 'name';
  return sortField === 2 ? 'time' : 'none';
}
