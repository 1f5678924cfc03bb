/*
 * Creates, changes, disbands, leaves and lists groups. Changing and disbanding require the owner,
 * leaving requires a member who is not the owner. Disbanding has two stages: the command takes the
 * group away and clears its top folder, and the stored content is freed in steps after the commit.
 */
import { resultCodes } from '@protocol';
import type { Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { Refusal } from '../refusal';
import { checkName } from '../store/names';
import { requireGroupOfKey, requireOwnGroup } from './access';
import { groupRecord } from './records';

const MOST_OWN_GROUPS = 1000;

/** The commands about groups as a whole. */
export const groupCommands: Commands = {
  ShareDirDirCreate(context, { dir_name: name = '', dir_desc, dir_type }) {
    const { groups } = context.store;
    const { uin } = context.account;
    checkName(name);
    // Groups that the caller has merely joined don't count. With 999 of their own one more is
    // allowed, with 1000 it is refused.
    const own = groups.ofMember(uin).filter(({ owner }) => owner === uin);
    if (own.length >= MOST_OWN_GROUPS) throw new Refusal(resultCodes.tooManyGroups);
    return { dir: groupRecord(context, groups.add(uin, name, dir_desc, dir_type)) };
  },

  ShareDirDirModify(context, { owner, dir_name: name = '', dir_desc }) {
    const { folders, groups } = context.store;
    const { space, top_folder, description } = requireOwnGroup(context, owner);
    checkName(name);
    folders.rename(top_folder, name);
    // A missing description keeps the old one, while an empty text replaces it.
    groups.describe(space, dir_desc ?? description);
    // Read again, because the group fetched by the check still has the old description.
    return { dir: groupRecord(context, groups.ofSpace(space)!) };
  },

  ShareDirDirDelete(context, { owner }) {
    const { commits, folders, groups, recycleBin } = context.store;
    const { space, top_folder } = requireOwnGroup(context, owner);
    groups.remove(space);
    recycleBin.clearTop(folders.byId(top_folder)!);
    function* freeing() {
      // With what was deleted from it just before: the space can't go without that.
      yield* recycleBin.free(space);
      groups.removeClearedSpaces();
    }
    // Calling `freeing()` runs none of its body yet. Its steps begin after this command's changes
    // are committed, and the space is removed after the last of them.
    context.afterCommit(() => commits.begin(freeing()));
    return {};
  },

  ShareDirDirLeave(context, { dir_key, uin }) {
    const { space, owner } = requireGroupOfKey(context, dir_key);
    // Members can take out nobody but themselves, and the owner can't leave: `groupRecord` relies
    // on finding the owner among the members.
    if (uin !== context.account.uin || uin === owner) throw new Refusal(resultCodes.notAllowed);
    context.store.groups.leave(space, uin);
    context.store.groups.tell(space, uin, '退出了共享组');
    return {};
  },

  *ShareDirDirList(context) {
    const { groups } = context.store;
    const { uin } = context.account;
    return {
      dir_list: yield* mapInSteps(groups.ofMember(uin), (group) =>
        groups.isMember(group.space, uin) ? groupRecord(context, group) : undefined,
      ),
    };
  },
};
