/*
 * Answers the commands about recent activity: the latest days with their first entries, the
 * further entries of one day, the further items of one entry, and the hiding of entries. Where a
 * page ended is written into its version text, which the client sends back to get what follows.
 * Lists are read with one more than the page holds, and that surplus tells whether more follows.
 * Day lists and the paging of an entry both build their items through detailOf, bounded by a
 * section of positions.
 */
import { resultCodes, type FeedDetail, type FeedItem } from '@protocol';
import { listedNote } from '../notes/noteItems';
import { Refusal } from '../refusal';
import { shareItem } from '../shares/shareItem';
import {
  ActivityAction,
  type ActivityEntry,
  type ActivityPosition,
  type ActivitySection,
} from '../store/activity';
import type { Steps } from '../store/commits';
import type { CommandContext, Commands, SlowCommands } from './command';
import { mapInSteps } from './inSteps';
import { dirItem, fileItem } from './items';
import { readInTurns } from './longAnswer';

const DAYS_OF_PAGE = 7;
const ENTRIES_OF_DAY = 20;
const MOST_ENTRIES = 10_000;
const ENTRIES_OF_STEP = 50;
const ITEMS_OF_ENTRY = 10;
/**
 * Later than an entry's time can be, so a list that starts behind this position starts with the
 * newest.
 */
const beforeAll: ActivityPosition = { modified: Number.MAX_SAFE_INTEGER, id: 0 };

const descriptions: Record<number, string> = {
  [ActivityAction.uploaded]: '上传',
  [ActivityAction.made]: '新建',
  [ActivityAction.renamed]: '重命名',
  [ActivityAction.saved]: '保存',
  [ActivityAction.viewed]: '查看',
  [ActivityAction.played]: '播放',
  [ActivityAction.shared]: '分享',
  [ActivityAction.written]: '编辑',
};

export const activityCommands: Commands = {
  GetRecentFeedDayList(context, request) {
    const { activity } = context.store;
    const { uin } = context.account;
    const change_mark = context.store.changes.markOf(context.drive);
    const days: number[] = [];
    // The version is the last day of the page before; without one the search starts at the latest
    // day. As next runs one day ahead of what is pushed, it tells after seven days whether an
    // eighth exists.
    let next = activity.dayBefore(uin, numberIn(request.local_version, Number.MAX_SAFE_INTEGER));
    while (next !== undefined && days.length < DAYS_OF_PAGE) {
      days.push(next);
      next = activity.dayBefore(uin, next);
    }
    return {
      feed_list: days.map((day) => {
        const entries = activity.list(uin, day, beforeAll, ENTRIES_OF_DAY + 1);
        const page = pageOf(entries, beforeAll, ENTRIES_OF_DAY);
        return {
          day_feed_id: day,
          day_server_version: page.server_version,
          has_more: page.has_more,
          feed_items: page.entries.map((entry) => feedItem(context, entry)),
          change_mark,
        };
      }),
      finish_flag: next === undefined,
      server_version: String(days.at(-1) ?? request.local_version ?? ''),
    };
  },

  PageGetRecentFeedDetail(context, request) {
    const entry = request.feed_id ?? 0;
    if (!context.store.activity.belongsTo(entry, context.account.uin)) {
      throw new Refusal(resultCodes.notAllowed);
    }
    const section = readSection(request.local_version);
    const { detail, rest, isLast } = detailOf(context, entry, section, request.count || 100);
    return { feed_info: detail, finish_flag: isLast, server_version: writeSection(rest) };
  },

  BatchDelRecentFeedItem(context, request) {
    context.store.activity.hide(context.account.uin, request.feed_id_list ?? []);
    return {};
  },
};

export const activityListingCommands: SlowCommands = {
  async GetRecentFeedDayDetail(context, request) {
    const day = numberIn(request.day_feed_id, 0);
    const after = readPosition(request.local_version);
    const count = Math.min(request.count || ENTRIES_OF_DAY, MOST_ENTRIES);
    // Taken before the turns begin: a change during the reading then leaves the client with the
    // older mark, and its next comparison shows a difference.
    const change_mark = context.store.changes.markOf(context.drive);
    return readInTurns(context, function* (reader) {
      const listed = yield* entriesOf(reader, day, after, count + 1);
      const { entries, ...page } = pageOf(listed, after, count);
      const feed_items = yield* mapInSteps(entries, (entry) => feedItem(reader, entry));
      return { ...page, feed_items, change_mark };
    });
  },
};

