/*
 * Answers folder listings by treating a folder's content as one row of positions, first the
 * folders and then the files. findPart turns a request into a range of that row, and listPart
 * reads the range into a record. A single short range is answered directly; longer or multiple
 * ones go through listFolders and listInParts, which yield between parts so that other requests
 * get their turn. Those parts are read from one snapshot, so positions cannot shift between them.
 */
import {
  encodeListingPart,
  joinListings,
  resultCodes,
  type DirListing,
  type DirListReqItem,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Steps } from '../store/commits';
import type { Folder, FolderSight, ItemOrder } from '../store/folders';
import { findFolder, may } from './access';
import { EncodedAnswer, type CommandContext, type SlowCommands } from './command';
import { dirItem, fileItem, placeIn } from './items';
import { MOST_ITEMS } from './limits';
import { PART_LENGTH, readInTurns } from './longAnswer';

const FOLDERS_ONLY = 1;
const USUAL_PAGE = 100;

export const listingCommands: SlowCommands = {
  async DiskDirBatchList(context, request) {
    const wanted = request.dir_list ?? [];
    // Only a lone request takes the short way. A lone folder that cannot be found goes on to
    // listFolders, which answers it with a folderGone entry instead of failing the command.
    const only = wanted.length === 1 ? findPart(context, wanted[0]) : undefined;
    if (only && only.end - only.start <= PART_LENGTH)
      return { dir_list: [listPart(context, only)] };
    const listings = await readInTurns(context, (reader) =>
      listFolders(reader, wanted, encodeListingPart),
    );
    return new EncodedAnswer(joinListings(listings));
  },
};

/** One page of a folder, never a long one. */
export function listPage(context: CommandContext, wanted: DirListReqItem): DirListing {
  // A count of 0 would mean the whole folder to findPart, so it becomes 100 here, and a count of
  // 5000 is cut to 1000.
  const count = Math.min(wanted.count || USUAL_PAGE, PART_LENGTH);
  const part = findPart(context, { ...wanted, count });
  if (!part) throw new Refusal(resultCodes.folderGone);
  return listPart(context, part);
}

/** The listings as records, for a command that wraps them in an answer of its own, and may add to each part. */
export async function readListings(
  context: CommandContext,
  wanted: DirListReqItem[],
  complete = (_reader: CommandContext, part: DirListing) => part,
): Promise<DirListing[]> {
  const listings = await readInTurns(context, (reader) =>
    listFolders(reader, wanted, (part) => complete(reader, part)),
  );
  // The last part supplies the common fields because its finish_flag tells whether the range
  // reached the end. There is at least one part, also for an empty or missing folder.
  return listings.map((parts) => ({
    ...parts.at(-1),
    dir_list: parts.flatMap((part) => part.dir_list ?? []),
    file_list: parts.flatMap((part) => part.file_list ?? []),
  }));
}

/** What is wanted of a folder, counted over its folders and then its files. */
interface FolderPart {
  folder: Folder;
  sight?: FolderSight;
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
  const sight = context.rights.sightIn(context.caller, folder);
  const folderCount = folders.count(folder.id, sight);
  const fileCount = wanted.get_type === FOLDERS_ONLY ? 0 : files.count(folder.id);
  const total = folderCount + fileCount;
  // A start without a count is ignored. With 3 folders and 10 files, start 2 and count 5 give the
  // range 2 to 7, while start 20 gives 20 to 20, which is empty and not negative.
  const start = wanted.count ? (wanted.start ?? 0) : 0;
  return {
    folder,
    sight,
    folderCount,
    fileCount,
    start,
    end: wanted.count ? Math.max(start, Math.min(total, start + wanted.count)) : total,
    order: orderOf(wanted.sort_field),
    reverse: wanted.reverse_order ?? false,
  };
}

/** The packed parts of each folder's listing. Several folders together must not be very long. */
function* listFolders<Packed>(
  context: CommandContext,
  wanted: DirListReqItem[],
  pack: (part: DirListing) => Packed,
): Steps<Packed[][]> {
  const listings: Packed[][] = [];
  let items = 0;
  for (const entry of wanted) {
    const part = findPart(context, entry);
    items += part ? part.end - part.start : 0;
    // The sum is checked before the entry is read, so a selection that is too long fails early.
    // One folder alone may exceed the limit.
    if (wanted.length > 1 && items > MOST_ITEMS) throw new Refusal(resultCodes.tooManyItems);
    const gone = { retcode: resultCodes.folderGone, dir_key: entry.dir_key, finish_flag: true };
    listings.push(part ? yield* listInParts(context, part, pack) : [pack(gone)]);
    yield;
  }
  return listings;
}

function* listInParts<Packed>(
  context: CommandContext,
  whole: FolderPart,
  pack: (part: DirListing) => Packed,
): Steps<Packed[]> {
  const parts: Packed[] = [];
  let { start } = whole;
  // The body runs once even for an empty range, so an empty folder still gives a record. A range
  // of 2500 entries gives parts of 1000, 1000 and 500.
  do {
    const end = Math.min(whole.end, start + PART_LENGTH);
    parts.push(pack(listPart(context, { ...whole, start, end })));
    start = end;
    yield;
  } while (start < whole.end);
  return parts;
}

function listPart(context: CommandContext, part: FolderPart): DirListing {
  const { folder, sight, folderCount, fileCount, start, end, order, reverse } = part;
  const { folders, files } = context.store;
  const place = placeIn(context, folder);
  const listedFolders =
    start < folderCount ? folders.list(folder.id, order, reverse, start, end - start, sight) : [];
  // With 3 folders, the range 2 to 7 takes the last folder and then 4 files from file 0; the range
  // 5 to 7 takes 2 files from file 2.
  const firstFile = Math.max(0, start - folderCount);
  const listedFiles =
    end > folderCount
      ? files.list(folder.id, order, reverse, firstFile, end - folderCount - firstFile)
      : [];
  // Folders that the caller may not read are dropped after the range is cut, so a page can hold
  // fewer entries than its range.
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
