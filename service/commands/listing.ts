import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  encodeListingPiece,
  joinListing,
  resultCodes,
  type DirListing,
  type DirListReqItem,
} from '../../protocol';
import type { ItemOrder } from '../store/folders';
import { findFolder } from './access';
import { EncodedAnswer, type CommandContext, type SlowCommands } from './command';
import { dirItem, fileItem, placeIn } from './items';

const foldersOnly = 1;

/** Entries that are listed in one go; other requests have their turn before the next ones. */
const pieceLength = 2000;

export const listingCommands: SlowCommands = {
  async DiskDirBatchList(context, request) {
    const wanted = request.dir_list ?? [];
    const last = wanted.length === 1 ? lastEntry(context, wanted[0]) : 0;
    if (last > pieceLength) return listInPieces(context, wanted[0], last);
    return context.store.transaction(() => ({
      dir_list: wanted.map((entry) => listFolder(context, entry)),
    }));
  },
};

/** Where the wanted part of a folder ends, counted in its folders and files. */
function lastEntry(context: CommandContext, wanted: DirListReqItem): number {
  const folder = findFolder(context, wanted.dir_key);
  if (!folder) return 0;
  const { folders, files } = context.store;
  const end = folders.count(folder.id) + files.count(folder.id);
  return wanted.count ? Math.min(end, (wanted.start ?? 0) + wanted.count) : end;
}

/** All pieces show the folder at one moment, whatever changes in the meantime. */
async function listInPieces(
  context: CommandContext,
  wanted: DirListReqItem,
  last: number,
): Promise<EncodedAnswer> {
  const store = context.store.snapshot();
  try {
    const reader = { ...context, store };
    const pieces: Uint8Array[] = [];
    const first = wanted.count ? (wanted.start ?? 0) : 0;
    for (let start = first; start < last; start += pieceLength) {
      const count = Math.min(pieceLength, last - start);
      pieces.push(encodeListingPiece(listFolder(reader, { ...wanted, start, count })));
      await nextTurn();
    }
    return new EncodedAnswer(joinListing(pieces));
  } finally {
    store.close();
  }
}

function listFolder(context: CommandContext, wanted: DirListReqItem): DirListing {
  const folder = findFolder(context, wanted.dir_key);
  if (!folder) {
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
