/*
 * Answers queries about a team's log: pages of records, and the items of a single record. Each
 * command first requires membership, then, within `readInTurns`, works out what the reader may
 * know and puts it into a filter. That same filter goes with the log queries for pages, counts and
 * items, so a total cannot betray records that the page leaves out. Folders and items are looked
 * up as they are now, and what the log stored fills in where that fails.
 */
import type { TeamRecord as RecordItem } from '@protocol';
import { findFile, findFolder, knownPath, may } from '../commands/access';
import type { CommandContext, SlowCommands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { dirItem, fileItem } from '../commands/items';
import { readInTurns } from '../commands/longAnswer';
import type { Steps } from '../store/commits';
import type { Folder } from '../store/folders';
import { TeamLevel, type TeamMember } from '../store/teams';
import type { LogFilter, LoggedFolder, LoggedItem, LogSight, TeamRecord } from '../store/teamLog';
import { requireTeam } from './access';
import { operations, OUTSIDER } from './log';

/**
 * Records or items on a page when the request names no count.
 */
const USUAL_PAGE = 50;
const LONGEST_PAGE = 200;
const ITEMS_OF_ACTIVITY = 10;

/** The team's log. Members read of what was done in folders on which they have a level now. */
export const logCommands: SlowCommands = {
  ZyvoPageGetRecordList(context, request) {
    const { member } = requireTeam(context);
    const { begin_time: begin, end_time: end } = request.time_interval ?? {};
    const { start = 0, count, key_word: keyword, op_type_list: types } = request;
    return readInTurns(context, function* (reader) {
      const sight = yield* sightOf(reader, member);
      const filter = { space: member.space, sight, keyword, types, begin, end };
      // Pages by offset, unlike the two commands that go on from a version through `pageAfter`.
      const page = reader.store.teamLog.list(filter, start, lengthOf(count));
      return {
        record_list: yield* mapInSteps(page, (record) => recordItem(reader, record, filter)),
        total_count: reader.store.teamLog.count(filter),
      };
    });
  },

  ZyvoTeamLogList(context, request) {
    const { member } = requireTeam(context);
    const { begin_time = 0, end_time = 0 } = request.time_interval ?? {};
    const { key_word: keyword, op_type_list: types, dir_item, count } = request;
    return readInTurns(context, function* (reader) {
      const sight = yield* sightOf(reader, member, dir_item?.dir_key);
      // The times of this request are multiplied by 1000 for the filter, whereas
      // `ZyvoPageGetRecordList` passes its own on as they come. Missing ones become 0.
      const interval = { begin: begin_time * 1000, end: end_time * 1000 };
      const filter = { space: member.space, sight, keyword, types, ...interval };
      const { page, ...place } = pageAfter(reader, filter, request.local_version, count);
      return {
        record_list: yield* mapInSteps(page, (record) => recordItem(reader, record, filter)),
        total_count: reader.store.teamLog.count(filter),
        ...place,
      };
    });
  },

  ZyvoPageGetDirRecordList(context, { dir_item, local_version, count }) {
    const { member } = requireTeam(context);
    return readInTurns(context, function* (reader) {
      const sight = yield* sightOf(reader, member, dir_item?.dir_key);
      const filter = { space: member.space, sight };
      const { page, ...place } = pageAfter(reader, filter, local_version, count);
      // `dir_file_count` is the record's own count and may exceed the items sent along: a record
      // of 25 items says 25 and brings at most ten. The rest is fetched by
      // `ZyvoPageGetRecordDetailList`.
      const record_list = yield* mapInSteps(page, (record) => ({
        ...recordItem(reader, record, filter),
        dir_file_count: record.items,
        ...itemRecords(reader, reader.store.teamLog.items(record.id, filter, 0, ITEMS_OF_ACTIVITY)),
      }));
      return { record_list, ...place };
    });
  },

  ZyvoPageGetRecordDetailList(context, { record_id = 0, start = 0, count }) {
    const { member } = requireTeam(context);
    return readInTurns(context, function* (reader) {
      const { teamLog } = reader.store;
      const filter = { space: member.space, sight: yield* sightOf(reader, member) };
      // Takes the newest visible record up to this id and sees whether it is the one asked for. If
      // the reader may see 43 and 40 and asks for 41, the list before 42 begins with 40, so 41
      // counts as unknown and gives an empty, finished answer.
      const isKnown = teamLog.list({ ...filter, before: record_id + 1 }, 0, 1)[0]?.id === record_id;
      const length = lengthOf(count);
      // One item more than fits is fetched, only to learn whether another page follows; it is cut
      // off again below.
      const items = isKnown ? teamLog.items(record_id, filter, start, length + 1) : [];
      return {
        record_detail: itemRecords(reader, items.slice(0, length)),
        finish_flag: items.length <= length,
      };
    });
  },
};

function lengthOf(count: number | undefined): number {
  // Missing or 0 gives 50, and 500 is cut to 200.
  return Math.min(count || USUAL_PAGE, LONGEST_PAGE);
}

/** A version is the id of the oldest record that the client has. */
function pageAfter(
  { store }: CommandContext,
  filter: LogFilter,
  version: string | undefined,
  count: number | undefined,
) {
  const length = lengthOf(count);
  // No version, or one that is not a number, becomes 0, which stands for a client that has no
  // records yet.
  const before = Number(version) || 0;
  // For a page of 50 this asks for 51. If 51 come, the page holds 50, `finish_flag` is false and
  // `server_version` is the id of the fiftieth, where the next request goes on. An empty page
  // hands back the version it was asked with, so the client keeps its place.
  const found = store.teamLog.list({ ...filter, before }, 0, length + 1);
  const page = found.slice(0, length);
  return {
    page,
    server_version: String(page.at(-1)?.id ?? before),
    finish_flag: found.length <= length,
  };
}

/** Creator and managers know of everything; with a folder's key only what happened there or below. */
function* sightOf(
  context: CommandContext,
  member: TeamMember,
  folderKey?: string,
): Steps<LogSight | undefined> {
  const { folders, spaces, teamLog, teamLevels } = context.store;
  const isManager = member.level <= TeamLevel.manager;
  const space = spaces.byId(member.space)!;
  const top = folders.byId(space.top_folder)!;
  // The key of the top folder limits nothing, so it is treated like no key.
  const within = folderKey && folderKey !== top.key ? folderKey : undefined;
  // `undefined` means a sight without limits. It saves managers the walk through all places, and
  // every function that takes the filter has to allow for it.
  if (isManager && !within) return undefined;

  const places = yield* mapInSteps(teamLog.places(member.space), ({ id, path }) => {
    // The last entry of a path is the folder in which it happened. An empty path or a folder that
    // is gone gives nothing here, so such places drop out when the reader asks about one folder.
    const place = path.at(-1) && folders.byKey(path.at(-1)!.key);
    if (within && !(place && folders.path(place).some(({ key }) => key === within)))
      return undefined;
    // Managers get this far only with a folder's key; they are held to that folder, but not to
    // levels.
    return isManager || knowsPlace(context, path) ? id : undefined;
  });
  const hidden = teamLevels.sightOf(member.uin, space).hidden.map((id) => folders.byId(id)!.key);
  return { places, hidden };
}

/** A folder that is gone was open to those who may read what lay around it, up to its own levels. */
function knowsPlace(context: CommandContext, path: LoggedFolder[]): boolean {
  // Goes from the innermost folder outwards, and the first that still exists decides. For A/B/C
  // with B and C gone and no levels of their own, the right to read A counts. Had B its own
  // levels, the answer would be no, even to readers of A, because those levels can no longer be
  // asked.
  for (const { key, isOwn } of path.toReversed()) {
    const folder = context.store.folders.byKey(key);
    if (folder) return may(context, 'read', folder);
    if (isOwn) return false;
  }
  // Reached when no folder of the path exists and none had its own levels, and also for an empty
  // path, the top folder.
  return true;
}

function recordItem(context: CommandContext, record: TeamRecord, filter: LogFilter): RecordItem {
  const { folders, teams, teamLog } = context.store;
  // Asked for with the reader's filter, so the record is named after an item that this reader may
  // know of.
  const [first] = teamLog.items(record.id, filter, 0, 1);
  const top = folders.byId(teams.ofSpace(filter.space)!.top_folder)!;
  const key = record.path.at(-1)?.key;
  // An empty path stands for the top folder, since the log leaves that out of its paths.
  const place = record.path.length === 0 ? top : findFolder(context, 'read', key);
  // A folder can be found and still not be in place: in the recycle bin its path does not begin at
  // the team's top folder. The answer then shows the names the log kept.
  const isThere = place !== undefined && folders.path(place)[0].id === top.id;
  // The detail of the first item, such as its new name, goes before the count. Without a detail,
  // three items read `等3项` and a single one leaves the field out.
  return {
    record_id: record.id,
    op_user_info: { uin: record.uin, nickname: shownMember(record) },
    op_type: record.type,
    op_type_desc: operations[record.action]!.text,
    lib_type_desc: first.isFile ? '文件' : '文件夹',
    record_desc: first.name,
    sub_record_desc: first.detail || (record.items > 1 ? `等${record.items}项` : undefined),
    is_dir_chain_valid: isThere,
    dir_chain_info: {
      dir_key: place?.key ?? key,
      path_dir_name_list: isThere ? namesTo(context, place) : namesOf(context, record.path),
    },
    record_ctime: record.created,
  };
}

/** Outsiders can give any name, also a member's. */
function shownMember({ uin, member }: TeamRecord): string {
  return uin === OUTSIDER ? `团队外人员（${member}）` : member;
}

function namesTo(context: CommandContext, place: Folder): string[] {
  // The folder without a parent is the top one, which bears the team's name and is dropped here as
  // in the stored paths.
  return knownPath(context, place)
    .filter(({ parent }) => parent !== null)
    .map(({ name }) => name);
}

/** The names that the folders had, without those of which the reader may not know. */
function namesOf(context: CommandContext, path: LoggedFolder[]): string[] {
  // Names of folders that are gone stay, as there is no right left to ask about; a folder that
  // exists but is closed to the reader is taken out of the path.
  return path
    .filter(({ key }) => {
      const folder = context.store.folders.byKey(key);
      return !folder || may(context, 'read', folder);
    })
    .map(({ name }) => name);
}

/** As the items are now; of those that are gone, what the log keeps. */
function itemRecords(context: CommandContext, items: LoggedItem[]) {
  const folders = items.filter(({ isFile }) => !isFile);
  const files = items.filter(({ isFile }) => isFile);
  // An item that the reader can no longer find is given with its key and stored name alone, so the
  // list keeps its length and the client must cope with the missing fields.
  return {
    dir_list: folders.map(({ key, name }) => {
      const folder = findFolder(context, 'read', key);
      return folder ? dirItem(context, folder) : { dir_key: key, dir_name: name };
    }),
    file_list: files.map(({ key, name }) => {
      const file = findFile(context, 'read', key);
      return file ? fileItem(context, file) : { file_id: key, filename: name };
    }),
  };
}
