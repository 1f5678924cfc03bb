// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { resultCodes } from '@protocol/resultCodes';
import { NoteNode } from '@shared/model/noteNode';
import { zvToast } from '@shared/ui';
import { daySections } from './daySections';
import { keepNoteSaved } from './keepNoteSaved';
import { EDITOR_FRAME, forgetEditor, SaveState } from './noteEditorFrame';
import { noteModule } from './noteModule';

type Command = {
  name: string;
  data: { note_id?: string; item_htmltext?: { note_html_content: string } };
};

const list = ['a', 'b'].map((note_id) => ({ note_basic_info: { note_id, note_type: 2 } }));
/**
 * Moves the fake clock by 100 ms: past the 16 ms that openNote pauses, but short of the 300 ms
 * after which a saved mark is cleared.
 */
const settle = () => vi.advanceTimersByTimeAsync(100);
const state = () => store.state.note!;

/**
 * What the fake editor page shows; `told` is the last save state that it accepted.
 */
let editor: { id: string; text: string; pics: string[]; told?: number };
let sent: string[];
/**
 * Decides how a write or deletion ends. A falsy result makes serve answer with its default
 * success, a rejection makes the request fail.
 */
let answer: (command: Command) => unknown;

/** What the service gets: "NoteModify a: text". */
async function serve({ name, data }: Command) {
  if (name === 'NotePageListGet') return { items: list, finish_flag: true };
  if (name === 'NoteDetail') return { item: { item_htmltext: { note_html_content: 'stored' } } };
  // Reached only after list and detail requests have returned, so `sent` holds just the commands
  // that change something.
  sent.push(`${name} ${data.note_id ?? ''}: ${data.item_htmltext?.note_html_content}`);
  return (
    (await answer({ name, data })) || {
      diff_version: 2,
      ...(name === 'NoteAdd' && { note_id: 'new' }),
    }
  );
}

/**
 * Changes the editor's text and raises the flag as the editor's hook does. Nothing is saved until
 * a test dispatches autoSave or switches notes.
 */
function write(text: string, pictures = 0): void {
  Object.assign(editor, {
    text,
    pics: Array.from({ length: pictures }, (_, index) => `p${index}`),
  });
  store.commit('note/noteContentChange', true);
}

