// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { accountTable } from '@core/accountTable';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { provideLeads, zvConfirm, zvToast, type Leads, type ToastOptions } from '@shared/ui';
import { keepDrafts, noteModule, unsavedNotes } from './index';
import { ModelService } from './modelService';
import { OwnNote } from './ownNote';

/**
 * The service outlives a window: openWindow registers the store module anew but keeps this object.
 * What a test finds here after a second openWindow is what earlier windows sent, and requests
 * still under way from them may yet arrive.
 */
let service: ModelService;
/**
 * Read through a function each time, because openWindow replaces the registered module. A state
 * held in a variable across takeUpDrafts would be that of the window before.
 */
const state = () => store.state.zvnote!;
const open = () => state().curEditNoteNode!;
const listed = () => state().noteList.map((note) => note.getName());
/**
 * Moves the fake clock by a minute and lets promise callbacks run between the timers. Work delayed
 * beyond 60,000 ms is still pending afterwards, which the tests with longer delays count on.
 */
const settle = () => vi.advanceTimersByTimeAsync(60_000);

/**
 * Stands in for the editor. The text doubles as the name, so listed() can be compared with texts
 * directly. Passing a note writes in one that need not be open any more.
 */
function type(text: string, note = open()): void {
  store.commit('zvnote/edit', { note, content: text, name: text, isEmpty: text === '' });
}

/**
 * The texts are added before the window opens, so its first refresh finds them. Ids count up from
 * '1' and the newest note comes first and is opened: after start(['a', 'b']) the list is ['b',
 * 'a'] and 'b', with id '2', is open.
 */
async function start(texts: string[], random?: () => number): Promise<void> {
  service = new ModelService(random);
  for (const text of texts) service.add(text);
  await openWindow();
}

/**
 * Called a second time, this plays a crash: the old module is dropped with no last save. The
 * counter goes up before the service's answers are handed to the new window, so that order
 * matters.
 */
async function openWindow(prepare = () => Promise.resolve()): Promise<void> {
  service.window += 1;
  startTestWindow(service.answers);
  if (store.hasModule('zvnote')) store.unregisterModule('zvnote');
  store.registerModule('zvnote', noteModule);
  store.state.userInfo.loaded = true;
  // Not awaited, since whatever waits for a timer would hang until settle moves the clock. The
  // refresh comes only after prepare, so drafts are in the state before the first list is asked
  // for.
  void prepare().then(() => store.dispatch('zvnote/refresh'));
  await settle();
}

/** The drive is full, and the open note of a group holds more than was saved. */
async function startWithUnsaved(): Promise<void> {
  // The order counts: 'b' has to be loaded and open before the drive fills up, and is changed only
  // afterwards, so that no save can have taken the longer text. It gets id '2' in group 101.
  await start(['a']);
  service.add('b', 2, 101);
  void store.dispatch('zvnote/switchGroup', 101);
  await settle();
  service.isFull = true;
  type('b, and more');
}

/**
 * Presses the confirming button of the latest question. It does nothing if none was asked, and a
 * question already answered stays the latest one, so the walk below may agree to it twice.
 */
const agree = () => vi.mocked(zvConfirm.alert).mock.lastCall?.[0].ok?.();

/**
 * Opens a window that keeps drafts, which one opened by start alone does not. Tests about a crash
 * therefore call it once right after start, and again for the window that comes after the crash.
 * The state is read inside the callback, when the new module is registered.
 */
const takeUpDrafts = () => openWindow(() => keepDrafts(state()));

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  // Idle work becomes a timer of the fake clock, so settle runs it like everything else.
  vi.stubGlobal('requestIdleCallback', (work: () => void) => setTimeout(work));
  for (const kind of ['ok', 'warn', 'error'] as const) vi.spyOn(zvToast, kind).mockReturnValue();
  // No dialog opens, but the mock records the options, from which agree takes the callback.
  vi.spyOn(zvConfirm, 'alert').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Each seed gives one repeatable walk, so a failure can be run again by its number. Requests
