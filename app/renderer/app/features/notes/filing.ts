import type { NoteNode } from '@shared/model/noteNode';
import { zvToast } from '@shared/ui';
import { nameGroupOf, recount } from './counts';
import { loadNotes, switchGroup } from './listing';
import { ALL_NOTES, noteService, UNGROUPED, type NoteGroup, type NoteState } from './noteState';
import { discard, isWrittenOn, removeLocalNote } from './opening';
import { inTurn, saveWhole, unsavedNotes } from './saving';

/**
 * The note reaches the recycle bin with its last text and pictures, or stays: the failed save has said why, or the
 * user has written on meanwhile.
 */
export async function removeNote(state: NoteState, note: NoteNode): Promise<void> {
  const text = note.getContent();
  const isSent = note.getId() !== '' || state.wantedIds.has(note);
  if (isSent && !(await saveWhole(state, note))) return;
  await inTurn(note, async () => isWrittenOn(state, note, text) || discard(state, note));
  if (note.getId() && note.hasDeleted()) zvToast.ok('笔记已删除');
}

export async function removeNotePermently(state: NoteState, note: NoteNode): Promise<void> {
  const { rsp_item_list } = await noteService.clearRecycleNote({ note_ids: [note.getId()] });
  recount(state);
  const refused = rsp_item_list?.find(({ retcode }) => retcode);
  if (refused) {
    void loadNotes(state, true);
    throw new Error(refused.retmsg);
  }
  removeLocalNote(state, note);
  zvToast.ok('笔记已彻底删除');
}

/** A second press while the first is being carried out finds the note restored. */
export function revertNote(state: NoteState, note: NoteNode): Promise<void> {
  return inTurn(note, async () => {
    if (!note.hasDeleted()) return;
    const { rsp_item_list } = await noteService.restoreRecycleNote({ note_ids: [note.getId()] });
    recount(state);
    if (!rsp_item_list?.some(({ retcode }) => !retcode)) {
      void loadNotes(state, true);
      throw new Error('笔记还原失败');
    }
    if (state.curGroupId < 0) removeLocalNote(state, note);
    else void loadNotes(state, true);
    note.setDeleted(false);
    zvToast.ok('笔记已还原');
  });
}

export function moveNote(state: NoteState, note: NoteNode, groupId: number): Promise<void> {
  return inTurn(note, async () => {
    const request = { note_ids: [note.getId()], dst_group_id: groupId };
    const [result] = (await noteService.moveNoteToGroup(request)).ret_msg;
    if (!result || result.retcode) throw new Error(result?.retmsg);
    note.setGroupId(groupId);
    nameGroupOf(state, note);
    recount(state);
    if (state.curGroupId > 0 && state.curGroupId !== groupId) removeLocalNote(state, note);
  });
}

export async function addGroup(state: NoteState, name: string): Promise<number> {
  const { group_item } = await noteService.addNoteGroup({ group_name: name });
  const { group_id = 0, group_name = name } = group_item;
  const others = state.groupList.filter((group) => group.group_id !== group_id);
  state.groupList = [...others, { group_id, group_name, note_count: 0, is_default: false }];
  recount(state);
  zvToast.ok('新建分组成功！');
  return group_id;
}

export async function renameGroup(state: NoteState, group: NoteGroup, name: string) {
  const { group_id, group_name: src_group_name } = group;
  await noteService.modifyNoteGroup({ group_id, src_group_name, dst_group_name: name });
  state.groupList = state.groupList.map((each) =>
    each.group_id === group_id ? { ...each, group_name: name } : each,
  );
  recount(state);
  zvToast.ok('修改分组名成功！');
}

/** Its notes reach the recycle bin with their last text and pictures, or the group stays. */
export async function removeGroup(state: NoteState, group: NoteGroup): Promise<void> {
  const unsaved = unsavedNotes(state).filter((note) => note.getGroupId() === group.group_id);
  const saves = await Promise.all(unsaved.map((note) => saveWhole(state, note)));
  if (!saves.every(Boolean)) return;
  await noteService.deleteNoteGroup(group);
  state.groupList = state.groupList.filter(({ group_id }) => group_id !== group.group_id);
  for (const note of [...state.drafts, ...state.known.values()]) {
    if (note.getGroupId() === group.group_id) note.setGroupId(UNGROUPED.group_id);
  }
  recount(state);
  zvToast.ok('笔记分组删除成功！');
  if (state.curGroupId === group.group_id) await switchGroup(state, ALL_NOTES.group_id);
  else if (state.curGroupId <= 0) await loadNotes(state, true);
}
