import { announce } from '@core/changes';
import { store } from '@core/store';
import { failureText } from '@shared/base/failureText';
import { NoteType } from '@shared/model/noteNode';
import { driveSpace } from '@shared/spaces';
import { tellOfFailure, zvToast } from '@shared/ui';
import { isEditable, type NoteState } from './noteState';
import type { OwnNote } from './ownNote';
import { addressOf } from './previewAddresses';
import { joinChanges } from './storedForm/joinChanges';
import { nameAfter } from './storedForm/noteHead';
import { hasPreviews, replacePreviews, withoutPreviews } from './storedForm/previews';
import { isRefusal, part, picturesIn, write } from './writing';

/** What an editor tells of its note after a change by the user. Absent fields stay. */
export interface NoteEdit {
  /** The note that the editor was loaded from, open or not. */
  note: OwnNote;
  /** In the stored form: it is sent as it is. */
  content: string;
  /** What the editor held before, where the note may have got a newer text meanwhile. */
  before?: string;
  name?: string;
  summary?: string;
  thumbUrl?: string;
  /** Neither text nor picture: such a note is never sent, and is dropped when it is left. */
  isEmpty: boolean;
}

const MOST_PICTURES = 100;
const SAVED_MARK_TIME = 300;

export function editNote(state: NoteState, edit: NoteEdit): void {
  const { note } = edit;
  if (!isEditable(note)) return;
  state.written.add(note);
  note.setContent(intoPresent(edit));
  if (edit.name !== undefined) note.setName(nameAfter(note.getName(), edit.name));
  note.setSummary(edit.summary ?? note.getSummary());
  note.setThumbUrl(edit.thumbUrl ?? note.getThumbUrl());
  note.isBlank = edit.isEmpty;
}

/** An input method hands its words over when they are complete: others may have written in the note since the first key. */
function intoPresent(edit: NoteEdit): string {
  const { note } = edit;
  if (edit.before === undefined || edit.before === note.getContent()) return edit.content;
  // Pictures may have arrived since, too.
  const [before, content] = [edit.before, edit.content].map((text) =>
    replacePreviews(text, addressOf),
  ) as [string, string];
  if (before === note.getContent()) return content;
  const joined = joinChanges(before, content, note.getContent());
  if (joined !== undefined) return joined;
  part(note);
  return content;
}

/** Answers whether the service has the text that the note held at this call, or a later one. */
export function saveNote(state: NoteState, note: OwnNote): Promise<boolean> {
  return note.saveInTurn(async () => !needsSaving(note) || send(state, note));
}

/** Who asks for it hears anew why it failed. */
export function saveOnRequest(state: NoteState, note: OwnNote): Promise<boolean> {
  note.told = '';
  return saveNote(state, note);
}

/** Answers whether all of them were saved. */
export async function saveAll(state: NoteState): Promise<boolean> {
  const results = await Promise.all(unsavedNotes(state).map((note) => saveNote(state, note)));
  return results.every(Boolean);
}

/** Those that wait for a picture count, too. */
export function unsavedNotes(state: NoteState): OwnNote[] {
  return [...state.written].filter((note) => needsSaving(note) || awaitsPicture(note));
}

export function awaitsPicture(note: OwnNote): boolean {
  return isEditable(note) && hasPreviews(note.getContent());
}

function needsSaving(note: OwnNote): boolean {
  return note.isChanged() && isEditable(note) && !note.isBlank;
}

async function send(state: NoteState, note: OwnNote): Promise<boolean> {
  const content = note.getContent();
  if (note.getNoteType() === NoteType.richText && picturesIn(content) > MOST_PICTURES) {
    note.isRefused = true;
    tellOnce(note, '笔记图片个数超过限制,请删除图片后再试,笔记保存失败', zvToast.warn);
    return false;
  }
  note.setStatus('saving');
  const pictures = () => picturesIn(withoutPreviews(note.getOriContent()));
  const picturesBefore = pictures();
  try {
    await write(state, note, content);
  } catch (failure) {
    note.isRefused = isRefusal(failure);
    note.setStatus('');
    const text = `保存失败:${failureText(failure, '')}`;
    tellOnce(note, text, () => {
      note.takeBackTold();
      note.takeBackTold = tellOfFailure(failure, text);
    });
    return false;
  }
  note.told = '';
  note.takeBackTold();
  note.setStatus('saved');
  setTimeout(() => note.getStatus() === 'saved' && note.setStatus(''), SAVED_MARK_TIME);
  state.noteList = sorted(state.noteList);
  announce({ space: driveSpace });
  // They take far more room than words.
  if (pictures() !== picturesBefore) void store.dispatch('userInfo/loadSpaceFlowInfo');
  return true;
}

function tellOnce(note: OwnNote, text: string, tell: (text: string) => void): void {
  if (note.told !== text) tell(text);
  note.told = text;
}

/** New notes first, then the latest. Deleted ones keep the order in which they were deleted. */
export function sorted(notes: OwnNote[]): OwnNote[] {
  if (notes[0]?.hasDeleted()) return notes;
  const rank = (note: OwnNote) => (note.isStored ? note.getModifyTime() : Number.MAX_SAFE_INTEGER);
  return [...notes].sort((left, right) => rank(right) - rank(left));
}
