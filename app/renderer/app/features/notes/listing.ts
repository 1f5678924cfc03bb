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
  const notes = await fetchPage(state, 0, keepsOpen ? state.noteList.length : 0, isUnasked);
  if (!notes) return;
  const isRecycled = state.curGroupId === DELETED_NOTES.group_id;
  const open = state.curEditNoteNode;
  const listed = notes.filter((note) => note === open || !note.isBlank);
  state.noteList = isRecycled ? listed : sorted([...new Set([...ownNotes(state), ...listed])]);
  if (state.opening && state.noteList.includes(state.opening)) return;
  const isListed = open !== null && state.noteList.includes(open);
  if (state.turns.opening !== opening && (isListed || !open)) return;
  const stays = isListed && (keepsOpen || isAheadOfService(open));
  const neighbour = keepsOpen
    ? state.noteList[Math.min(place, state.noteList.length - 1)]
    : undefined;
  await openNote(state, stays ? open : (neighbour ?? state.noteList[0]));
}

/** Only the recycle bin comes in pages. */
export async function loadMoreNotes(state: NoteState): Promise<void> {
  if (state.isLoading || state.loadDone) return;
  const notes = await fetchPage(state, state.noteList.length);
  if (notes) state.noteList = [...new Set([...state.noteList, ...notes])];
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

/** Nothing when it failed or a later load has taken its place. */
async function fetchPage(
  state: NoteState,
  start: number,
  atLeast = 0,
  isUnasked = false,
): Promise<OwnNote[] | undefined> {
  const isLatest = takeTurn(state, 'list');
  const { listChanges } = state;
  state.isLoading = true;
  state.loadFailure = null;
  try {
    const { items, isLast } = await askService(state.curGroupId, start, atLeast);
    if (!isLatest()) return undefined;
    if (listChanges !== state.listChanges) {
      return await fetchPage(state, start && state.noteList.length, atLeast, isUnasked);
    }
    state.isLoading = false;
    state.loadDone = isLast;
    return [...new Set(items.map((item) => adopt(state, item)))];
  } catch (failure) {
    if (!isLatest()) return undefined;
    state.isLoading = false;
    state.loadFailure = failure;
    if (!isUnasked) showFailure(failure);
    return undefined;
  }
}

async function askService(groupId: number, start: number, atLeast: number) {
  const page = { ...FIRST_PAGE, start, groupId, count: Math.max(FIRST_PAGE.count, atLeast) };
  if (groupId !== DELETED_NOTES.group_id) {
    return { items: (await noteService.fetchNoteList(page)).items, isLast: true };
  }
  const { note_item_list = [], finish_flag } = await noteService.fetchRecycleNoteList(page);
  return { items: note_item_list, isLast: Boolean(finish_flag) };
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
