import { NoteType } from '@shared/model/noteNode';
import { UNTIL_READ, zvToast } from '@shared/ui';
import { addNote } from './listing';
import { isEditable, type NoteState } from './noteState';
import { isAheadOfService, loadText } from './opening';
import type { OwnNote } from './ownNote';
import { editNote, saveNote } from './saving';
import { outputWriter, storedMarkdown, titleAndSummary } from './storedForm';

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
  const end = isMarkdown ? storedMarkdown(typed) : storedLines(typed);
  try {
    if (!isAheadOfService(note)) await loadText(state, note);
    const content = note.getContent() + (isMarkdown ? '\n' : '') + end;
    editNote(state, { note, content, isEmpty: false });
    void saveNote(state, note);
  } catch {
    const { title: name, summary } = titleAndSummary(typed.split('\n'));
    const added = addNote(state, isMarkdown);
    editNote(state, { note: added, content: end, name, summary, isEmpty: false });
    void saveNote(state, added);
    zvToast.warn({ message: '笔记加载失败，输入的内容已另存为新笔记', ...UNTIL_READ });
  }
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

function storedLines(text: string): string {
  const content = document.createElement('div');
  for (const line of text.split('\n')) {
    content.appendChild(document.createElement('p')).textContent = line;
  }
  return outputWriter(content)();
}
