/*
 * Makes links and lets those in charge of them list, change and delete them. New links go through
 * `addShare`, which checks what is to be shared, stores the link with its items, and then checks
 * its level. Commands that name an existing link go through `requireLink`, which accepts its maker
 * or a manager of its space. Passwords are sealed before they are stored, and `passwords.of` gives
 * them back for answers and comparisons.
 */
import {
  latestTime,
  resultCodes,
  type ZyvoShareAddV2MsgReq,
  type ZyvoShareTraceInfoListMsgRsp,
} from '@protocol';
import { AccountStatus } from '@protocol/accountStatus';
import { may, requireFile, requireFolder, spaceOfHead } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { requireNote } from '../notes/noteCommands';
import { Refusal } from '../refusal';
import { isFile, type Item } from '../rights';
import { ActivityAction } from '../store/activity';
import type { Share, ShareUse } from '../store/shares';
import type { Space } from '../store/spaces';
import { isLinkLevel, isWithin, USUAL_LEVEL } from './linkLevels';
import { authInfo, remainingTime, shareItem, topLevel } from './shareItem';
import type { SharePasswords } from './sharePasswords';

const INVITATION = 1;
/**
 * Longer names are cut, not refused.
 */
const LONGEST_NAME = 300;
/** A link comes to be in one step, and is opened by one answer. */
export const MOST_SHARED_ITEMS = 2000;
const VISITORS_OF_PAGE = 50;
/**
 * Exactly six letters or digits in either case: `aB3x9Z` passes, `aB3x9` doesn't.
 */
const PASSWORD = /^[a-z\d]{6}$/i;