// overlap, a quarter of them fail and the drive fills up now and then, and still no text may end
// up lost, doubled or in another note.
it.each(Array.from({ length: 40 }, (_, seed) => seed + 1))(
  'ends with every note holding its own last text (walk %i)',
  async (seed) => {
    // A multiplicative generator whose state stays between 1 and 2,147,483,646, so the result is
    // never 0 or 1. Seed 1 gives 48,271 and then 182,605,794, that is about 0.00002 and 0.085. The
    // products stay below 2^53 and are exact. The service gets the same function, so one more call
    // anywhere changes the rest of the walk.
    const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
    // Yields undefined for an empty list, so callers whose list can be empty have to check.
    const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)];
    await start(['a', 'b', 'c', 'd'], random);
    service.failureRate = 0.25;
    // Keyed by the note object and not by its id, as a new note may have no id yet when it is
    // first written in.
    const lastTexts = new Map<OwnNote, string>();
    // Notes whose deletion was asked for, by command or by emptying them. They stay in here even
    // when restored later, because their final text depends on which request won, and the checks
    // pass over them.
    const removed = new Set<OwnNote>();
    let typed = 0;
    // The counter makes each text unique, so one that lands in a wrong note cannot be mistaken for
    // the right one.
    const write = (note: OwnNote | null | undefined) => {
      if (!note || note.hasDeleted() || removed.has(note)) return;
      const text = `text ${++typed}`;
      type(text, note);
      lastTexts.set(note, text);
    };
    const withListed = (act: (note: OwnNote) => unknown) => () => {
      const note = pick(state().noteList);
      if (note) act(note);
    };
    // One of 19 entries is drawn each time, so repeating an entry raises its odds: the open note
    // is written in on 6 of 19 steps on average.
    const steps = [
      ...Array.from({ length: 6 }, () => () => write(open())),
      // As a picture does that arrives after its note was left.
      () => write(pick([...lastTexts.keys()])),
      withListed((note) => store.dispatch('zvnote/openNote', note)),
      withListed((note) => store.dispatch('zvnote/openNote', note)),
      withListed((note) => store.dispatch('zvnote/saveNote', note)),
      withListed(
        (note) =>
          note.getId() && store.dispatch('zvnote/moveNote', { note, groupId: pick([1, 101]) }),
      ),
      withListed((note) => {
        // A deleted note in the list is restored, and a live one is deleted in about three of ten
        // cases. It joins the removed notes before the request starts, so that no later step
        // writes in it while that is under way.
        if (note.hasDeleted()) return store.dispatch('zvnote/revertNote', note);
        if (random() > 0.3) return undefined;
        removed.add(note);
        return store.dispatch('zvnote/removeNote', note);
      }),
      () => store.dispatch('zvnote/switchGroup', pick([0, 0, 1, 101, -1])),
      () => store.dispatch('zvnote/createNote', pick(['rich', 'markdown'] as const)),
      () => store.dispatch('zvnote/autoSave'),
      () => {
        // Emptying a note and going on to a new one deletes it too, so it has to count as removed
        // before that happens.
        if (!open() || open().hasDeleted() || random() > 0.3) return;
        removed.add(open());
        type('');
        return store.dispatch('zvnote/createNote');
      },
      () => store.dispatch(pick(['zvnote/refresh', 'zvnote/catchUp'] as const)),
      () => (service.isFull = random() < 0.3),
      agree,
    ];

    for (let step = 0; step < 300; step += 1) {
      // Not awaited on purpose: at most 300 ms pass before the next step, so a new action often
      // meets requests of earlier ones that are still open.
      void pick(steps)();
      await vi.advanceTimersByTimeAsync(random() * 300);
      const note = open();
      if (!note || removed.has(note)) continue;
      if (lastTexts.has(note)) expect(note.getContent()).toBe(lastTexts.get(note));
      // Checked in the middle of the walk: whenever the status claims that the text is saved, the
      // service must already hold exactly what the editor shows.
      if (store.getters['zvnote/saveStatus'] === 'saved') {
        expect(service.notes.get(note.getId())!.text).toBe(note.getContent());
      }
    }

    // The quit: it goes on only when nothing is unsaved, and the user tries again.
    service.isFull = false;
    // Requests still fail at a rate of 0.25 here, hence the repeated tries. A note that could
    // never be saved would keep this loop going until the test times out.
    while (unsavedNotes(state()).length > 0) {
      void store.dispatch('zvnote/autoSave');
      await settle();
    }
    const kept = [...lastTexts].filter(([note]) => !removed.has(note));
    // Guards the next comparison, which would also hold for two empty lists.
    expect(kept.length).toBeGreaterThan(1);
    expect(kept.map(([note]) => service.notes.get(note.getId()))).toMatchObject(
      kept.map(([, text]) => ({ text, isDeleted: false })),
    );
    const ids = new Set([...lastTexts.keys()].map((note) => note.getId()));
    // Looks for copies: notes in the service that no written note answers for. The four starting
    // notes have one-letter texts and are let through by the length, while a doubled 'text 12'
    // would be found.
    const strays = [...service.notes].filter(([id, { text }]) => !ids.has(id) && text.length > 1);
    expect(strays).toEqual([]);

    // Late requests finish first, and failures are switched off only then. The list fetched last
    // has to agree with the service in texts and in number.
    await settle();
    service.failureRate = 0;
    void store.dispatch('zvnote/switchGroup', 0);
    void store.dispatch('zvnote/refresh');
    await settle();
    expect(listed().sort()).toEqual(service.liveTexts().sort());
    expect(state().totalNoteNum).toBe(listed().length);
  },
);

// Here a second machine changes the service's notes directly while this window writes in them and
// sometimes crashes. Words are only ever appended, so each can be searched for at the end,
// whichever note it has come to stand in.
it.each(Array.from({ length: 30 }, (_, seed) => seed + 1))(
  'loses no word of two machines that write in the same notes, one of which crashes (walk %i)',
  async (seed) => {
    const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
    const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)];
    await start(['a', 'b', 'c'], random);
    await takeUpDrafts();
    service.failureRate = 0.25;
    const words: string[] = [];
    // push returns the new length, so the index is one less. The space and the full stop keep the
    // words apart in a search: ' 1.' is not part of ' 11.'.
    const newWord = () => words[words.push(` ${words.length}.`) - 1]!;
    const others = () => pick([...service.notes.values()].filter((note) => !note.isDeleted));
    const write = () => open() && type(open().getContent() + newWord());
    const writeElsewhere = () => {
      const note = others();
      // newWord is called only once the write is certain. A word recorded without being written
      // would be reported as lost at the end.
      if (note && !service.isFull) service.change(note, note.text + newWord());
    };
    const deleteElsewhere = () => {
      const note = others();
      if (note && random() < 0.3) note.isDeleted = true;
    };
    const steps = [
      ...[write, write, write, write, writeElsewhere, writeElsewhere, deleteElsewhere],
      () => store.dispatch('zvnote/openNote', pick(state().noteList)!),
      () => store.dispatch('zvnote/createNote', pick(['rich', 'markdown'] as const)),
      () => store.dispatch(pick(['zvnote/autoSave', 'zvnote/catchUp'] as const)),
      () => (service.isFull = random() < 0.3),
    ];
    for (let step = 0; step < 200; step += 1) {
      void pick(steps)();
      // The cube makes short pauses common and long ones rare: a draw of 0.5 waits 375 ms and one
      // of 0.9 about 2,190 ms. That way both hurried and finished requests occur.
      await vi.advanceTimersByTimeAsync(random() ** 3 * 3000);
      // About one step in fifty goes on to a crash, so some four are to be expected in 200 steps.
      // The two seconds before it are more than the draft needs, which is written within one
      // second of the first key.
      if (random() > 0.02) continue;
      // The window dies once the last words are kept.
      await vi.advanceTimersByTimeAsync(2000);
      await takeUpDrafts();
    }
    Object.assign(service, { failureRate: 0, isFull: false });
    while (unsavedNotes(state()).length > 0) {
      void store.dispatch('zvnote/autoSave');
      await settle();
    }
    // Deleted notes are searched as well: a deletion elsewhere may take a note out of the lists,
    // but the words in it are not lost.
    const texts = [...service.notes.values()].map((note) => note.text).join();
    expect(words.filter((word) => !texts.includes(word))).toEqual([]);
  },
);

