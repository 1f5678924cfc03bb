/*
 * Sends notices to members of a team and answers the commands that count, list, delete and decide
 * them. Other code calls sendNotice, which also keeps the wishes to join in step: it drops
 * repeated ones, fulfils those of people who have joined, and gives open ones to new managers. A
 * wish goes out to several managers but holds a single decision, which ZyvoProcessNoticeItem
 * records after letting the person in.
 */
import { resultCodes, type TeamNotice as TeamNoticeItem, type UserBrief } from '@protocol';
import { findFolder } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import { Decision, NoticeType, type NewNotice, type TeamNotice } from '../store/teamNotices';
import { TeamLevel } from '../store/teams';
import { requireManagedTeam, requireTeam } from './access';
import { checkFreePlaces } from './memberCommands';

export { NoticeType } from '../store/teamNotices';

const PAGE_SIZE = 50;
const MOST_OF_A_PAGE = 200;

/** Tells members of something. A wish that managers still have before them is not told twice. */
export function sendNotice({ teams, teamNotices }: Store, notice: NewNotice): void {
  const { space, type, by, inviter = by } = notice;
  if (type === NoticeType.wish && teamNotices.hasOpenWish(space, by)) return;
  // Whoever came in by another way needs no decision any more, so their open wishes are settled
  // here.
  if (type === NoticeType.joined) teamNotices.fulfilWishes(space, by, inviter);
  teamNotices.add(notice);
  if (type !== NoticeType.role) return;
  for (const uin of notice.to) {
    // Reads the level from the store, so callers must set it before they send a role notice, and
    // the receivers must be members. Somebody who has just lost the role gets no wishes.
    const isManager = teams.member(space, uin)!.level <= TeamLevel.manager;
    if (isManager) teamNotices.giveOpenWishes(space, uin);
  }
}

export const noticeCommands: Commands = {
  ZyvoGetUnreadNoticeCount(context) {
    const { member } = requireTeam(context);
    const { unread, undecided } = context.store.teamNotices.counts(member.id);
    // Plain members cannot decide, so they see 0 even if wishes are stored for them.
    const decides = member.level <= TeamLevel.manager;
    return { unread_notice_count: unread, unprocessed_notice_count: decides ? undecided : 0 };
  },

  ZyvoPageGetNoticeList(context, { local_version, count }) {
    const { member } = requireTeam(context);
    const { teamNotices } = context.store;
    // A count of 0 or none gives 50, and 500 is cut to 200.
    const size = Math.min(count || PAGE_SIZE, MOST_OF_A_PAGE);
    // local_version is the id at which the page before ended. Without a usable one, Infinity
    // starts at the newest.
    const notices = teamNotices.read(member.id, Number(local_version) || Infinity, size);
    // The oldest on this page, and the mark from which the next goes on. An empty page hands back
    // the caller's own mark and says that the list is finished.
    const last = notices.at(-1)?.id;
    return {
      notice_list: notices.map((notice) => noticeItem(context, notice, member.level)),
      server_version: last ? String(last) : local_version,
      finish_flag: !last || !teamNotices.hasOlder(member.id, last),
    };
  },

  ZyvoDelNoticeItem(context, { notice_id_list: ids = [], is_clear_all: all, latest_notice_id }) {
    const { member } = requireTeam(context);
    const { teamNotices } = context.store;
    if (all) teamNotices.removeAll(member.id, latest_notice_id);
    else for (const id of ids) teamNotices.remove(member.id, id);
    return {};
  },

  ZyvoProcessNoticeItem(context, { notice_id = 0, read_flag }) {
    const { team, member } = requireManagedTeam(context);
    const { teams, teamNotices } = context.store;
    const wish = teamNotices.byId(notice_id);
    // An unknown id gives undefined and fails the first comparison, so it is answered like a
    // notice of another team.
    if (wish?.space !== team.space || wish.type !== NoticeType.wish) {
      throw new Refusal(resultCodes.teamNoticeGone);
    }
    if (wish.decision !== null) throw new Refusal(resultCodes.teamWishDecided);
    if (read_flag !== Decision.agreed && read_flag !== Decision.refused) {
      throw new Refusal(resultCodes.badRequest);
    }
    // Somebody who is a member by now needs no place, and the wish is merely marked as agreed.
    if (read_flag === Decision.agreed && !teams.member(team.space, wish.by)) {
      checkFreePlaces(context.store, team, 1);
      teams.join(team.space, wish.by, wish.inviter, wish.invitation);
    }
    // Comes last, so that a full team, refused above, leaves the wish open for a later decision.
    teamNotices.decide(wish.id, read_flag, member.uin);
    return {};
  },
};

/**
 * Builds the item for one reader: whether it waits for a decision depends on their level, and the
 * folder's key on whether they may read the folder.
 */
function noticeItem(context: CommandContext, notice: TeamNotice, level: number): TeamNoticeItem {
  const { store } = context;
  const isOpen = notice.type === NoticeType.wish && notice.decision === null;
  return {
    notice_id: notice.id,
    notice_type: notice.type,
    notice_desc: notice.text,
    notice_mtime: notice.time,
    to_be_processed: isOpen && level <= TeamLevel.manager,
    processed_result: notice.decision ?? undefined,
    op_user_info: personIn(store, notice.space, notice.by),
    dir_key: findFolder(context, 'read', notice.folder ?? undefined)?.key,
    op_processor_info: notice.decider ? personIn(store, notice.space, notice.decider) : undefined,
  };
}

/** By the name that the team has for them, also when they are no member. */
function personIn({ teams, accounts }: Store, space: number, uin: number): UserBrief {
  // The name in the team comes first, then the account's nickname, as for somebody who only asks
  // to join.
  return { uin, nickname: teams.member(space, uin)?.name ?? accounts.byUin(uin)?.nickname };
}
