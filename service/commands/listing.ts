import {
  encodeListingPart,
  joinListing,
  resultCodes,
  type DirListing,
  type DirListReqItem,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Folder, ItemOrder } from '../store/folders';
import { findFolder, may } from './access';
import { EncodedAnswer, type CommandContext, type SlowCommands } from './command';
import { dirItem, fileItem, placeIn } from './items';
import { mostItems } from './limits';
import { encodeInParts, partLength } from './longAnswer';

const foldersOnly = 1;

export const listingCommands: SlowCommands = {
  async DiskDirBatchList(context, request) {
    const wanted = request.dir_list ?? [];
    const only = wanted.length === 1 ? findPart(context, wanted[0]) : undefined;
    if (only && only.end - only.start > partLength) return listInParts(context, only);
    return context.store.transaction(() => ({ dir_list: listFolders(context, wanted) }));
  },
};

/** What is wanted of a folder, counted over its folders and then its files. */
interface FolderPart {
  folder: Folder;
  folderCount: number;
  fileCount: number;
  start: number;
  end: number;
  order: ItemOrder;
  reverse: boolean;
}

function findPart(context: CommandContext, wanted: DirListReqItem): FolderPart | undefined {
  const folder = findFolder(context, 'read', wanted.dir_key);
  if (!folder) return undefined;
  const { folders, files } = context.store;
  const folderCount = folders.count(folder.id);
  const fileCount = wanted.get_type === foldersOnly ? 0 : files.count(folder.id);
  const total = folderCount + fileCount;
  const start = wanted.count ? (wanted.start ?? 0) : 0;
  return {
    folder,
    folderCount,
    fileCount,
    start,
    end: wanted.count ? Math.max(start, Math.min(total, start + wanted.count)) : total,
    order: orderOf(wanted.sort_field),
    reverse: wanted.reverse_order ?? false,
  };
}

async function listInParts(context: CommandContext, part: FolderPart): Promise<EncodedAnswer> {
  let next = part.start;
  const parts = await encodeInParts(context, (reader) => {
    if (next >= part.end) return undefined;
    const start = next;
    next = Math.min(part.end, start + partLength);
    return encodeListingPart(listPart(reader, { ...part, start, end: next }));
  });
  return new EncodedAnswer(joinListing(parts));
}

/** Several folders are answered in one piece, so together they must not be very long. */
function listFolders(context: CommandContext, wanted: DirListReqItem[]): DirListing[] {
  let items = 0;
  return wanted.map((entry) => {
    const part = findPart(context, entry);
    if (!part)
      return { retcode: resultCodes.folderGone, dir_key: entry.dir_key, finish_flag: true };
    items += part.end - part.start;
    if (items > mostItems) throw new Refusal(resultCodes.tooManyItems);
    return listPart(context, part);
  });
}

function listPart(context: CommandContext, part: FolderPart): DirListing {
  const { folder, folderCount, fileCount, start, end, order, reverse } = part;
  const { folders, files } = context.store;
  const place = placeIn(context, folder);
  const listedFolders =
    start < folderCount ? folders.list(folder.id, order, reverse, start, end - start) : [];
  const firstFile = Math.max(0, start - folderCount);
  const listedFiles =
    end > folderCount
      ? files.list(folder.id, order, reverse, firstFile, end - folderCount - firstFile)
      : [];
  return {
    retcode: resultCodes.done,
    dir_key: folder.key,
    pdir_key: place.parentKey,
    dir_list: listedFolders
      .filter((listed) => may(context, 'read', listed))
      .map((listed) => dirItem(context, listed, place)),
    file_list: listedFiles.map((listed) => fileItem(context, listed, place)),
    total_dir_count: folderCount,
    total_file_count: fileCount,
    total_space: 0,
    finish_flag: end >= folderCount + fileCount,
    hide_dir_count: 0,
    hide_file_count: 0,
  };
}

function orderOf(sortField: number | undefined): ItemOrder {
  if (sortField === 1) return 'name';
  return sortField === 2 ? 'time' : 'none';
}