it('opens the note and the group that were chosen last, whatever answers first', async () => {
  await start(['a', 'b', 'c']);
  const [, second, third] = state().noteList;
  // Delays are in milliseconds and used up by the requests in order, so the first choice is
  // answered long after the second. Its late answer must not replace the note chosen last.
  service.delays = [900, 1];
  void store.dispatch('zvnote/openNote', second);
  void store.dispatch('zvnote/openNote', third);
  await settle();
  expect(open()).toBe(third);
  // The slow request is now the wanted one, and the quick ones belong to a catch-up. That must not
  // put the note that was open before back in place.
  service.delays = [900, 1, 1, 1, 1];
  void store.dispatch('zvnote/openNote', second);
  void store.dispatch('zvnote/catchUp');
  await settle();
  expect(open()).toBe(second);
  service.delays = [900, 1];
  void store.dispatch('zvnote/switchGroup', 1);
  void store.dispatch('zvnote/switchGroup', 101);
  await settle();
  expect([listed(), open()]).toEqual([[], null]);
});

it('drops the very note that was emptied when it is left, and a blank new one without a request', async () => {
  await start(['a', 'b']);
  type('');
  await store.dispatch('zvnote/createNote');
  type('first');
  await store.dispatch('zvnote/createNote');
  await store.dispatch('zvnote/createNote', 'markdown');
  await settle();
  // Two blank notes were made in a row, yet one is listed, and the service has heard of neither.
  // The count of 3 below includes the blank one.
  expect(listed()).toEqual(['新建笔记', 'first', 'a']);
  expect(service.liveTexts()).toEqual(['a', 'first']);
  expect(service.notes.get('2')).toMatchObject({ text: 'b', isDeleted: true });
  expect(state()).toMatchObject({ totalNoteNum: 3, delNoteNum: 1 });
});

// An empty note is deleted on leaving only if the service still holds the text it was emptied
// from. Here 'b' has become 'b of theirs', so the note comes back into the list with that text.
it('keeps a note that is left empty here while somebody else has written in it', async () => {
  await start(['a', 'b']);
  type('');
  service.change(service.notes.get('2')!, 'b of theirs');
  void store.dispatch('zvnote/openNote', state().noteList[1]!);
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([
    ['a', 'b of theirs'],
    ['b of theirs', 'a'],
  ]);
});

it('keeps a note that was left empty and is written in again while the service is asked for it', async () => {
  await start(['a', 'b']);
  const left = open();
  type('');
  // The second request stays open for a second, so the typing at 500 ms falls into it. By then the
  // note has already left the list and has to return to it.
  service.delays = [0, 1000];
  void store.dispatch('zvnote/openNote', state().noteList[1]!);
  await vi.advanceTimersByTimeAsync(500);
  expect(listed()).toEqual(['a']);
  type('b again', left);
  await settle();
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(['a', 'b again']);
});

// With 'b' unchanged there is nothing to save, and the slow request is the deletion itself: note
// '2' goes with its old text and the new words move to a new note. With 'b, changed' the slow
// request is a save, so the deletion can still be given up and note '2' keeps all the text.
it.each([
  ['its deletion', 'b', true],
  ['the save before its deletion', 'b, changed', false],
])('keeps a note that is written on during %s', async (_what, before, isDeleted) => {
  await start(['a', 'b']);
  const text = 'b, and on';
  type(before);
  service.delays = [1000];
  void store.dispatch('zvnote/removeNote', open());
  await vi.advanceTimersByTimeAsync(500);
  type(text);
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([
    ['a', text],
    [text, 'a'],
  ]);
  expect(service.notes.get('2')).toMatchObject({ text: isDeleted ? before : text, isDeleted });
});

it('deletes a note whose text is still on its way to its editor', async () => {
  await start(['a', 'b']);
  const note = state().noteList.find((each) => each !== open())!;
  service.delays = [500, 1000];
  void store.dispatch('zvnote/openNote', note);
  void store.dispatch('zvnote/removeNote', note);
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([['b'], ['b']]);
});

it('deletes a note in which first the user and then somebody else has written', async () => {
  await start(['a', 'b']);
  const note = open();
  type('b of mine');
  void store.dispatch('zvnote/openNote', state().noteList[1]!);
  await settle();
  service.change(service.notes.get('2')!, 'b of theirs');
  service.delays = [500, 1000];
  void store.dispatch('zvnote/openNote', note);
  void store.dispatch('zvnote/removeNote', note);
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([['a'], ['a']]);
});

