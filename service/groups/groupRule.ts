/*
 * Decides who may do what in a group's space and turns deeds there into news for the group.
 * `allows` asks for membership first, then the kind of need, then where the item came from. Every
 * answer reads the store anew, so a right ends together with the membership.
 */
import { resultCodes } from '@protocol';
import { isFile, type Deed, type Item, type Question, type SpaceRule } from '../rights';
import type { Store } from '../store';

const newsVerbs: Partial<Record<Deed['action'], string>> = {
  uploaded: '上传了',
  replaced: '更新了',
  made: '新建了',
  copied: '添加了',
  saved: '添加了',
  renamed: '重命名了',
  deleted: '删除了',
};

/** All members read and add. The owner changes everything, the others only what is theirs. */
export function groupRule({ groups }: Store): SpaceRule {
  const isMember = ({ caller, space }: Question) => groups.isMember(space.id, caller.uin);
  // A folder counts as a member's own while everything in it is theirs too. Once Mira puts a file
  // into Tom's folder, Tom can no longer delete that folder.
  const cameFrom = (item: Item, uin: number) =>
    item.creator === uin && (isFile(item) || groups.holdsOnlyItemsOf(item, uin));

  function allows(question: Question): boolean {
    const { caller, need, space, item } = question;
    if (!isMember(question)) return false;
    if (need === 'read' || need === 'add' || caller.uin === space.owner) return true;
    // `manage` stays with the owner, even for items that the member has added.
    return need !== 'manage' && cameFrom(item, caller.uin);
  }

  return {
    allows,
    replacingNeeds: 'change',
    // Someone who is no member gets no special code, so the answer doesn't speak of a group item.
    refusalCode: (question) => (isMember(question) ? resultCodes.notOwnGroupItem : undefined),
    record(uin, { action, item }, space) {
      // A deed without a verb in the table makes no news.
      const verb = newsVerbs[action];
      if (verb) groups.tell(space.id, uin, `${verb}“${item.name}”`);
    },
  };
}
