import { accountTable } from '@core/accountTable';
import { store } from '@core/store';
import type { NoteBasicInfo } from '@protocol';
import { NoteType } from '@shared/model/noteNode';
import { UNGROUPED, type NoteState } from './noteState';
import { headOf, newNoteId, OwnNote } from './ownNote';
import { resumePictures } from './pictures';
import { unsavedNotes } from './saving';
import { collectTyped } from './typedAhead';

/** Text that the service doesn't have yet, as it is kept on this computer. */
interface NoteDraft {
  key: string;
  head: NoteBasicInfo;
  /** Whether no answer has said yet that the service has the note. */
  isIdWanted?: boolean;
  content: string;
  /** What was sent last, while no answer has come. */
  sent: string | undefined;
}

const WRITTEN_AFTER = 800;
/** Handing a long text over takes so long that a key would have to wait: it is done between two. */
const LONGEST_WAIT = 200;

const inDrafts = accountTable<NoteDraft>('zyvoApp_notedrafts', 'drafts', 'key');

export async function hasDrafts(): Promise<boolean> {
  return Boolean(await inDrafts((table) => table.count()));
}

/** Brings back what was unsaved when the client died, and keeps what is unsaved from now on. */
export async function keepDrafts(state: NoteState): Promise<void> {
  const rows = new Map<OwnNote, NoteDraft>();
  const drafts = ((await inDrafts((table) => table.toArray())) ?? []).filter(isReadable);
  const renew = await resumePictures(drafts.map(({ content }) => content));
  for (const row of drafts) {
    rows.set(bringBack(state, { ...row, content: renew(row.content) }), row);
  }

  // After a crash, what was typed for notes whose text had yet to come is a new one.
  const { group_id } = UNGROUPED;
  const head = { note_id: newNoteId(), note_type: NoteType.richText, group_id };
  const typed = new OwnNote({ note_basic_info: head }, false);

  function write(): void {
    const unsaved = unsavedNotes(state);
    if (collectTyped(state, typed)) unsaved.push(typed);
    for (const [note, { key }] of rows) {
      if (unsaved.includes(note)) continue;
      rows.delete(note);
      void inDrafts((table) => table.delete(key));
    }
    for (const note of unsaved) {
      const before = rows.get(note);
      const row = draftOf(note, before?.key ?? crypto.randomUUID());
      if (before && isSame(row, before)) continue;
      rows.set(note, row);
      void inDrafts((table) => table.put(row));
    }
  }
  let waiting: ReturnType<typeof setTimeout> | undefined;
  function writeSoon(): void {
    const writeLatest = () => {
      waiting = undefined;
      write();
    };
    waiting ??= setTimeout(
      () => requestIdleCallback(writeLatest, { timeout: LONGEST_WAIT }),
      WRITTEN_AFTER,
    );
  }
  store.watch(() => unsavedNotes(state).map((note) => note.getContent()), writeSoon);
  store.watch(() => [state.typedAhead, state.appending.size], writeSoon);
  writeSoon();
  // What leaves now has to be known when the client dies before the answer. A note's first key sends nothing.
  store.watch(
    () => [...state.written].map(({ sent }) => sent),
    (sent, before) => {
      const isLess = sent.length < before.length;
      if (isLess || sent.some((text, place) => text !== before[place])) write();
    },
  );
}

/** One that makes no sense must not keep the user from all notes. */
function isReadable({ head, content }: Partial<NoteDraft>): boolean {
  return typeof head?.note_title === 'string' && typeof content === 'string';
}

function isSame(row: NoteDraft, before: NoteDraft): boolean {
  const { content, sent, head, isIdWanted } = before;
  const hasSameId = row.head.note_id === head.note_id && row.isIdWanted === isIdWanted;
  return row.content === content && row.sent === sent && hasSameId;
}

function draftOf(note: OwnNote, key: string): NoteDraft {
  const head = {
    ...headOf(note),
    note_mtime: note.getModifyTime(),
    diff_version: note.getDiffVersion(),
  };
  return { key, head, isIdWanted: !note.isStored, content: note.getContent(), sent: note.sent };
}

function bringBack(state: NoteState, { head, isIdWanted, content, sent }: NoteDraft): OwnNote {
  const isStored = Boolean(head.note_id) && !isIdWanted;
  const note_basic_info = { ...head, note_id: head.note_id || newNoteId() };
  const note = new OwnNote({ note_basic_info }, isStored);
  note.setContent(content);
  note.sent = sent;
  state.notes.set(note.getId(), note);
  state.written.add(note);
  return note;
}
