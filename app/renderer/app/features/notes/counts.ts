import { store } from '@core/store';
import {
  ALL_NOTES,
  DELETED_NOTES,
  FIRST_PAGE,
  noteService,
  takeTurn,
  UNGROUPED,
  type NoteState,
} from './noteState';
import type { OwnNote } from './ownNote';

const DEFAULT_GROUPS = [1, 10, 20, 30];

/** The entries of the groups' menu: the service's groups between the two that every user has. */
export function shelves(state: NoteState) {
  return [
    { ...ALL_NOTES, note_count: state.totalNoteNum, is_default: true },
    ...state.groupList,
    { ...DELETED_NOTES, note_count: state.delNoteNum, is_default: true },
  ];
}

export function currentGroup(state: NoteState) {
  const all = shelves(state);
  return all.find(({ group_id }) => group_id === state.curGroupId) ?? all[0];
}

export async function loadNoteGroup(state: NoteState): Promise<void> {
  const isLatest = takeTurn(state, 'groups');
  const { group_items } = await noteService.fetchNoteGroup();
  if (!isLatest()) return;
  const added = newNotes(state);
  state.groupList = group_items.map(({ group_id = 0, group_name = '', note_count = 0 }) => ({
    group_id,
    group_name,
    note_count: note_count + added.filter((note) => note.getGroupId() === group_id).length,
    is_default: DEFAULT_GROUPS.includes(group_id),
  }));
  state.groupListLoadDone = true;
  const open = state.curEditNoteNode;
  if (!open) return;
  // Deleted elsewhere. What is written in the note goes on, in a new one without a group.
  if (!open.hasDeleted() && !groupOf(state, open)) open.setGroupId(UNGROUPED.group_id);
  nameGroupOf(state, open);
}

export async function loadTotalNotes(state: NoteState): Promise<void> {
  const isLatest = takeTurn(state, 'total');
  const { total_count = 0 } = await noteService.fetchNoteListNum(FIRST_PAGE);
  if (!isLatest()) return;
  state.totalNoteNum = total_count + newNotes(state).length;
  state.totalNotesLoadDone = true;
}

export async function loadDelNotes(state: NoteState): Promise<void> {
  const isLatest = takeTurn(state, 'deleted');
  const { total_count = 0 } = await noteService.fetchRecycleNoteList(FIRST_PAGE);
  if (isLatest()) state.delNoteNum = total_count;
}

export async function loadCounts(state: NoteState): Promise<void> {
  await Promise.all([loadNoteGroup(state), loadTotalNotes(state), loadDelNotes(state)]);
}

/** Notes came, went or changed their group. The counts are the service's, so they can't drift. */
export function recount(state: NoteState): void {
  state.listChanges += 1;
  const leaveGone = () => {
    const isGone = currentGroup(state).group_id !== state.curGroupId;
    if (isGone) void store.dispatchIfLoaded('zvnote/catchUp');
  };
  // The change itself has succeeded; the next one, or a refresh, counts again.
  loadCounts(state).then(leaveGone, () => undefined);
}

/** They are counted like the service's. */
function newNotes({ written }: NoteState): OwnNote[] {
  return [...written].filter((note) => !note.isStored);
}

export function countNew(state: NoteState, note: OwnNote, change: 1 | -1): void {
  state.totalNoteNum += change;
  const group = groupOf(state, note);
  if (group) group.note_count += change;
}

export function nameGroupOf(state: NoteState, note: OwnNote): void {
  note.setGroupName(
    groupOf(state, note)?.group_name ?? (note.getGroupName() || UNGROUPED.group_name),
  );
}

function groupOf({ groupList }: NoteState, note: OwnNote) {
  return groupList.find(({ group_id }) => group_id === note.getGroupId());
}