// The text of the failed save must not return: when the window catches up, neither 'b, unsaved'
// nor the service's 'b' may fill the note again.
it('leaves a note empty that was emptied after a failed save', async () => {
  await start(['a', 'b']);
  service.failureRate = 1;
  type('b, unsaved');
  void store.dispatch('zvnote/autoSave');
  await settle();
  type('');
  service.failureRate = 0;
  void store.dispatch('zvnote/catchUp');
  await settle();
  expect(open().getContent()).toBe('');
});

// The typed text is plain, so it is escaped and each line becomes a paragraph. An existing note
// keeps its name 'one' and has the lines joined at the end of its summary, while a new note takes
// the first line, '1<2', as its name.
it.each([
  ['the end of that note', false, ['one<p>1&lt;2</p><p>more</p>', 'two'], 'one: 1<2more'],
  ['a new one where that is gone', true, ['two', '<p>1&lt;2</p><p>more</p>'], '1<2: more'],
])(
  'makes of what was typed for a note that had yet to come %s',
  async (_case, isGone, texts, head) => {
    await start(['one', 'two']);
    service.notes.get('1')!.isDeleted = isGone;
    const note = state().noteList.at(-1)!;
    store.commit('zvnote/typeAhead', { note, text: '1<2\nmore' });
    store.commit('zvnote/leaveTyped');
    await settle();
    expect(service.liveTexts()).toEqual(texts);
    // The user has gone on, so the text that arrives late is added in the background and the open
    // note stays 'two'.
    expect(open().getContent()).toBe('two');
    const heads = state().noteList.map((each) => `${each.getName()}: ${each.getSummary()}`);
    expect(heads).toContain(head);
  },
);

it.each([
  ['is being typed', false],
  ['was typed before its user went on', true],
])(
  'makes a new note after a crash of what %s for one that had yet to come',
  async (_case, isLeft) => {
    await start(['one', 'two']);
    await takeUpDrafts();
    // The text of the other note would take 50 seconds, but the window dies after two, so what was
    // typed has nothing to be joined to and exists only as a draft.
    service.delays = [50_000];
    store.commit('zvnote/typeAhead', { note: state().noteList.at(-1)!, text: 'more' });
    if (isLeft) store.commit('zvnote/leaveTyped');
    await vi.advanceTimersByTimeAsync(2000);
    // The first round saves the draft as a new note. The second shows that the draft is then gone:
    // one left behind would produce '<p>more</p>' twice.
    for (let window = 0; window < 2; window += 1) {
      await takeUpDrafts();
      void store.dispatch('zvnote/autoSave');
      await settle();
      expect(service.liveTexts()).toEqual(['one', 'two', '<p>more</p>']);
    }
  },
);

it('saves the open note though the text that another one is to go on from takes long', async () => {
  await start(['one', 'two']);
  service.delays = [50_000];
  store.commit('zvnote/typeAhead', { note: state().noteList.at(-1)!, text: 'more' });
  store.commit('zvnote/leaveTyped');
  type('two, and more');
  void store.dispatch('zvnote/autoSave');
  // Ten seconds are well short of the 50 that the other text takes, so the save cannot have waited
  // for it.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(service.liveTexts()).toEqual(['one', 'two, and more']);
  await settle();
});

it('makes a new note of text for one that was deleted elsewhere', async () => {
  await start(['a']);
  type('a and more');
  service.notes.get('1')!.isDeleted = true;
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([['a and more'], ['a and more']]);
});

// The group vanishes from the service without the window being told. The failed request has to be
// followed by a fresh group list, and where the lost group was open, by a return to all notes,
// which is why 'a' is listed in each case.
it.each([
  ['renameGroup', true],
  ['removeGroup', true],
  ['moveNote', false],
] as const)(
  'no longer shows a group that was deleted elsewhere, once %s has failed',
  async (action, isOpen) => {
    await start(['a']);
    const group = state().groupList.find(({ group_id }) => group_id === 101)!;
    void store.dispatch('zvnote/switchGroup', isOpen ? 101 : 0);
    await settle();
    service.groups = [1];
    const wishes = {
      renameGroup: () => store.dispatch('zvnote/renameGroup', { group, name: 'b' }),
      removeGroup: () => store.dispatch('zvnote/removeGroup', group),
      moveNote: () => store.dispatch('zvnote/moveNote', { note: open(), groupId: 101 }),
    };
    void wishes[action]();
    await settle();
    expect(state().groupList.map(({ group_id }) => group_id)).toEqual([1]);
    expect(listed()).toEqual(['a']);
  },
);

it('no longer shows a group that was deleted elsewhere, once deleting it without its last text has failed', async () => {
  await startWithUnsaved();
  void store.dispatch('zvnote/removeGroup', state().groupList[1]!);
  await settle();
  // The group disappears between the question and the answer, so the deletion that the user agrees
  // to is the request that fails.
  service.groups = [1];
  void agree();
  await settle();
  expect(state().groupList.map(({ group_id }) => group_id)).toEqual([1]);
});

it('says once why a group could not be changed, though its empty list fails to come anew, too', async () => {
  await start([]);
  // Both the renaming and the reload that follows it fail, but the user is to read one message,
  // the one about the wish.
  service.failureRate = 1;
  void store.dispatch('zvnote/renameGroup', { group: state().groupList[1]!, name: 'b' });
  await settle();
  expect(zvToast.error).toHaveBeenCalledOnce();
});

it('goes on to the next note when one in the list was deleted elsewhere', async () => {
  await start(['a', 'b', 'c']);
  // The list is c, b, a. With 'c' deleted here, 'b' would be next, but opening it shows that it is
  // gone, so it leaves the list too and 'a' is opened.
  const [first, second] = state().noteList;
  service.notes.get(second!.getId())!.isDeleted = true;
  void store.dispatch('zvnote/removeNote', first!);
  await settle();
  expect([listed(), open().getName()]).toEqual([['a'], 'a']);
});

