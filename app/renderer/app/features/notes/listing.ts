import type { NoteItem } from '@protocol';
import { NoteType, type NoteNode } from '@shared/model/noteNode';
import { countNew, currentGroup, loadCounts } from './counts';
import {
  ALL_NOTES,
  DELETED_NOTES,
  FIRST_PAGE,
  noteService,
  showFailure,
  takeTurn,
  UNGROUPED,
  type NoteGroup,
  type NoteState,
} from './noteState';
import { DeletedNotes } from './deletedNotes';
import { headOf, newNoteId, OwnNote } from './ownNote';
import { isAheadOfService, openNote, showNote, takeHead } from './opening';
import { sorted } from './saving';
import { takeAsStored } from './writing';

/** The last group chosen wins. */
export function switchGroup(state: NoteState, groupId: number): Promise<void> {
  showNote(state, null);
  state.curGroupId = groupId;
  state.noteList = [];
  state.loadDone = false;
  // The list tells why the service is away.
  loadCounts(state).catch(() => undefined);
  return loadNotes(state);
}

/**
 * Counts and lists anew. The group on show may have been deleted elsewhere. Who only comes back to the notes
 * (`keepsOpen`) hasn't asked for it, and isn't told when it fails.
 */
export async function renewNotes(state: NoteState, keepsOpen?: boolean): Promise<void> {
  const counted = loadCounts(state).catch(keepsOpen ? () => undefined : showFailure);
  // Who comes back may be writing already: the list of a group that is gone would close their note.
  await Promise.all([counted, keepsOpen || loadNotes(state)]);
  const isGone = currentGroup(state).group_id !== state.curGroupId;
  if (isGone) state.curGroupId = ALL_NOTES.group_id;
  if (isGone || keepsOpen) await loadNotes(state, true);
}

/** For a change of notes or their groups: another machine may have changed them, too. */
export const showRefusal = (state: NoteState) => (failure: unknown) => {
  showFailure(failure);
  void renewNotes(state, true);
};

/** Lists the current group anew and opens its first note, unless the user is at another by then. */
export async function loadNotes(state: NoteState, isUnasked = false): Promise<void> {
  const keepsOpen = isUnasked || state.isFromOtherMod;
  const { opening } = state.turns;
  const place = state.noteList.indexOf(state.curEditNoteNode!);
  const isRecycled = state.curGroupId === DELETED_NOTES.group_id;
  const hasCome = await (isRecycled ? listDeleted : listGroup)(state, isUnasked);
  if (!hasCome) return;
  const open = state.curEditNoteNode;
  if (state.opening && state.noteList.includes(state.opening)) return;
  const isListed = open !== null && state.noteList.includes(open);
  if (state.turns.opening !== opening && (isListed || !open)) return;
  const stays = isListed && (keepsOpen || isAheadOfService(open));
  const neighbour = keepsOpen
    ? state.noteList[Math.min(place, state.noteList.length - 1)]
    : undefined;
  await openNote(state, stays ? open : (neighbour ?? state.noteList[0]));
}

export function createNote(state: NoteState, isMarkdown: boolean): void {
  if (state.curGroupId === DELETED_NOTES.group_id) void switchGroup(state, ALL_NOTES.group_id);
  showNote(state, addNote(state, isMarkdown));
}

/** A blank one. */
export function addNote(state: NoteState, isMarkdown: boolean, of = state.curGroupId): OwnNote {
  const isOwn = (group: NoteGroup) => group.group_id === of;
  const { group_id, group_name } = state.groupList.find(isOwn) ?? UNGROUPED;
  const now = Date.now();
  const item = {
    note_basic_info: {
      note_id: newNoteId(),
      note_type: isMarkdown ? NoteType.markdown : NoteType.richText,
      note_title: '新建笔记',
      note_ctime: now,
      note_mtime: now,
      group_id,
      group_name,
    },
    item_htmltext: { note_html_content: ' ' },
  };
  const note = new OwnNote(item, false);
  note.isBlank = true;
  state.notes.set(note.getId(), note);
  state.written.add(note);
  countNew(state, note, 1);
  const isShown = [of, ALL_NOTES.group_id].includes(state.curGroupId);
  if (isShown) state.noteList = [note, ...state.noteList];
  return note;
}

/** Brings a note that was found in another view to the top of all notes, and opens it. */
export async function topNote(state: NoteState, found: NoteNode): Promise<void> {
  if (state.curGroupId !== ALL_NOTES.group_id) void switchGroup(state, ALL_NOTES.group_id);
  // The other view keeps its own node, with its own selection.
  const note = state.notes.get(found.getId()) ?? adopt(state, { note_basic_info: headOf(found) });
  note.setDeleted(false);
  note.setModifyTime(Date.now());
  state.noteList = [...new Set([note, ...state.noteList])];
  const opened = openNote(state, note);
  await noteService.refreshNoteInfo({ note_id: note.getId() }).catch(showFailure);
  state.listChanges += 1;
  await opened;
  state.isFromOtherMod = false;
  note.setModifyTime(Date.now());
  state.noteList = sorted(state.noteList);
}

/** Answers whether it has come: it may fail, or a later list take its place. */
async function listDeleted(state: NoteState, isUnasked: boolean): Promise<boolean> {
  takeTurn(state, 'list');
  state.isLoading = false;
  state.loadFailure = null;
  const holder = new DeletedNotes(state);
  await state.deleted.load(holder, !isUnasked);
  return state.deleted.lists(holder) && !state.deleted.hasFailed;
}

/** The same for any other group, which comes whole. */
async function listGroup(state: NoteState, isUnasked: boolean): Promise<boolean> {
  const isLatest = takeTurn(state, 'list');
  const { listChanges, curGroupId: groupId } = state;
  state.deleted.stop();
  state.isLoading = true;
  state.loadFailure = null;
  try {
    const { items } = await noteService.fetchNoteList({ ...FIRST_PAGE, groupId });
    if (!isLatest()) return false;
    if (listChanges !== state.listChanges) return await listGroup(state, isUnasked);
    const open = state.curEditNoteNode;
    const notes = items.map((item) => adopt(state, item));
    const listed = notes.filter((note) => note === open || !note.isBlank);
    state.noteList = sorted([...new Set([...ownNotes(state), ...listed])]);
    state.loadDone = true;
  } catch (failure) {
    if (!isLatest()) return false;
    state.loadFailure = failure;
    if (!isUnasked) showFailure(failure);
  }
  state.isLoading = false;
  return state.loadFailure === null;
}

function adopt(state: NoteState, item: NoteItem): OwnNote {
  const stored = new OwnNote(item);
  const note = state.notes.get(stored.getId()) ?? stored;
  // Unsaved text outlives a deletion elsewhere: its next save makes a new note of it.
  if (stored.hasDeleted() && isAheadOfService(note)) return stored;
  takeAsStored(state, note);
  state.notes.set(note.getId(), note);
  takeHead(note, stored);
  note.setGroupId(stored.getGroupId());
  note.setDeleted(stored.hasDeleted());
  note.setClearTime(stored.getClearTime());
  return note;
}

/** The current group's notes that the service may not list: their text isn't there yet. */
function ownNotes({ written, curGroupId, curEditNoteNode }: NoteState): OwnNote[] {
  return [...written].filter(
    (note) =>
      isAheadOfService(note) &&
      (note === curEditNoteNode || !note.isBlank) &&
      (curGroupId === ALL_NOTES.group_id || curGroupId === note.getGroupId()),
  );
}