function* entriesOf(
  { store, account }: CommandContext,
  day: number,
  after: ActivityPosition,
  count: number,
): Steps<ActivityEntry[]> {
  const entries: ActivityEntry[] = [];
  let some: ActivityEntry[];
  do {
    // A count of 121 is read as 50, 50 and 21, and the short step ends the loop. A count of 100
    // takes a third step that wants 0.
    const wanted = Math.min(ENTRIES_OF_STEP, count - entries.length);
    some = store.activity.list(account.uin, day, entries.at(-1) ?? after, wanted);
    entries.push(...some);
    yield;
  } while (some.length === ENTRIES_OF_STEP);
  return entries;
}

/** One entry more than wanted tells that others follow. */
function pageOf(listed: ActivityEntry[], after: ActivityPosition, count: number) {
  const entries = listed.slice(0, count);
  // An empty page leaves the position where it was, so asking again with its version goes on from
  // there.
  const last = entries.at(-1) ?? after;
  const server_version = `${last.modified}:${last.id}`;
  return { entries, has_more: listed.length > count, server_version };
}

function feedItem(context: CommandContext, entry: ActivityEntry): FeedItem {
  // Ends the section at the last item the entry has now: what joins the entry later is left out of
  // the pages that follow, and they agree with the counts shown here.
  const counted = { after: 0, until: entry.last };
  const { detail, rest, isLast } = detailOf(context, entry.id, counted, ITEMS_OF_ENTRY);
  return {
    feed_id: entry.id,
    version: writeSection(rest),
    feed_type: entry.action,
    feed_ctime: entry.created,
    feed_mtime: entry.modified,
    source: '',
    feed_desc: descriptions[entry.action],
    file_total_num: entry.files,
    file_pic_num: entry.pictures,
    file_video_num: entry.videos,
    note_total_num: entry.notes,
    dir_total_num: entry.folders,
    feed_detail: detail,
    has_more: !isLast,
    max_show_num: ITEMS_OF_ENTRY,
    feed_status: 0,
  };
}

/**
 * An item goes into the list for which it has an id, and the row of that id must exist. With 13
 * items and a count of 10, 11 are read, 10 are shown, and rest starts behind the tenth.
 */
function detailOf(context: CommandContext, entry: number, section: ActivitySection, count: number) {
  const { activity, folders, files, notes } = context.store;
  const items = activity.items(entry, section, count + 1);
  const page = items.slice(0, count);
  const detail: FeedDetail = {
    dir_list: page.flatMap(({ folder }) =>
      folder === null ? [] : dirItem(context, folders.byId(folder)!),
    ),
    file_list: page.flatMap(({ file }) =>
      file === null ? [] : fileItem(context, files.byId(file)!),
    ),
    share_list: page.flatMap(({ share }) =>
      share === null ? [] : shareItem(context, context.store.shares.byId(share)!),
    ),
    note_list: page.flatMap(({ note }) =>
      note === null ? [] : listedNote(context.store, notes.byId(note)!),
    ),
  };
  const rest = { ...section, after: page.at(-1)?.position ?? section.after };
  return { detail, rest, isLast: items.length === page.length };
}

/**
 * Reads 12:40 as what follows 12 up to 40, 12 alone as having no upper end, and no version as the
 * whole entry.
 */
function readSection(version: string | undefined): ActivitySection {
  const [after, until] = version?.split(':') ?? [];
  return { after: numberIn(after, 0), until: numberIn(until, Number.MAX_SAFE_INTEGER) };
}

function writeSection({ after, until }: ActivitySection): string {
  return until === Number.MAX_SAFE_INTEGER ? String(after) : `${after}:${until}`;
}

function readPosition(version: string | undefined): ActivityPosition {
  if (!version) return beforeAll;
  const [modified, id] = version.split(':');
  return { modified: numberIn(modified, 0), id: numberIn(id, 0) };
}

/**
 * Takes 1 to 16 digits, enough for the 9007199254740991 that beforeAll can put into a version.
 * Signs, spaces and letters are refused as a bad request; empty text counts as absent.
 */
function numberIn(text: string | undefined, absent: number): number {
  if (!text) return absent;
  if (!/^\d{1,16}$/.test(text)) throw new Refusal(resultCodes.badRequest);
  return Number(text);
}
