import type { SdkError } from '@bridge';
import { announce } from '@core/changes';
import { store } from '@core/store';
import { resultCodes } from '@protocol/resultCodes';
import { NoteNode } from '@shared/model/noteNode';
import { driveSpace } from '@shared/spaces';
import { countNew, nameGroupOf, recount } from './counts';
import { noteService, showFailure, takeTurn, type NoteState } from './noteState';
import type { OwnNote } from './ownNote';
import { addressOf } from './previewAddresses';
import { awaitsPicture, saveNote } from './saving';
import { replacePreviews } from './storedForm/previews';
import { endFirstSave, findStored, isRefusal } from './writing';

/** The last call wins. Unsaved text is never replaced by what the service has. */
export async function openNote(state: NoteState, note: OwnNote | undefined): Promise<void> {
  const isLatest = takeTurn(state, 'opening');
  if (state.curEditNoteNode) void saveNote(state, state.curEditNoteNode);
  if (!note) return showNote(state, null);
  state.opening = note === state.curEditNoteNode ? null : note;
  if (!isAheadOfService(note)) {
    try {
      await loadText(state, note, isLatest);
    } catch (failure) {
      if (!isLatest()) return;
      // Without a line, the text that came before is there to be read, and to be written in.
      if (note.base === undefined || isRefusal(failure)) {
        state.opening = null;
        showFailure(failure);
        store.commitIfLoaded('zvnote/goOnAnew');
        const isGone = (failure as SdkError).ret === resultCodes.noteGone;
        return isGone ? forgetListed(state, note) : undefined;
      }
    }
  }
  if (!isLatest()) return;
  if (state.noteList.includes(note)) showNote(state, note);
  else state.opening = null;
}

export async function loadText(
  state: NoteState,
  note: OwnNote,
  isWanted = () => true,
): Promise<void> {
  const request = { noteId: note.getId(), isFromRecycle: note.hasDeleted() };
  const { item } = await noteService.fetchNoteDetail(request);
  if (isWanted()) takeContent(state, note, new NoteNode(item));
}

/** The note that was open is saved, or dropped when it is empty. */
export function showNote(state: NoteState, note: OwnNote | null): void {
  const left = state.curEditNoteNode;
  takeTurn(state, 'opening');
  state.opening = null;
  left?.setSelected(false);
  note?.setSelected(true);
  if (note) nameGroupOf(state, note);
  state.curEditNoteNode = note;
  if (!left || left === note) return;
  if (left.isBlank) dropEmptied(state, left).catch(showFailure);
  else void saveNote(state, left);
}

/** Somebody has deleted it since the list came. */
function forgetListed(state: NoteState, note: OwnNote): Promise<void> | undefined {
  const place = state.noteList.indexOf(note);
  state.noteList = state.noteList.filter((each) => each !== note);
  recount(state);
  if (state.curEditNoteNode) return undefined;
  return openNote(state, state.noteList[place] ?? state.noteList.at(-1));
}

/** Takes a note out of the list; when it was the open one, its neighbour opens. */
export function removeLocalNote(state: NoteState, note: OwnNote): void {
  const place = state.noteList.indexOf(note);
  state.noteList = state.noteList.filter((each) => each !== note);
  if (state.curEditNoteNode !== note) return;
  showNote(state, null);
  void openNote(state, state.noteList[place] ?? state.noteList.at(-1));
}

/**
 * A note of the service goes to the recycle bin with its last saved text; one that never left just goes. Who writes
 * on before the service has answered keeps the note: its next save makes a new one.
 */
export async function discard(state: NoteState, note: OwnNote): Promise<void> {
  if (note.hasDeleted()) return;
  const text = note.getContent();
  const isOnlyHere = !note.mayBeStored();
  if (!isOnlyHere) {
    await endFirstSave(note);
    await noteService.deleteNote({ note_ids: [note.getId()] });
    announce({ space: driveSpace });
  }
  if (isWrittenOn(state, note, text)) return recount(state);
  forget(state, note);
  if (isOnlyHere) countNew(state, note, -1);
  else recount(state);
  if (state.curGroupId >= 0) removeLocalNote(state, note);
}

/** Whoever still has it can't write in it any more. The recycle bin lists it as it is there. */
export function forget({ notes, written }: NoteState, note: OwnNote): void {
  note.setDeleted(true);
  notes.delete(note.getId());
  written.delete(note);
}

/** Whether the user has changed the text since. Pictures may have arrived in it, or all of it from the service. */
export function isWrittenOn({ written }: NoteState, note: OwnNote, text: string): boolean {
  return written.has(note) && note.getContent() !== replacePreviews(text, addressOf);
}

/** When the service keeps it after all, the next list shows it as it was saved last. */
function dropEmptied(state: NoteState, note: OwnNote): Promise<void> {
  state.noteList = state.noteList.filter((each) => each !== note);
  return note.inTurn(async () => {
    try {
      const stored = note.mayBeStored() ? await findStored(state, note) : undefined;
      // The user may have found it in another view meanwhile, and written on.
      if (!note.isBlank) return;
      const isTheirs = stored && stored.getDiffVersion() > note.getDiffVersion();
      if (isTheirs) void store.dispatchIfLoaded('zvnote/catchUp');
      else await discard(state, note);
    } finally {
      if (note.isBlank) forget(state, note);
    }
  });
}

export function isAheadOfService(note: OwnNote): boolean {
  return !note.isStored || note.isChanged() || awaitsPicture(note);
}

function takeContent({ written }: NoteState, note: OwnNote, stored: NoteNode): void {
  if (isAheadOfService(note) || stored.getDiffVersion() < note.getDiffVersion()) return;
  if (stored.getContent() !== note.getContent()) {
    written.delete(note);
    note.isBlank = false;
  }
  takeHead(note, stored);
  note.setDiffVersion(stored.getDiffVersion());
  note.setContent(stored.getContent());
  note.setOriContent(stored.getContent());
  note.base = stored.getContent();
  note.setArticleUrl(stored.getArticleUrl());
  const speech = stored.getSpeechNoteInfo();
  if (speech) note.setSpeechNoteInfo(speech);
}

/**
 * Title, summary and picture follow the text, so they too are kept while it is unsaved. The version is
 * that of the text, which the next save is to replace.
 */
export function takeHead(note: OwnNote, stored: NoteNode): void {
  if (isAheadOfService(note) || stored.getDiffVersion() < note.getDiffVersion()) return;
  note.setName(stored.getName());
  note.setSummary(stored.getSummary());
  note.setThumbUrl(stored.getThumbUrl());
  note.setModifyTime(stored.getModifyTime());
}