// A wish that somebody else has already fulfilled counts as done, and one that their change has
// made impossible is an error. Either way the note leaves the recycle bin and the count falls from
// 2 to 1.
it.each([
  ['zvnote/revertNote', 'restored', 'ok'],
  ['zvnote/revertNote', 'cleared', 'error'],
  ['zvnote/removeNotePermently', 'restored', 'error'],
  ['zvnote/removeNotePermently', 'cleared', 'ok'],
] as const)(
  'no longer lists a deleted note after %s when somebody else has %s it: %s',
  async (action, change, told) => {
    await start(['a', 'b']);
    for (const note of service.notes.values()) note.isDeleted = true;
    void store.dispatch('zvnote/switchGroup', -1);
    await settle();
    if (change === 'restored') service.notes.get('2')!.isDeleted = false;
    else service.notes.delete('2');
    void store.dispatch(action, open());
    await settle();
    expect([listed(), open().getName(), state().delNoteNum]).toEqual([['a'], 'a', 1]);
    expect(zvToast[told]).toHaveBeenCalledOnce();
    expect(zvToast[told === 'ok' ? 'error' : 'ok']).not.toHaveBeenCalled();
  },
);

it('shows anew how much room is left when pictures have come or gone, and not for words', async () => {
  await start(['a']);
  const save = async (text: string) => {
    type(text);
    void store.dispatch('zvnote/autoSave');
    await settle();
    return service.readings;
  };
  // Words alone cause no reading. One picture more makes the first, one fewer the second, and
  // clearing a deleted note for good the third.
  expect(await save('<p>b</p>')).toBe(0);
  expect(await save('<p>b</p><img src="http://a.test/notepic/1">')).toBe(1);
  expect(await save('<p>c</p>')).toBe(2);
  service.notes.get(open().getId())!.isDeleted = true;
  void store.dispatch('zvnote/switchGroup', -1);
  await settle();
  void store.dispatch('zvnote/removeNotePermently', open());
  await settle();
  expect(service.readings).toBe(3);
});

it.each([
  ['when the user comes back', 'zvnote/catchUp'],
  ['when a save has found out', 'zvnote/autoSave'],
] as const)('leaves a group deleted elsewhere %s, but no unsaved text', async (_, found) => {
  await start(['a', 'b']);
  service.add('c', 2, 101);
  void store.dispatch('zvnote/switchGroup', 101);
  await settle();
  // The watcher must never fire: the very same note object has to stay open while its group
  // disappears around it and its text moves to a new, ungrouped note.
  const leaves = vi.fn();
  onTestFinished(store.watch(open, leaves));
  type('c and more');
  service.groups = [1];
  service.notes.get('3')!.isDeleted = true;
  void store.dispatch(found);
  await settle();
  expect([state().curGroupId, listed().sort()]).toEqual([0, ['a', 'b', 'c and more']]);
  expect(open().getGroupId()).toBe(1);
  expect(leaves).not.toHaveBeenCalled();
});

it('keeps the open note open that another machine has moved out of its group before it deleted that', async () => {
  await start(['a']);
  const moved = service.notes.get(service.add('b', 2, 101))!;
  void store.dispatch('zvnote/switchGroup', 101);
  await settle();
  const leaves = vi.fn();
  onTestFinished(store.watch(open, leaves));
  // The note has only changed its group and still exists, so it has to be found by its id and not
  // by the list of the lost group.
  moved.group = 1;
  service.groups = [1];
  void store.dispatch('zvnote/catchUp');
  await settle();
  expect([state().curGroupId, listed()]).toEqual([0, ['b', 'a']]);
  expect(leaves).not.toHaveBeenCalled();
});

it('makes an ungrouped note where the group was deleted elsewhere', async () => {
  await start(['a']);
  service.groups = [1];
  void store.dispatch('zvnote/refresh');
  await settle();
  void store.dispatch('zvnote/switchGroup', 101);
  await settle();
  void store.dispatch('zvnote/createNote');
  // Checked without moving the clock: a new note is open as soon as createNote has been
  // dispatched, before any answer.
  expect(open().getGroupId()).toBe(1);
});

// Both sides have replaced the same word 'b', so the texts cannot be merged. The service's note
// keeps 'theirs', and the note object open here goes on as a new note. The second save has to go
// to that new note, without another copy or another warning.
it('keeps both texts when somebody else has changed the same words since the note was opened', async () => {
  await start(['a', 'b']);
  const note = open();
  type('mine');
  service.change(service.notes.get('2')!, 'theirs');
  void store.dispatch('zvnote/autoSave');
  await settle();
  type('mine, at length');
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(['a', 'theirs', 'mine, at length']);
  expect(listed()).toEqual(['mine, at length', 'theirs', 'a']);
  expect(open()).toBe(note);
  expect(zvToast.warn).toHaveBeenCalledOnce();
  const message = '“mine”在别处也有修改，此处的内容已另存为新笔记';
  expect(zvToast.warn).toHaveBeenCalledWith(expect.objectContaining({ message }));
});

// Both sides have only added to 'b', so the additions are joined: 'b, theirs' and 'b, mine' become
// 'b, theirs, mine'. The typing starts before the request is answered, so the newer text arrives
// under the user's hands.
it.each([
  ['by the first key after a pause', 'zvnote/catchUp'],
  ['by a save', 'zvnote/autoSave'],
] as const)('writes on in the text of another machine that is found %s', async (_when, found) => {
  await start(['a', 'b']);
  service.change(service.notes.get('2')!, 'b, theirs');
  void store.dispatch(found);
  type('b, mine');
  await settle();
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect([service.liveTexts(), open().getContent()]).toEqual([
    ['a', 'b, theirs, mine'],
    'b, theirs, mine',
  ]);
  expect(zvToast.warn).not.toHaveBeenCalled();
});