/** What the maker of links does with them. */
export function ownerCommands(passwords: SharePasswords): Commands {
  function setPassword(context: CommandContext, share: Share, password = ''): object {
    if (!PASSWORD.test(password)) throw new Refusal(resultCodes.badSharePassword);
    // Giving the same password again writes nothing. `isOpenTo` compares a visitor's password
    // version with the link's, so those who are already in can go on.
    if (password !== passwords.of(share)) {
      context.store.shares.setPassword(share.id, passwords.seal(password));
    }
    return {};
  }

  function removePassword({ store }: CommandContext, share: Share): object {
    if (share.sealed_password) store.shares.setPassword(share.id, null);
    return {};
  }

  return {
    ZyvoShareAddV2(context, request) {
      const share = addShare(context, request);
      const editUrl = share.kind === 'document' ? `${context.address}/${share.key}` : undefined;
      return { ...shareItem(context, share), editUrl };
    },

    ZyvoDocGetDocKey(context, { file_id }) {
      const file = requireFile(context, 'change', file_id);
      // Uses the user's editing link for this file again if there is one, so repeated calls give
      // the same key. Otherwise a single editable file makes `addShare` choose the kind
      // `document`.
      const share =
        context.store.shares.editing(file.id, context.account.uin) ??
        addShare(context, { file_list: [{ file_id }], is_editable: true });
      return { doc_item: { file_id, name: file.name, size: file.size, doc_key: share.key } };
    },

    *ZyvoShareList(context, { offset = 0, size }) {
      const { shares } = context.store;
      const space = spaceOfHead(context, 'read');
      // A member of a team has only their own links, for a link tells of folders and has a password.
      const maker = managesLinksOf(context, space) ? null : context.account.uin;
      const { all, secret, ended } = shares.count(space.id, maker);
      // The page ends the list when it reaches the total: offset 50 with 20 links of 70 gives
      // `done`.
      const page = shares.list(space.id, maker, offset, size || -1);
      // Fetched apart from the page, which may start further down. The mark needs the newest link
      // of the whole list.
      const [newest] = shares.list(space.id, maker, 0, 1);
      return {
        item: yield* mapInSteps(page, (share) => shareItem(context, share, passwords.of(share))),
        total: all,
        done: offset + page.length >= all,
        private_num: secret,
        expired_time_link_count: ended,
        // While the newest stays the same, links can only go.
        change_mark: `${newest?.key}.${all}`,
      };
    },

    ZyvoShareDelete(context, { share_key_list = [] }) {
      const { shares } = context.store;
      // One that was cancelled on another machine is as the user wants it.
      for (const key of share_key_list) {
        // A key that is given twice is gone the second time and is skipped. A link that the caller
        // may not change still throws, which ends the loop.
        if (shares.byKey(key)) shares.remove(requireLink(context, key).id);
      }
      return {};
    },

    ZyvoShareModify(context, { share_key, zyvo_share_auth_info: wanted = {} }) {
      const { shares } = context.store;
      const share = requireLink(context, share_key);
      // Fields that the request leaves out keep the link's present values. An expiry of 0 is a
      // value of its own and means that the link doesn't expire.
      const { auth_level = share.auth_level, expired_time: expires = share.expires } = wanted;
      const { pass_word, limit_visit_count: visit_limit = share.visit_limit } = wanted;
      // `expires` is in seconds and `latestTime` in milliseconds.
      if (expires * 1000 > latestTime) throw new Refusal(resultCodes.badRequest);
      // Narrowing a link needs no check of the caller's rights: going from 40 (view and download)
      // to 50 (view) passes at once. Going from 40 to 10 adds uploads and is checked, and so is an
      // unknown level, which `checkLevel` refuses.
      if (!isWithin(auth_level, share)) checkLevel(context, share, auth_level);
      // A password sets or replaces the old one, an empty one removes it, and a missing one leaves
      // it alone.
      if (pass_word) setPassword(context, share, pass_word);
      else if (pass_word !== undefined) removePassword(context, share);
      shares.setLimits(share.id, { auth_level, expires, visit_limit });
      // Read again, because `share` still has the values from before the changes.
      const changed = shares.byId(share.id)!;
      return {
        zyvo_share_auth_info: authInfo(context, changed, passwords.of(changed)),
        remain_time: remainingTime(context, changed),
      };
    },

    ZyvoShareTraceInfoList(context, { share_key, type = 0, offset = 0 }) {
      const share = requireLink(context, share_key);
      const kind = visitorKinds[type];
      // A missing type counts as 0, which has no entry, and is refused like any unknown one.
      if (!kind) throw new Refusal(resultCodes.badRequest);
      const [use, list] = kind;
      // Asks for one more than a page holds to learn whether others follow. With 51 found, 50 are
      // sent and `finish_flag` is false; with 50 found it is true.
      const visitors = context.store.shares.visitors(share.id, use, offset, VISITORS_OF_PAGE + 1);
      return {
        [list]: visitors
          .slice(0, VISITORS_OF_PAGE)
          .map(({ name, time }) => ({ nickname: name, op_time: time })),
        finish_flag: visitors.length <= VISITORS_OF_PAGE,
      };
    },

    ZyvoSharePwdCreate: (context, { share_key, share_pwd }) =>
      setPassword(context, requireLink(context, share_key), share_pwd),

    ZyvoSharePwdModify: (context, { share_key, share_new_pwd }) =>
      setPassword(context, requireLink(context, share_key), share_new_pwd),

    ZyvoSharePwdDelete: (context, { share_key }) =>
      removePassword(context, requireLink(context, share_key)),

    ZyvoActHotShareList: () => ({ item: [] }),
  };
}

/** By the `type` of a request. */
const visitorKinds: Record<number, [ShareUse, keyof ZyvoShareTraceInfoListMsgRsp]> = {
  1: ['visits', 'view_user_list'],
  2: ['downloads', 'download_user_list'],
  3: ['uploads', 'upload_user_list'],
};

