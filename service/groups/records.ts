/*
 * Builds the records that clients see of groups and their folders, joining rows of folders,
 * members, spaces and accounts. Both functions only read.
 */
import type { DirItem, ShareDirRecord } from '@protocol';
import type { CommandContext } from '../commands/command';
import { dirItem } from '../commands/items';
import type { Store } from '../store';
import type { Group } from '../store/groups';

export function groupRecord(context: CommandContext, group: Group): ShareDirRecord {
  const { folders, groups, spaces } = context.store;
  const members = groups.members(group.space);
  // Copies just number and name, so that one member's unread mark doesn't reach the others.
  const users = members.map(({ uin, nickname }) => ({ uin, nickname }));
  // Relies on the owner being a member for as long as the group exists.
  const owner = users.find(({ uin }) => uin === group.owner)!;
  return {
    dir_item: {
      ...dirItem(context, folders.byId(group.top_folder)!),
      ext_info: { owner_uin: owner.uin, owner_nickname: owner.nickname },
    },
    create_user: owner,
    dir_desc: group.description,
    file_count: spaces.byId(group.space)!.files,
    user_count: users.length,
    user_list: users,
    dir_type: group.type,
    recent_op_info: { create_time: group.news_time, desc: group.news },
    has_red_dot: members.find(({ uin }) => uin === context.account.uin)?.has_news ?? 0,
    top_flag: 0,
  };
}

export function withCreator({ folders, accounts }: Store, item: DirItem): DirItem {
  // The folder must still be stored. If it has no creator or the account isn't found, the owner
  // fields are left undefined.
  const creator = accounts.byUin(folders.byKey(item.dir_key!)!.creator ?? 0);
  return { ...item, ext_info: { owner_uin: creator?.uin, owner_nickname: creator?.nickname } };
}
