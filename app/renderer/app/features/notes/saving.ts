import { watch } from 'vue';
import { announce } from '@core/changes';
import { failureText } from '@shared/base/failureText';
import { NoteType, type NoteNode } from '@shared/model/noteNode';
import { driveSpace } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { isEditable, type NoteState } from './noteState';
import { nameAfter } from './storedForm/noteHead';
import { hasPreviews } from './storedForm/previews';
import { picturesIn, unanswered, write } from './writing';

/** What an editor tells of its note after a change by the user. Absent fields stay. */
export interface NoteEdit {
  /** The note that the editor was loaded from, open or not. */
  note: NoteNode;
  /** In the stored form: it is sent as it is. */
  content: string;
  name?: string;
  summary?: string;
  thumbUrl?: string;
  /** Neither text nor picture: such a note is never sent, and is dropped when it is left. */
  isEmpty: boolean;
}

const MOST_PICTURES = 100;
const SAVED_MARK_TIME = 300;
/** For pictures; who deletes their note looks on. */
const LONGEST_WAIT = 30_000;

const lastRequests = new WeakMap<NoteNode, Promise<unknown>>();
const waitingSaves = new WeakMap<NoteNode, Promise<boolean>>();
/** What keeps notes from being saved, as the user was told: it is not said anew at each try. */
const toldFailures = new WeakMap<NoteNode, string>();

export function editNote(state: NoteState, edit: NoteEdit): void {
  const { note } = edit;
  if (!isEditable(note)) return;
  state.edited.add(note);
  note.setContent(edit.content);
  if (edit.name !== undefined) note.setName(nameAfter(note.getName(), edit.name));
  note.setSummary(edit.summary ?? note.getSummary());
  note.setThumbUrl(edit.thumbUrl ?? note.getThumbUrl());
  if (edit.isEmpty) state.emptied.add(note);
  else state.emptied.delete(note);
}

/** The requests that change one note go out one after the other. */
export function inTurn<Result>(note: NoteNode, request: () => Promise<Result>): Promise<Result> {
  const result = (lastRequests.get(note) ?? Promise.resolve()).then(request, request);
  lastRequests.set(note, result);
  return result;
}

/** Answers whether the service has the text that the note held at this call, or a later one. */
export function saveNote(state: NoteState, note: NoteNode): Promise<boolean> {
  const save =
    waitingSaves.get(note) ??
    inTurn(note, async () => {
      waitingSaves.delete(note);
      return !needsSaving(state, note) || send(state, note);
    });
  waitingSaves.set(note, save);
  return save;
}

/** Who asks for it hears anew why it failed. */
export function saveOnRequest(state: NoteState, note: NoteNode): Promise<boolean> {
  toldFailures.delete(note);
  return saveNote(state, note);
}

/** Before a note is deleted: answers whether the service has it, with the pictures that were on their way. */
export async function saveWhole(state: NoteState, note: NoteNode): Promise<boolean> {
  const isSaved = await saveOnRequest(state, note);
  if (!isSaved || !awaitsPicture(note)) return isSaved;
  await new Promise((end) => {
    watch(() => awaitsPicture(note), end, { once: true });
    setTimeout(end, LONGEST_WAIT);
  });
  if (!awaitsPicture(note)) return saveNote(state, note);
  zvToast.warn('笔记中的图片还在上传，请稍后再删除');
  return false;
}

/** Answers whether all of them were saved. */
export async function saveAll(state: NoteState): Promise<boolean> {
  const results = await Promise.all(unsavedNotes(state).map((note) => saveNote(state, note)));
  return results.every(Boolean);
}

/** Those that wait for a picture count, too. */
export function unsavedNotes(state: NoteState): NoteNode[] {
  return [...state.edited].filter(
    (note) => needsSaving(state, note) || note.getStatus() === 'saving' || awaitsPicture(note),
  );
}

export function awaitsPicture(note: NoteNode): boolean {
  return isEditable(note) && hasPreviews(note.getContent());
}

function needsSaving(state: NoteState, note: NoteNode): boolean {
  return note.isChanged() && isEditable(note) && !state.emptied.has(note);
}

async function send(state: NoteState, note: NoteNode): Promise<boolean> {
  const content = note.getContent();
  if (note.getNoteType() === NoteType.richText && picturesIn(content) > MOST_PICTURES) {
    tellFailure(note, '笔记图片个数超过限制,请删除图片后再试,笔记保存失败', 'warn');
    return false;
  }
  note.setStatus('saving');
  try {
    const answer = await write(state, note);
    if (answer.diff_version !== note.getDiffVersion()) {
      note.setDiffVersion(answer.diff_version ?? Date.now());
      note.setModifyTime(answer.note_mtime ?? Date.now());
    }
  } catch (failure) {
    // The request may have arrived all the same, so no text counts as saved any more.
    note.setOriContent('');
    note.setStatus('');
    tellFailure(note, `保存失败:${failureText(failure, '')}`, 'error');
    return false;
  }
  toldFailures.delete(note);
  note.setOriContent(content);
  note.setStatus('saved');
  unanswered.delete(note);
  setTimeout(() => note.getStatus() === 'saved' && note.setStatus(''), SAVED_MARK_TIME);
  state.noteList = sorted(state.noteList);
  announce({ space: driveSpace });
  return true;
}

function tellFailure(note: NoteNode, text: string, kind: 'warn' | 'error'): void {
  if (toldFailures.get(note) !== text) zvToast[kind](text);
  toldFailures.set(note, text);
}

/** New notes first, then the latest. Deleted ones keep the order in which they were deleted. */
export function sorted(notes: NoteNode[]): NoteNode[] {
  if (notes[0]?.hasDeleted()) return notes;
  const rank = (note: NoteNode) => (note.getId() ? note.getModifyTime() : Number.MAX_SAFE_INTEGER);
  return [...notes].sort((left, right) => rank(right) - rank(left));
}