beforeEach(async () => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  for (const kind of ['ok', 'warn', 'error'] as const) vi.spyOn(zvToast, kind).mockReturnValue();
  editor = { id: '0', text: '', pics: [] };
  sent = [];
  answer = () => undefined;
  const contentWindow = {
    CallJS_ShowNote: (id: string, _type: number, text: string) =>
      Object.assign(editor, { id, text }),
    CallJS_GetNoteContent: () => ({
      content: editor.text,
      pics: editor.pics,
      session_id: editor.id,
    }),
    // Drops a state meant for another id, but two new notes share the empty id and can't be told
    // apart here.
    CallJS_ChangeSaveState: (id: string, told: number) => id === editor.id && (editor.told = told),
  };
  // A plain paragraph can stand for the frame because findEditor looks only at the id and at
  // `contentWindow`.
  document.body.replaceChildren(
    Object.assign(document.createElement('p'), { id: EDITOR_FRAME, contentWindow }),
  );
  // The editor found is kept at module level, so without this a test would go on writing to the
  // one of the test before.
  forgetEditor();
  startTestWindow({ 'relq.invoke': serve });
  if (store.hasModule('note')) store.unregisterModule('note');
  store.registerModule('note', noteModule);
  store.state.userInfo.loaded = true;
  // The list is still empty here, so this opens nothing; loadNotes then opens the first note. Each
  // test starts with "a" shown.
  await store.dispatch('note/setEditorInited', true);
  await store.dispatch('note/loadNotes');
  await settle();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The `<br>` isn't counted: 204,799 characters stay below the limit of 204,800, and 100 pictures
// are still allowed. The second case fails by its length, the third by its 101 pictures.
it.each([
  ['x'.repeat(204_799) + '<br>', 100, 1],
  ['x'.repeat(204_800), 0, 0],
  ['x', 101, 0],
])(
  'sends no note that is too long or has too many pictures (%#)',
  async (text, pictures, count) => {
    write(text, pictures);
    await store.dispatch('note/autoSave');
    await settle();
    expect(sent).toHaveLength(count);
    expect(zvToast.warn).toHaveBeenCalledTimes(1 - count);
    // A refused text leaves the flag raised, so the next autoSave takes it up again.
    expect(state().contentChanged).toBe(count === 0);
  },
);

// The second autoSave finds a save running and only leaves "two" in `unsaved`. When "one" is
// through, the note still differs from what was stored, so saveUnsaved sends once more.
it('sends what was written during a save after it, and says "saved" only then', async () => {
  let finish = () => {};
  answer = () => new Promise<void>((resolve) => (finish = resolve));
  write('one');
  await store.dispatch('note/autoSave');
  write('two');
  await store.dispatch('note/autoSave');
  await settle();
  expect(sent).toEqual(['NoteModify a: one']);
  finish();
  await settle();
  expect(sent).toEqual(['NoteModify a: one', 'NoteModify a: two']);
  expect(editor.told).toBe(SaveState.saving);
  // Raises contentChanged while "two" is on its way, so its end is told as normal and not as
  // saved.
  write('three');
  finish();
  await settle();
  expect(editor.told).toBe(SaveState.normal);
});

// Opening "b" takes the text of "a" first. That save fails and the text stays in `unsaved`, from
// where the later autoSave sends it although "b" is shown.
it('keeps a text whose save failed, and sends it again from another note', async () => {
  answer = () => Promise.reject({ ret: -1, msg: 'x' });
  write('one');
  await store.dispatch('note/openNote', state().noteList[1]);
  await settle();
  expect(editor).toMatchObject({ id: 'b', text: 'stored' });
  answer = () => undefined;
  await store.dispatch('note/autoSave');
  await settle();
  expect(sent).toEqual(['NoteModify a: one', 'NoteModify a: one']);
  expect(state().unsaved.size).toBe(0);
});

// The second call returns early for the shown note, but it has already raised openingTurn, so the
// answer for "b" is dropped.
it('shows the note that was asked for last, also when it is the shown one', async () => {
  void store.dispatch('note/openNote', state().noteList[1]);
  await store.dispatch('note/openNote', state().noteList[0]);
  await settle();
  expect(editor.id).toBe('a');
});

// Both notes have the empty id, so the fake editor would accept a state meant for the first. Only
// the check of the current node in tellEditor keeps it away.
it('tells a new note nothing of the saving of another new one', async () => {
  answer = () => Promise.reject({ ret: -1, msg: 'x' });
  void store.dispatch('note/createNote');
  write('one');
  void store.dispatch('note/createNote');
  await settle();
  answer = () => undefined;
  editor.told = undefined;
  await store.dispatch('note/autoSave');
  await settle();
  expect(sent).toEqual(['NoteAdd : one', 'NoteAdd : one']);
  expect(editor.told).toBeUndefined();
});

// The note is marked as being deleted before the first wait, so saveNote drops the text that comes
// meanwhile.
it('brings no note back that is being deleted', async () => {
  const deletion = store.dispatch('note/removeNote', state().noteList[0]!);
  write('one');
  await store.dispatch('note/autoSave');
  expect(await deletion).toBe(true);
  await settle();
  expect(sent).toEqual(['NoteDelete : undefined']);
});

it('saves the last keys before the page goes, though the editor has not told of them', async () => {
  keepNoteSaved();
  write('one');
  await store.dispatch('note/autoSave');
  await settle();
  // Changed without a commit: contentChanged stays false, and autoSave asks the editor only
  // because the note is in `written`.
  editor.text = 'one!';
  const leaving = new Event('beforeunload');
  window.dispatchEvent(leaving);
  expect(leaving).toHaveProperty('returnValue', '您可能有数据没有保存');
  await settle();
  expect(sent).toEqual(['NoteModify a: one', 'NoteModify a: one!']);
});

// The new id reaches the editor before the saved state does; in the other order the fake editor
// would drop the state.
it('makes a new note of a text whose note was deleted elsewhere', async () => {
  answer = ({ name }) => name === 'NoteModify' && Promise.reject({ ret: resultCodes.noteGone });
  write('one');
  await store.dispatch('note/autoSave');
  await settle();
  expect(sent).toEqual(['NoteModify a: one', 'NoteAdd : one']);
  expect(editor).toMatchObject({ id: 'new', text: 'one', told: SaveState.saved });
});

it('lists a note under the day of its last change', () => {
  const midnight = new Date(2026, 4, 10).getTime();
  const day = 24 * 60 * 60 * 1000;
  // The exact limits belong to the later group: midnight is today, and midnight less one day is
  // still yesterday.
  const times = [
    midnight,
    midnight - 1,
    midnight - day,
    midnight - day - 1,
    midnight - 7 * day - 1,
  ];
  const notes = times.map(
    (note_mtime) => new NoteNode({ note_basic_info: { note_id: 'x', note_mtime } }),
  );
  // Has the same time as the first note and comes last in the input, so only its missing id can
  // put it first.
  const draft = new NoteNode({ note_basic_info: { note_mtime: midnight } });
  expect(daySections([...notes, draft], midnight)).toEqual({
    today: [draft, notes[0]],
    yesterday: [notes[1], notes[2]],
    last7day: [notes[3]],
    over7day: [notes[4]],
  });
});
