/*
 * Lists one page of a space's recycle bin, treating folders and files as a single sequence with
 * the folders in front. Entries whose time has ended are cleared in a commit before the page is
 * read in turns by a generator. What the caller may not see is worked out first and left out of
 * lists and counts alike, so that offsets and totals fit together.
 */
import type { DiskRecycleListMsgReq, DiskRecycleListMsgRsp } from '@protocol';
import type { Item } from '../rights';
import type { Steps } from '../store/commits';
import type { RecycledFile } from '../store/recycleBin';
import type { Space } from '../store/spaces';
import { may, spaceOfHead } from './access';
import type { CommandContext, SlowCommands } from './command';
import { mapInSteps } from './inSteps';
import { thumbnailAddresses } from './items';
import { readInTurns } from './longAnswer';

const BY_TIME = 1;
const EVERYTHING = 1_000_000_000;

export const recycleBinListingCommands: SlowCommands = {
  DiskRecycleList: listRecycleBin,
};

export async function listRecycleBin(
  context: CommandContext,
  request: DiskRecycleListMsgReq,
): Promise<DiskRecycleListMsgRsp> {
  const { commits, recycleBin } = context.store;
  const space = spaceOfHead(context, 'read');
  // The clearing is awaited, so that the page no longer shows ended entries. Freeing them may take
  // longer and is only begun.
  if (await commits.run(() => recycleBin.clearEnded(space.id)))
    commits.begin(recycleBin.free(space.id));
  // Taken before the page is read: a change that slips in during the reading then counts as newer
  // than this mark. A mark taken afterwards would hide it from the client.
  const change_mark = context.store.changes.markOf(space.id);
  const page = await readInTurns(context, (reader) => listEntries(reader, space, request));
  return { ...page, change_mark };
}

function* listEntries(
  context: CommandContext,
  { id: space, top_folder }: Space,
  request: DiskRecycleListMsgReq,
): Steps<DiskRecycleListMsgRsp> {
  const { recycleBin } = context.store;
  const order = request.sort_field === BY_TIME ? 'time' : 'name';
  const reverse = request.reverse_order ?? false;
  const start = request.start ?? 0;
  // A count of 0 means no limit, just as a missing one does.
  const count = request.count || EVERYTHING;
  const hidden = yield* hiddenEntries(context, space, top_folder);
  const folderCount = recycleBin.countFolders(space, hidden);

  const folders = yield* mapInSteps(
    recycleBin.listFolders(space, order, reverse, start, count, hidden),
    (entry) => ({
      dir_key: entry.key,
      dir_name: entry.name,
      dir_dtime: entry.deleted,
      dir_ttl: entry.expires,
      space: entry.size,
      team_info: levelOn(context, space, () => context.store.folders.byKey(entry.key)!),
    }),
  );
  // Carries the offset over from folders to files. With 30 folders, start 20 and count 50, the
  // page takes 10 folders, then 40 files from the first on. With start 80 it takes no folder and
  // 50 files from offset 50.
  const firstFile = Math.max(0, start - folderCount);
  const wantedFiles = count - folders.length;
  // One more than wanted tells whether anything follows.
  const files = yield* mapInSteps(
    recycleBin.listFiles(space, order, reverse, firstFile, wantedFiles + 1, hidden),
    (entry) => {
      // The file is looked up only for an entry with a thumbnail; others get no addresses.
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
        team_info: levelOn(context, space, () => context.store.files.byKey(entry.key)!),
      };
    },
  );
  // With 40 files wanted, a 41st that was read is cut off and keeps `finish_flag` false. A page
  // filled by folders wants 0 files but still reads one, so it isn't called the last while files
  // follow.
  return {
    dir_list: folders,
    file_list: files.slice(0, wantedFiles),
    finish_flag: start + folders.length >= folderCount && files.length <= wantedFiles,
    latest_dtime: recycleBin.latest(space),
    total_count: recycleBin.countFolders(space, hidden) + recycleBin.countFiles(space, hidden),
  };
}

/** Who doesn't manage the space sees what they may restore, and nothing else. */
function* hiddenEntries(context: CommandContext, space: number, top: number): Steps<number[]> {
  const { recycleBin, folders, files } = context.store;
  if (may(context, 'manage', folders.byId(top)!)) return [];
  // The same right that restoring asks of an item.
  const isSeen = (item: Item) => may(context, 'change', item);
  // Levels stand on folders: all files that lay in one are seen by the same people.
  const seenPlaces = new Map<string, boolean>();
  const isFileSeen = ({ key, old_folder_key: place }: RecycledFile) => {
    // A stored false isn't replaced by `??`, so the rights are worked out once for each place,
    // whether its files are seen or not.
    const isKnown = seenPlaces.get(place) ?? isSeen(files.byKey(key)!);
    seenPlaces.set(place, isKnown);
    return isKnown;
  };
  // Gathers the ids of what is not seen; the callbacks answer undefined for the rest.
  return [
    ...(yield* mapInSteps(recycleBin.listFolders(space), ({ id, key }) =>
      isSeen(folders.byKey(key)!) ? undefined : id,
    )),
    ...(yield* mapInSteps(recycleBin.listFiles(space), (entry) =>
      isFileSeen(entry) ? undefined : entry.id,
    )),
  ];
}

/** In a team. */
function levelOn({ store, drive, caller }: CommandContext, space: number, find: () => Item) {
  // `find` is a function so that the caller's own drive costs no lookup.
  return space === drive ? undefined : { auth_level: store.teamLevels.of(caller.uin, find()) };
}