// The edit states the text it started from, 'b', though the note holds a newer one by then. Going
// from 'b' to 'b, mine' adds ', mine', which fits behind 'b, theirs'. Going from 'b' to 'mine'
// replaces the word that the others have replaced as well, so both texts are kept.
it.each([
  ['takes into a newer text', 'b, theirs', 'b, mine', ['a', 'b, theirs, mine']],
  ['keeps beside another text', 'theirs', 'mine', ['a', 'theirs', 'mine']],
])('%s a word that an input method had begun before', async (_what, theirs, content, texts) => {
  await start(['a', 'b']);
  service.change(service.notes.get('2')!, theirs);
  void store.dispatch('zvnote/catchUp');
  await settle();
  const edit = { note: open(), before: 'b', content, isEmpty: false };
  store.commit('zvnote/edit', edit);
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(texts);
});

it('writes over no words of others that came while an input method had the text before them', async () => {
  await start(['a', 'long']);
  service.change(service.notes.get('2')!, 'lo-theirs-ng');
  type('long, mine');
  void store.dispatch('zvnote/autoSave');
  // They are in the note by then, which is on its way to the service again.
  await vi.waitUntil(() => open().getContent() === 'lo-theirs-ng, mine', { interval: 1 });
  // The edit replaces 'long', into which the others have written in the meantime. Applying it
  // would wipe out '-theirs-', so the edited text goes to a note of its own.
  const edit = { note: open(), before: 'long, mine', content: 'new, mine', isEmpty: false };
  store.commit('zvnote/edit', edit);
  await settle();
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(['a', 'lo-theirs-ng, mine', 'new, mine']);
});

it('opens a note again without a line, and keeps what is written in it then', async () => {
  await start(['a', 'b']);
  const [first, second] = state().noteList;
  void store.dispatch('zvnote/openNote', second!);
  await settle();
  // With every request failing, the text 'b' can only come from what the note has kept since it
  // was first opened.
  service.failureRate = 1;
  void store.dispatch('zvnote/openNote', first!);
  await settle();
  expect([open(), open().getContent()]).toEqual([first, 'b']);
  type('b, and on');
  service.failureRate = 0;
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(['a', 'b, and on']);
});

it('takes up after a crash what the service had not answered, and doubles nothing', async () => {
  await start(['a', 'b']);
  await takeUpDrafts();
  const known = open();
  // The service carries out what it is sent, but the window never hears of it. After the crash it
  // has to find out that 'b, sent' and 'new, sent' are its own texts, and neither treat them as
  // foreign changes nor create the new note again.
  service.losesAnswers = true;
  type('b, sent');
  void store.dispatch('zvnote/createNote');
  const made = open();
  type('new, sent');
  void store.dispatch('zvnote/createNote');
  type('never sent');
  await settle();
  expect(service.liveTexts()).toEqual(['a', 'b, sent', 'new, sent']);
  type('b, sent, and more', known);
  type('new, sent, and more', made);
  await settle();

  service.losesAnswers = false;
  await takeUpDrafts();
  void store.dispatch('zvnote/autoSave');
  await settle();
  const texts = ['a', 'b, sent, and more', 'never sent', 'new, sent, and more'];
  expect(service.liveTexts().sort()).toEqual(texts);
  expect(listed().sort()).toEqual(texts);

  // One more window shows that the drafts were cleared once saved, as any that remained would
  // count as unsaved here.
  await takeUpDrafts();
  expect(unsavedNotes(state())).toEqual([]);
});

// The next window is ready at 61,000 ms: one second before the crash and 60 of settling. A first
// save with a delay of 91,000 ms arrives 30 seconds after the later text. One of 61,050 ms arrives
// 50 ms into the new save, after its quick requests and before the one that takes 100 ms.
it.each([
  ['after the later text', 90_000],
  ['between the question for it and the later text', 60_050],
])('makes one note though its first save arrives %s, in the next window', async (_when, time) => {
  await start([]);
  await takeUpDrafts();
  void store.dispatch('zvnote/createNote');
  type('new');
  service.delays = [time + 1000];
  void store.dispatch('zvnote/autoSave');
  await vi.advanceTimersByTimeAsync(1000);
  await takeUpDrafts();
  type('new, and on');
  service.delays = [1, 1, 100];
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect([service.liveTexts(), listed()]).toEqual([['new, and on'], ['new, and on']]);
  expect(unsavedNotes(state())).toEqual([]);
});

it('makes one new note of text for a new one that was deleted elsewhere, however many answers get lost', async () => {
  await start([]);
  service.losesAnswers = true;
  void store.dispatch('zvnote/createNote');
  for (const text of ['sent', 'sent, and more', 'sent, and more yet']) {
    type(text);
    void store.dispatch('zvnote/autoSave');
    await settle();
    // From the second text on the note has to live in a new one. As no answer arrives for that
    // either, the third text shows whether it is recognized or made once more.
    if (text === 'sent') [...service.notes.values()][0]!.isDeleted = true;
  }
  expect(service.liveTexts()).toEqual(['sent, and more yet']);
});

it('deletes a new note with its last text, though no answer has said that it was saved', async () => {
  await start([]);
  service.losesAnswers = true;
  void store.dispatch('zvnote/createNote');
  type('sent');
  void store.dispatch('zvnote/autoSave');
  await settle();
  service.losesAnswers = false;
  type('sent, and more');
  void store.dispatch('zvnote/removeNote', open());
  await settle();
  expect([...service.notes.values()]).toMatchObject([{ text: 'sent, and more', isDeleted: true }]);
});

