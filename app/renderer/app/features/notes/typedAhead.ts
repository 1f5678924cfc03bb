import { NoteType } from '@shared/model/noteNode';
import { UNTIL_READ, zvToast } from '@shared/ui';
import { addNote } from './listing';
import { isEditable, type NoteState } from './noteState';
import { isAheadOfService, loadText, showNote } from './opening';
import type { OwnNote } from './ownNote';
import { editNote, saveNote } from './saving';
import {
  findTitle,
  longerSummary,
  outputWriter,
  storedMarkdown,
  titleAndSummary,
  UNNAMED,
} from './storedForm';

/** Who goes on before the text has come finds there later what they typed for it. */
export function leaveTyped(state: NoteState): void {
  const { note, text = '' } = state.typedAhead ?? {};
  state.typedAhead = null;
  if (note && text.trim()) void append(state, note, text);
}

/**
 * What was typed for a note before its text had come, by somebody who has gone on since, goes to its end. Where
 * that text can't be had, it becomes a new note.
 */
function append(state: NoteState, note: OwnNote, typed: string): Promise<void> {
  const appending = isEditable(note) ? appendToText(state, note, typed) : Promise.resolve();
  state.appending.set(appending, typed);
  return appending.finally(() => state.appending.delete(appending));
}

async function appendToText(state: NoteState, note: OwnNote, typed: string): Promise<void> {
  const isMarkdown = note.getNoteType() === NoteType.markdown;
  try {
    if (!isAheadOfService(note)) await loadText(state, note);
    const content = note.getContent() + (isMarkdown ? '\n' : '') + storedForm(note, typed);
    const summary = isMarkdown ? undefined : longerSummary(note.getSummary(), typed.split('\n'));
    editNote(state, { note, content, summary, isEmpty: false });
    void saveNote(state, note);
  } catch {
    makeNew(state, note, typed);
  }
}

/** The text did not come for which the user is typing: they go on in a new note. */
export function goOnAnew(state: NoteState): void {
  if (!state.typedAhead) return;
  const added = makeNew(state, state.typedAhead.note, state.typedAhead.text);
  state.typedAhead = { note: added, text: '' };
  showNote(state, added);
}

function makeNew(state: NoteState, of: OwnNote, typed: string): OwnNote {
  const isMarkdown = of.getNoteType() === NoteType.markdown;
  const { title, summary } = titleAndSummary(typed.split('\n'));
  const note = addNote(state, isMarkdown, of.getGroupId());
  editNote(state, {
    note,
    content: storedForm(note, typed),
    name: (isMarkdown ? findTitle(typed) : title) || UNNAMED,
    summary: isMarkdown ? '' : summary,
    isEmpty: !typed.trim(),
  });
  void saveNote(state, note);
  zvToast.warn({ message: '笔记加载失败，输入的内容已另存为新笔记', ...UNTIL_READ });
  return note;
}

/** Makes of this note one with all that has yet to come into its own, and answers whether there is any. */
export function collectTyped({ appending, typedAhead }: NoteState, note: OwnNote): boolean {
  const typed = [...appending.values(), typedAhead?.text ?? ''].join('\n').trim();
  const { title, summary } = titleAndSummary(typed.split('\n'));
  note.setName(title);
  note.setSummary(summary);
  note.setModifyTime(Date.now());
  note.setContent(storedLines(typed));
  return typed !== '';
}

function storedForm(note: OwnNote, typed: string): string {
  return note.getNoteType() === NoteType.markdown ? storedMarkdown(typed) : storedLines(typed);
}

function storedLines(text: string): string {
  const content = document.createElement('div');
  for (const line of text.split('\n')) {
    content.appendChild(document.createElement('p')).textContent = line;
  }
  return outputWriter(content)();
}
