/*
 * Answers the commands that list, add, rename and delete a user's note groups, and the one that
 * moves notes into a group. A group id is resolved through requireGroup, or through
 * requireOwnGroup where the group itself is about to change, and a new name passes freeName before
 * the store is written. Refusals are thrown and end the command, except for a missing note in a
 * move, which gets its own result code while the other notes go on.
 */
import { resultCodes, resultText } from '@protocol';
import type { CommandContext, Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { nameTooLong, Refusal } from '../refusal';
import { isUnseen } from '../store/names';
import { fixedNoteGroups, type NoteGroup } from '../store/noteGroups';
import { findNote, KEPT_FOR } from './noteCommands';

const LONGEST_NAME = 30;
const RESERVED_NAMES = ['全部笔记', '最近删除'];

export const groupCommands: Commands = {
  NoteGroupList(context) {
    const groups = context.store.noteGroups.list(context.account.uin);
    return { group_items: groups.map((group) => groupItem(context, group)) };
  },

  NoteGroupAdd(context, request) {
    const name = freeName(context, request.group_name);
    const group = context.store.noteGroups.add(context.account.uin, name);
    return { group_item: groupItem(context, group) };
  },

  NoteGroupModify(context, request) {
    const { id } = requireOwnGroup(context, request.group_id);
    const name = freeName(context, request.dst_group_name, id);
    context.store.noteGroups.rename(id, name);
    return { group_item: groupItem(context, { id, name }) };
  },

  NoteGroupDelete(context, request) {
    const { notes, noteGroups } = context.store;
    const { uin } = context.account;
    const { id } = requireOwnGroup(context, request.group_id);
    // The notes are listed by their group, so they go to the bin before the group is removed.
    // Nothing yields between the listing and the lookup, so each id still has its note.
    for (const note of notes.list(uin, id)) notes.recycle(notes.byId(note)!, KEPT_FOR);
    noteGroups.remove(uin, id);
    return {};
  },

  *NoteMoveToGroup(context, { note_ids = [], dst_group_id }) {
    const group = requireGroup(context, dst_group_id);
    const ret_msg = yield* mapInSteps(note_ids, (note_id) => {
      const note = findNote(context, note_id);
      const retcode = resultCodes.noteGone;
      if (!note) return { note_id, retcode, retmsg: resultText(retcode) };
      // The move runs in steps, so the group is looked up anew for each note: if it is gone by
      // then, the command is refused instead of filing notes under a missing group.
      context.store.notes.move(note, requireGroup(context, group.id).id);
      return { note_id, retcode: 0 };
    });
    return { ret_msg, dst_group_item: groupItem(context, group) };
  },
};

function groupItem({ store, account }: CommandContext, { id, name }: NoteGroup) {
  return { group_id: id, group_name: name, note_count: store.notes.count(account.uin, id) };
}

function requireGroup({ store, account }: CommandContext, id?: number): NoteGroup {
  const group = store.noteGroups.find(account.uin, id);
  if (!group) throw new Refusal(resultCodes.pictureGroupGone);
  return group;
}

function requireOwnGroup(context: CommandContext, id?: number): NoteGroup {
  const group = requireGroup(context, id);
  // includes compares by identity, so this works as long as find answers the very objects of
  // fixedNoteGroups.
  if (fixedNoteGroups.includes(group)) throw new Refusal(resultCodes.pictureGroupFixed);
  return group;
}

function freeName({ store, account }: CommandContext, wanted = '', ownId?: number): string {
  const name = wanted.trim();
  if (isUnseen(name)) throw new Refusal(resultCodes.nameEmpty);
  // Spread into code points, so that a character such as 𠮷 counts once and not as two.
  if ([...name].length > LONGEST_NAME) throw nameTooLong(`${LONGEST_NAME}个字符`);
  // A group that is renamed may keep its own name. Without an ownId no group is left out.
  const others = store.noteGroups.list(account.uin).filter(({ id }) => id !== ownId);
  if (RESERVED_NAMES.includes(name) || others.some((group) => group.name === name)) {
    throw new Refusal(resultCodes.pictureGroupNameTaken);
  }
  return name;
}