function addShare(context: CommandContext, request: ZyvoShareAddV2MsgReq): Share {
  const { store, account } = context;
  const space = spaceOfHead(context, 'read').id;
  const isCleaning = store.accountStates.of(account.uin).user_status === AccountStatus.cleanup;
  // Applies to the user's own drive alone. Sharing from a team's space goes on during a cleanup.
  if (isCleaning && space === context.drive) throw new Refusal(resultCodes.accountRestricted);
  // An invitation holds one thing, the top folder of a group, and takes no notes.
  const isInvitation = request.share_type === INVITATION;
  const items = isInvitation
    ? [requireGroup(context, request)]
    : requireItems(context, space, request);
  const notes = isInvitation ? [] : requireNotes(context, space, request);
  const isOneFile = items.length === 1 && isFile(items[0]) && notes.length === 0;
  // The name falls back to that of the first item, then to the title of the first note. One of
  // them exists, since `requireItems` refuses an empty request. `is_editable` has an effect for a
  // single file without notes; otherwise the link gets the kind `items`. A level of 0 or none
  // becomes the usual 40.
  const share = store.shares.add({
    maker: account.uin,
    space,
    name: request.share_name?.slice(0, LONGEST_NAME) || (items.at(0)?.name ?? notes[0].title),
    kind: isInvitation ? 'invitation' : request.is_editable && isOneFile ? 'document' : 'items',
    auth_level: request.zyvo_share_auth_info?.auth_level || USUAL_LEVEL,
  });
  for (const item of items) {
    store.shares.addItem(share.id, isFile(item) ? { file: item.id } : { folder: item.id });
  }
  for (const note of notes) store.shares.addItem(share.id, { note: note.id });
  // Comes after the items are stored, because `topLevel` is given the link and not the items, and
  // must find out through the context whatever it needs about them.
  checkLevel(context, share, share.auth_level);
  if (space === context.drive) {
    store.activity.add(account.uin, ActivityAction.shared, { share: share.id });
  }
  return share;
}

function requireItems(context: CommandContext, space: number, request: ZyvoShareAddV2MsgReq) {
  const { dir_list = [], file_list = [], note_list = [] } = request;
  // Counted before anything is looked up, so an oversized request costs no lookups.
  if (dir_list.length + file_list.length + note_list.length > MOST_SHARED_ITEMS) {
    throw new Refusal(resultCodes.tooManyItems, `一次最多分享${MOST_SHARED_ITEMS}项`);
  }
  const folders = dir_list.map(({ dir_key }) => requireFolder(context, 'read', dir_key));
  const files = file_list.map(({ file_id }) => requireFile(context, 'read', file_id));
  const items: Item[] = [...folders, ...files];
  // Notes count here although they are looked up later, so a link of notes alone is allowed.
  if (items.length + note_list.length === 0) throw new Refusal(resultCodes.badRequest);
  if (folders.some(({ parent }) => parent === null)) throw new Refusal(resultCodes.topFolder);
  // `sharedAbove` opens nothing whose top folder lies in another space than the link, so an item
  // from elsewhere could not be opened by it.
  if (items.some((item) => item.space !== space)) throw new Refusal(resultCodes.notAllowed);
  return items;
}

/** A team's links hold nobody's own notes. */
function requireNotes(context: CommandContext, space: number, request: ZyvoShareAddV2MsgReq) {
  const notes = (request.note_list ?? []).map((key) => requireNote(context, key));
  if (notes.length > 0 && space !== context.drive) throw new Refusal(resultCodes.notAllowed);
  return notes;
}

function requireGroup(context: CommandContext, { dir_list = [] }: ZyvoShareAddV2MsgReq): Item {
  const top = requireFolder(context, 'read', dir_list[0]?.dir_key);
  const { kind, top_folder } = context.store.spaces.byId(top.space)!;
  // An ordinary folder inside a group is refused, as is the top folder of any other kind of space.
  if (kind !== 'group' || top.id !== top_folder) throw new Refusal(resultCodes.badRequest);
  return top;
}

/** A link that the caller may change: an own one, or any of a space that they manage. */
function requireLink(context: CommandContext, key = ''): Share {
  const { store, account } = context;
  const share = store.shares.byKey(key);
  if (!share) throw new Refusal(resultCodes.shareGone);
  const isOwn = share.maker === account.uin;
  if (!isOwn && !managesLinksOf(context, store.spaces.byId(share.space)!)) {
    throw new Refusal(resultCodes.notAllowed);
  }
  return share;
}

function managesLinksOf(context: CommandContext, { top_folder }: Space): boolean {
  // Managing a space means having the right to manage its top folder.
  return may(context, 'manage', context.store.folders.byId(top_folder)!);
}

function checkLevel(context: CommandContext, share: Share, level: number): void {
  if (!isLinkLevel(level)) throw new Refusal(resultCodes.badRequest);
  // Smaller levels allow more, so `topLevel` is the lowest number that the caller may give. If it
  // is 40, then 50 passes and 20 is refused.
  if (level < topLevel(context, share)) throw new Refusal(resultCodes.notAllowed);
}