// Writing a draft is put off, so typing does not wait for the database: nothing is written after
// 500 ms, and exactly one write has happened after 1,000.
it('keeps no key waiting for a draft, not even the first', async () => {
  await start(['a']);
  await takeUpDrafts();
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  type('a, and more');
  await vi.advanceTimersByTimeAsync(500);
  expect(put).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(500);
  expect(put).toHaveBeenCalledOnce();
});

// A draft whose title is null is put straight into the table. It must neither stop the other draft
// from being taken up nor appear in the list itself.
it('takes up its drafts beside one that cannot be read', async () => {
  await start(['a']);
  await takeUpDrafts();
  type('a, unsaved');
  const broken = { key: 'broken', head: { note_type: 6, note_title: null }, content: null };
  const inDrafts = accountTable<typeof broken>('zyvoApp_notedrafts', 'drafts', 'key');
  void inDrafts((table) => table.put(broken));
  await settle();
  await takeUpDrafts();
  expect(unsavedNotes(state()).map((note) => note.getContent())).toEqual(['a, unsaved']);
  expect(listed()).toEqual(['a, unsaved']);
});

// The new note for the conflicting text has reached the service, but its answer was lost. The next
// window must recognize it as already made, or 'a of mine' would stand there twice.
it('makes one new note of text for a changed one, though the client died before the answer', async () => {
  await start(['a']);
  await takeUpDrafts();
  type('a of mine');
  service.change(service.notes.get('1')!, 'a of theirs');
  service.losesAnswers = true;
  void store.dispatch('zvnote/autoSave');
  await settle();
  service.losesAnswers = false;
  await takeUpDrafts();
  void store.dispatch('zvnote/autoSave');
  await settle();
  expect(service.liveTexts()).toEqual(['a of theirs', 'a of mine']);
});

it('takes back that a note could not be saved, once it has been', async () => {
  await start(['a']);
  provideLeads({ recycleBin: () => ({ name: '清理回收站', go() {} }) } as Partial<Leads> as Leads);
  const save = async (text: string) => {
    type(text);
    void store.dispatch('zvnote/autoSave');
    await settle();
  };
  service.isFull = true;
  await save('b');
  const isOver = vi.fn();
  // The first message carries a promise that ends when it no longer holds. A second refused save
  // must leave it open, and only the save that succeeds may resolve it.
  const told = vi.mocked(zvToast.error).mock.lastCall![0] as ToastOptions;
  void told.until!.then(isOver);
  await save('c');
  expect(isOver).not.toHaveBeenCalled();
  service.isFull = false;
  await save('d');
  expect(isOver).toHaveBeenCalledOnce();
});

// The save takes 500 ms, so at 1 ms it is still under way and at 60,000 it has been refused. In
// both cases the service holds nothing of the note, and it can go without a question.
it.each([
  ['after its save was refused', 60_000],
  ['while its save is under way', 1],
])('deletes a new note in a full drive at once, %s', async (_when, time) => {
  await start(['a']);
  service.isFull = true;
  void store.dispatch('zvnote/createNote');
  type('new');
  service.delays = [500];
  void store.dispatch('zvnote/autoSave');
  await vi.advanceTimersByTimeAsync(time);
  void store.dispatch('zvnote/removeNote', open());
  await settle();
  expect([listed(), unsavedNotes(state()), state().totalNoteNum]).toEqual([['a'], [], 1]);
});

it.each(['note', 'group'])(
  'deletes a %s in a full drive with the text that was saved last, once the user agrees',
  async (what) => {
    await startWithUnsaved();
    if (what === 'note') void store.dispatch('zvnote/removeNote', open());
    else void store.dispatch('zvnote/removeGroup', state().groupList[1]!);
    await settle();
    // Before the user agrees, nothing may have changed: the service still has 'b' and the window
    // still lists the longer text.
    expect([service.liveTexts(), listed()]).toEqual([['a', 'b'], ['b, and more']]);
    void agree();
    void store.dispatch('zvnote/switchGroup', 0);
    await settle();
    expect([service.liveTexts(), listed(), unsavedNotes(state())]).toEqual([['a'], ['a'], []]);
    expect(service.notes.get('2')).toMatchObject({ text: 'b', isDeleted: true });
  },
);

it('brings no deleted note back with a first save that arrives only then', async () => {
  await start([]);
  await takeUpDrafts();
  void store.dispatch('zvnote/createNote');
  type('new');
  // The first save arrives at 100,000 ms. The next window empties the note at 61,000, and the last
  // settle reaches 121,000, so the late save falls into it and must not create the note again.
  service.delays = [100_000];
  void store.dispatch('zvnote/autoSave');
  await vi.advanceTimersByTimeAsync(1000);
  await takeUpDrafts();
  type('');
  void store.dispatch('zvnote/createNote');
  await settle();
  expect(service.liveTexts()).toEqual([]);
});

it.each(['note', 'group'])('deletes no %s while the last text cannot be saved', async (what) => {
  await start(['a']);
  const note = open();
  // One picture more than the 100 a note may hold, so this text cannot be saved at all, and
  // deleting would lose it. Note and group have to stay.
  const text = '<img src="p">'.repeat(101);
  type(text);
  if (what === 'note') void store.dispatch('zvnote/removeNote', note);
  else void store.dispatch('zvnote/removeGroup', state().groupList[0]!);
  await settle();
  expect([service.liveTexts(), note.getContent()]).toEqual([['a'], text]);
  expect(state().groupList).toHaveLength(2);
});

