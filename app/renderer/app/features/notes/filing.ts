/*
 * Deletes, restores and moves notes, and adds, renames and deletes their groups. Deleting a note
 * or a group goes through `removeWhole`, which saves unsaved text before it removes anything.
 * Restoring, moving and the changes of groups touch the local notes and groups only once the
 * service has answered, so a request that throws leaves those as they were. `recount` then fetches
 * the counts again and makes a list that is still on its way load once more.
 */
import { announce } from '@core/changes';
import { store } from '@core/store';
import { driveSpace } from '@shared/spaces';
import { inSameEvent, zvConfirm, zvToast } from '@shared/ui';
import { nameGroupOf, recount } from './counts';
import { loadNotes, showRefusal, switchGroup } from './listing';
import { ALL_NOTES, noteService, UNGROUPED, type NoteGroup, type NoteState } from './noteState';
import { discard, forget, isWrittenOn, removeLocalNote } from './opening';
import type { OwnNote } from './ownNote';
import { saveOnRequest, unsavedNotes } from './saving';

/** The note stays when the user has written on meanwhile. One that the service never took just goes. */
export async function removeNote(state: NoteState, note: OwnNote): Promise<void> {
  const text = note.getContent();
  const question = { title: '删除笔记', item: note.getName() };
  // Its first save may be under way, and refused.
  const mayBeStored = await inSameEvent(note.inTurn(async () => note.mayBeStored()));
  // Without a stored note there is nothing to save: `every` holds for the empty list, so the
  // removal runs at once and no question can come up.
  return removeWhole(state, mayBeStored ? [note] : [], question, async () => {
    // The text is compared only when the note's turn comes, so whatever was typed during the save
    // still counts.
    await note.inTurn(async () => isWrittenOn(state, note, text) || discard(state, note));
    if (note.mayBeStored() && note.hasDeleted()) zvToast.ok('笔记已删除');
  });
}

/**
 * Notes reach the recycle bin with their last text, or stay: the failed save has said why. Where the service refuses
 * that text, the user decides.
 */
async function removeWhole(
  state: NoteState,
  notes: OwnNote[],
  question: { title: string; item: string },
  remove: () => Promise<void>,
): Promise<void> {
  const saves = await inSameEvent(Promise.all(notes.map((note) => saveOnRequest(state, note))));
  if (saves.every(Boolean)) return remove();
  // One failure that is no refusal ends it all. With saves of `[true, false]`, the second note
  // decides: refused, the user is asked; otherwise nothing is removed.
  if (notes.some(({ isRefused }, place) => !saves[place] && !isRefused)) return;
  zvConfirm.alert({
    ...question,
    msg: '最后的修改无法保存，仍要删除吗？',
    desc: '"最近删除"中将只有上次保存的内容',
    // The caller's promise has settled by the time the user answers, so a failure has to be shown
    // from here.
    ok: () => remove().catch(showRefusal(state)),
  });
}

export async function removeNotePermently(state: NoteState, note: OwnNote): Promise<void> {
  const { rsp_item_list } = await noteService.clearRecycleNote({ note_ids: [note.getId()] });
  recount(state);
  // Any `retcode` but zero is a refusal; an answer without a list passes as success.
  const refused = rsp_item_list?.find(({ retcode }) => retcode);
  if (refused) {
    void loadNotes(state, true);
    throw new Error(refused.retmsg);
  }
  removeLocalNote(state, note);
  void store.dispatch('userInfo/loadSpaceFlowInfo');
  zvToast.ok('笔记已彻底删除');
}

/** A second press while the first is being carried out finds the note restored. */
export function revertNote(state: NoteState, note: OwnNote): Promise<void> {
  return note.inTurn(async () => {
    if (!note.hasDeleted()) return;
    const { rsp_item_list } = await noteService.restoreRecycleNote({ note_ids: [note.getId()] });
    recount(state);
    // Stricter than the permanent deletion: a missing or empty list counts as failure here.
    if (!rsp_item_list?.some(({ retcode }) => !retcode)) {
      void loadNotes(state, true);
      throw new Error('笔记还原失败');
    }
    if (state.curGroupId < 0) removeLocalNote(state, note);
    else void loadNotes(state, true);
    note.setDeleted(false);
    announce({ space: driveSpace });
    zvToast.ok('笔记已还原');
  });
}

export function moveNote(state: NoteState, note: OwnNote, groupId: number): Promise<void> {
  return note.inTurn(async () => {
    if (note.getGroupId() === groupId) return;
    const request = { note_ids: [note.getId()], dst_group_id: groupId };
    const [result] = (await noteService.moveNoteToGroup(request)).ret_msg;
    if (!result || result.retcode) throw new Error(result?.retmsg);
    note.setGroupId(groupId);
    // The name is looked up by the note's group id, which therefore has to be set first.
    nameGroupOf(state, note);
    recount(state);
    // With group 20 on show, a move to 30 takes the note off the list; a list whose id isn't
    // positive keeps it.
    if (state.curGroupId > 0 && state.curGroupId !== groupId) removeLocalNote(state, note);
    zvToast.ok('移动分组成功！');
  });
}

export async function addGroup(state: NoteState, name: string): Promise<number> {
  const { group_item } = await noteService.addNoteGroup({ group_name: name });
  const { group_id = 0, group_name = name } = group_item;
  // An id that is listed already is replaced, so that no group stands there twice.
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

/** Who writes on in one of its notes keeps that one. */
export function removeGroup(state: NoteState, group: NoteGroup): Promise<void> {
  // Evaluated again after the request, since notes may have come into the group or left it
  // meanwhile.
  const inGroup = () =>
    [...state.notes.values()].filter((note) => note.getGroupId() === group.group_id);
  const texts = new Map(inGroup().map((note) => [note, note.getContent()]));
  const unsaved = unsavedNotes(state).filter((note) => texts.has(note));
  const question = { title: '删除分组', item: group.group_name };
  return removeWhole(state, unsaved, question, async () => {
    await noteService.deleteNoteGroup(group);
    announce({ space: driveSpace });
    state.groupList = state.groupList.filter(({ group_id }) => group_id !== group.group_id);
    for (const note of inGroup()) {
      const text = texts.get(note);
      // A note without a remembered text joined after the start, so nobody agreed to its deletion:
      // it stays, ungrouped.
      if (text === undefined || isWrittenOn(state, note, text)) {
        note.setGroupId(UNGROUPED.group_id);
      } else forget(state, note);
    }
    recount(state);
    zvToast.ok('笔记分组删除成功！');
    // Another group's list, with a positive id, held none of these notes and needs no reload.
    if (state.curGroupId === group.group_id) await switchGroup(state, ALL_NOTES.group_id);
    else if (state.curGroupId <= 0) await loadNotes(state, true);
  });
}