it('deletes a note at once, with its text, while its picture is on its way', async () => {
  await start(['a']);
  type('b<img src="blob:b">');
  void store.dispatch('zvnote/removeNote', open());
  await vi.advanceTimersByTimeAsync(1000);
  // The picture has not been uploaded, so the text is saved without it before the deletion.
  expect(service.notes.get('1')).toMatchObject({ text: 'b', isDeleted: true });
  expect(unsavedNotes(state())).toEqual([]);
});

it.each([{ note_type: 1 }, { note_type: 7 }, { note_type: 2, deleted: true }])(
  'writes nothing to %o',
  async (note_basic_info) => {
    await start([]);
    const note = new OwnNote({ note_basic_info });
    type('x', note);
    expect(note.getContent()).toBe('');
  },
);

// Repeated automatic saves report one failure once. A save that the user asks for reports again,
// and a successful one resets this, so the next failure is told anew: 1, 2 and then 3 messages.
it('says once that a note cannot be saved, until it was saved or the user asks', async () => {
  await start(['a']);
  const saveTwice = async () => {
    for (let save = 0; save < 2; save += 1) {
      void store.dispatch('zvnote/autoSave');
      await settle();
    }
  };
  const told = () => vi.mocked(zvToast.error).mock.calls.length;
  service.failureRate = 1;
  type('b');
  await saveTwice();
  expect(told()).toBe(1);
  void store.dispatch('zvnote/saveNote', open());
  await settle();
  expect(told()).toBe(2);
  service.failureRate = 0;
  await saveTwice();
  service.failureRate = 1;
  type('c');
  await saveTwice();
  expect(told()).toBe(3);
});

it('keeps quiet about a list that fails to come anew when nobody asked for it', async () => {
  await start(['a', 'b']);
  // This is the mock's own list of calls, which goes on growing, so its length can be read again
  // later.
  const told = vi.mocked(zvToast.error).mock.calls;
  service.failureRate = 1;
  void store.dispatch('zvnote/catchUp');
  await settle();
  expect([listed(), told.length]).toEqual([['b', 'a'], 0]);
  void store.dispatch('zvnote/refresh');
  await settle();
  expect(told.length).toBeGreaterThan(0);
});

it.each([
  [100, true],
  [101, false],
])('saves a note with %i pictures: %s', async (count, isSaved) => {
  await start(['a']);
  type('<img src="p">'.repeat(count));
  // The promise is kept and awaited only after settle, as awaiting it at once would stop the clock
  // that it depends on. It tells whether the save has succeeded.
  const saved = store.dispatch('zvnote/autoSave');
  await settle();
  expect([await saved, service.notes.get('1')!.text !== 'a']).toEqual([isSaved, isSaved]);
});

it('lists and counts every deleted note, whatever another machine deletes, restores and clears between two pages', async () => {
  await start(Array.from({ length: 100 }, (_, number) => `n${number}`));
  const notes = [...service.notes.values()];
  for (const note of notes.slice(10)) note.isDeleted = true;
  void store.dispatch('zvnote/switchGroup', -1);
  await settle();
  expect(listed()).toHaveLength(20);
  // The bound ends the test if loading never finishes, and the comparison below then fails.
  for (let step = 0; step < 12 && !state().loadDone; step += 1) {
    if (step < 4) {
      // Each of four steps restores a note at the top, clears one farther down and deletes an old
      // one at the end, so pages counted by position would skip or repeat notes. Of the 90 deleted
      // notes, 86 remain: each step takes out two and adds one.
      notes[99 - step]!.isDeleted = false;
      service.notes.delete(String(90 - 10 * step));
      notes[step]!.isDeleted = true;
    }
    void store.dispatch('zvnote/loadMoreNotes');
    await settle();
  }
  const deleted = [...service.notes.values()].filter((note) => note.isDeleted);
  expect(listed()).toEqual(deleted.map(({ text }) => text).reverse());
  expect(state().delNoteNum).toBe(deleted.length);
});

it('pages the recycle bin without touching the counts, and opens a note from elsewhere on top', async () => {
  await start(Array.from({ length: 30 }, (_, number) => `n${number}`));
  for (const note of [...service.notes.values()].slice(5)) note.isDeleted = true;
  void store.dispatch('zvnote/switchGroup', -1);
  // Two requests for the first page run together, and the list must still hold 20 notes and not
  // 40.
  void store.dispatch('zvnote/refresh');
  await settle();
  expect(listed()).toHaveLength(20);
  void store.dispatch('zvnote/loadMoreNotes');
  await settle();
  expect(listed()).toHaveLength(25);
  // The counts are those of all notes, the ungrouped ones, group 101 and the recycle bin. Loading
  // a second page must not change them.
  expect(store.getters['zvnote/shelves']!.map((group) => group.note_count)).toEqual([5, 5, 0, 25]);
  // Index 22 lies on the second page. Catching up must not shorten the list to its first 20, or
  // the open note would drop out of it.
  const chosen = state().noteList[22]!;
  void store.dispatch('zvnote/openNote', chosen);
  await settle();
  void store.dispatch('zvnote/catchUp');
  await settle();
  expect([listed().length, open()]).toEqual([25, chosen]);

  store.commit('zvnote/setIsFromOtherMod', true);
  // Id '2' belongs to 'n1', one of the five live notes. It is opened from outside the recycle bin,
  // so the list changes to the live notes with this one put on top, out of its usual order.
  const found = new OwnNote({ note_basic_info: { note_id: '2', note_type: 2 } });
  void store.dispatch('zvnote/topNoteFromOtherTab', found);
  await settle();
  expect([listed(), open().getContent()]).toEqual([['n1', 'n4', 'n3', 'n2', 'n0'], 'n1']);
});
