/*
 * Drives a listing through a service whose answers are given by hand, and compares the names that
 * the folder then shows. `fixture` notes each request in `asked` in the order it was made, so
 * `asked[2]` is the third request, whichever page it was for. An answer reaches the listing within
 * the same call, but what the listing does after one of its own promises has settled needs an
 * await or `vi.waitFor`. Cases that need many pages or cursors bring a source of their own, and
 * those that fake the clock put the real one back.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { SdkError } from '@bridge';
import { FileNode } from '@shared/model/fileNode';
import { ItemCollection } from '@shared/model/itemCollection';
import { NoteNode } from '@shared/model/noteNode';
import { asked as send, asWish, showAsked } from '@shared/requests/asked';
import { Listing, type ListingSource } from './listing';
import { handMoves } from './movingHand';
import { pageLength, type ListingPage } from './pageChain';

/** A service whose answers come when the test says so. */
function fixture(patience = 50) {
  const asked: {
    start: number;
    receive(page: ListingPage<FileNode>): void;
    answer(names: string, finished?: boolean, state?: string): void;
    fail(error: SdkError): void;
  }[] = [];
  const failed = vi.fn();
  const source: ListingSource<FileNode, FileNode> = {
    request: (_folder, { start }) => ({
      // A bare thenable instead of a promise: it hands over an answer at once, and as often as the
      // test likes, where a promise would settle only once.
      then(received, refused) {
        asked.push({
          start,
          receive: received,
          // Pages with the same state belong to the same condition of the list, so a test names
          // another state only when others have changed something. Empty names give an empty page.
          answer: (names, finished = false, state = 'as before') =>
            received({ nodes: names.split(' ').filter(Boolean).map(node), finished, state }),
          fail: (error) => refused!(error),
        });
      },
    }),
    failed,
  };
  const listing = new Listing(source, patience);
  const folder = node('folder/');
  return { asked, listing, folder, failed, shown: () => shown(folder) };
}

/** A name that ends in a slash is a folder. */
function node(name: string): FileNode {
  const isFolder = name.endsWith('/');
  return new FileNode(
    isFolder ? { dir_key: name, dir_name: name } : { file_id: name, filename: name },
  );
}

function shown(folder: FileNode): string {
  return folder
    .getKidNodes()
    .map((each) => each.getId())
    .join(' ');
}

describe('Listing', () => {
  it('lists page after page from where the service ended', async () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    await listing.loadMore();
    expect(asked).toHaveLength(1);
    asked[0]!.answer('a/ b/ c');
    folder.unshiftNode(node('uploaded'));
    folder.removeNode(node('b/'));
    void listing.loadMore();
    // The service gave three items, so it goes on at 3. Counting only those of them that are still
    // here, a/ and c, would give 2 and ask for c again.
    expect(asked[1]!.start).toBe(3);
    asked[1]!.answer('d e', true);
    expect(shown()).toBe('a/ uploaded c d e');
    await listing.loadMore();
    expect(asked).toHaveLength(2);
  });

  it('lets a second answer replace the first, also after the next page, and keeps known nodes', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c');
    const [, second] = folder.getKidNodes();
    second!.setSelected(true);
    void listing.loadMore();
    asked[1]!.answer('c d e', true);
    // The late answer swaps a for new/ and keeps b and c; c is in both pages but is shown once.
    // That this page is not the last must not undo the end that the second page told.
    asked[0]!.answer('new/ b c', false);
    expect(shown()).toBe('new/ b c d e');
    expect(folder.getSelectedKids()).toEqual([second]);
    expect(folder.isLoadDone()).toBe(true);
  });

  it('fetches what slid ahead of a page because items went elsewhere', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c');
    void listing.loadMore();
    asked[1]!.answer('e f', true, 'a is gone');
    // With a gone, the service holds b c d e f, so a page from 3 begins with e and d would be
    // missing. The other state gives this away: the page is not shown, and the list is asked for
    // again from 0.
    expect([asked[2]!.start, shown(), folder.isLoadDone()]).toEqual([0, 'a b c', false]);
    asked[2]!.answer('b c d e f', true, 'a is gone');
    expect([shown(), folder.isLoadDone()]).toEqual(['b c d e f', true]);
  });

  it('keeps what has come since, and its selection, until the service has answered', () => {
    const { asked, listing, folder, shown, failed } = fixture();
    const memory = { nodes: [node('a'), node('b')], finished: true, isEarly: true };
    void listing.load(folder);
    asked[0]!.receive(memory);
    expect(shown()).toBe('a b');
    folder.unshiftNode(node('uploaded'));
    folder.getKidNodes()[0]!.setSelected(true);
    void listing.load(folder);
    asked[1]!.receive(memory);
    // An early answer does not know the upload, so it neither replaces what is shown nor ends the
    // wait for the service.
    expect([shown(), listing.loading]).toEqual(['uploaded a b', true]);
    asked[1]!.answer('a b uploaded', true);
    expect(shown()).toBe('a b uploaded');
    expect(folder.getSelectedKids().map((each) => each.getId())).toEqual(['uploaded']);
    // Without the service there is nothing better.
    void listing.load(folder);
    asked[2]!.receive(memory);
    asked[2]!.fail({ ret: -101, msg: '' });
    // The failure lets the early answer that was held back take its place, so uploaded goes. It is
    // told once, yet the list does not count as failed, since there is something to show.
    expect([shown(), listing.hasFailed, failed.mock.calls.length]).toEqual(['a b', false, 1]);
  });

  it('drops answers to a wish that has been replaced', async () => {
    const { asked, listing, folder, shown } = fixture();
    const other = node('other/');
    const first = listing.load(folder);
    const second = listing.load(other);
    // Settles although its request was never answered, because the second load has replaced the
    // wish.
    await first;
    asked[0]!.answer('late');
    expect(shown()).toBe('');
    expect(listing.loading).toBe(true);
    asked[1]!.answer('x', true);
    await second;
    expect(listing.loading).toBe(false);
    void listing.reload(other);
    // This answer is for the right folder but belongs to the load before the reload, so comparing
    // folders would not be enough to drop it.
    asked[1]!.answer('old order');
    expect(other.getKidCount()).toBe(0);
  });

  it('keeps what is shown until the first answer, and what was added or removed meanwhile', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c', true);
    void listing.load(folder);
    expect(shown()).toBe('a b c');
    folder.unshiftNode(new FileNode({ dir_key: 'naming/', dir_name: '', tempcreate: true }));
    folder.removeNode(node('b'));
    // The answer still has b, which was removed after the request went out, so b stays away. The
    // placeholder being named is unknown to the service and is kept, while c goes because the
    // answer lacks it.
    asked[1]!.answer('a b d', true);
    expect(shown()).toBe('naming/ a d');
  });

  it('has a renamed item where its new name leads it, also among what comes later', () => {
    const { asked, listing, folder } = fixture();
    const names = () => folder.getKidNodes().map((each) => each.getName());
    folder.setSortInfo({ field: 'name', order: 'asc' });
    void listing.load(folder);
    asked[0]!.answer('a b c d');
    // As g, this item belongs behind e and f, which are yet to come, but ahead of h and i. Its
    // place therefore has to be right again after each page.
    folder.getKid('a')!.setName('g');
    folder.getKid('d')!.setName('b2');
    void listing.loadMore();
    asked[1]!.answer('e f');
    expect(names()).toEqual(['b', 'b2', 'c', 'e', 'f', 'g']);
    void listing.loadMore();
    asked[2]!.answer('h i', true);
    expect(names()).toEqual(['b', 'b2', 'c', 'e', 'f', 'g', 'h', 'i']);
  });

  it('keeps an item that is gone for as long as its name is being typed', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c', true);
    const named = folder.getKid('b')!;
    named.setRenaming(true);
    void listing.load(folder);
    asked[1]!.answer('a c', true);
    expect(shown()).toBe('a b c');
    named.setRenaming(false);
    // The same answer that left b in place before now removes it, since nobody is typing its name
    // any more.
    void listing.load(folder);
    asked[2]!.answer('a c', true);
    expect(shown()).toBe('a c');
  });

  it('keeps all that the user has paged through until it has come anew, with what is new', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c');
    void listing.loadMore();
    asked[1]!.answer('c d e f');
    void listing.load(folder);
    asked[2]!.answer('new a b c');
    // The new page reaches only as far as c. Showing it alone would take d, e and f from the user,
    // so the listing asks for the next page by itself and shows both together.
    expect(shown()).toBe('a b c d e f');
    asked[3]!.answer('c d e f g');
    expect(shown()).toBe('new a b c d e f g');
    asked[2]!.answer('newer new a b', false, 'newer');
    // The first page now has a newer state than the page behind it, so the two no longer fit
    // together. Nothing moves until `asked[4]` has brought the whole list in that state.
    expect(shown()).toBe('new a b c d e f g');
    asked[4]!.answer('newer new a b c d e f g', false, 'newer');
    expect(shown()).toBe('newer new a b c d e f g');
  });

  it('keeps a selected item that others push behind the former end', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('b c');
    folder.getKidNodes().at(-1)!.setSelected(true);
    void listing.load(folder);
    asked[1]!.answer('a1 a2 a3 a4');
    // Four items are more than the two shown, but neither b nor c is among them. If length alone
    // decided, the selected c would be lost here.
    expect(shown()).toBe('b c');
    asked[2]!.answer('a4 b c');
    expect([shown(), folder.getSelectedKids().length]).toEqual(['a1 a2 a3 a4 b c', 1]);
  });

  it('keeps what is shown until as much has come, also when only a second answer knows what is new', () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('b c');
    asked[0]!.answer('a1 a2');
    // The first answer was as long as needed, but the second holds neither b nor c, so what is
    // shown waits for one more page.
    expect(shown()).toBe('b c');
    asked[1]!.answer('a2 b c');
    expect(shown()).toBe('a1 a2 b c');
  });

  it.each([
    { what: 'was deleted', first: 'new a b c', then: 'new a b c' },
    { what: 'has come to the front', first: 'd a', then: 'd a b c' },
  ])('keeps as much as there was when the last item $what elsewhere', ({ first, then }) => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b c d');
    void listing.load(folder);
    asked[1]!.answer(first);
    // The first case may have no further request, as its four items are as many as there were. In
    // the second, d was the last item and has come already, but two items are fewer than four, so
    // another page is needed.
    asked[2]?.answer('a b c');
    expect(shown()).toBe(then);
  });

  it.each([9, 30])('follows when %i items leave between any two pages', async (leaving) => {
    let left = Array.from({ length: 7000 }, (_, place) => `${place}`);
    let leavingNow = 0;
    const { folder } = fixture();
    const listing = new Listing<FileNode, FileNode>({
      request(_folder, place) {
        // Items leave from the front just before each answer. When 9 leave, what was at place 100
        // for one page is at 91 for the next, and the state, the first id left, changes each time.
        left = left.slice(leavingNow);
        const end = place.start + pageLength(20, place);
        const nodes = left.slice(place.start, end).map(node);
        return Promise.resolve({ nodes, finished: end >= left.length, state: left[0] });
      },
      failed: vi.fn(),
    });
    void listing.load(folder);
    await listing.loadAll();
    for (const each of folder.getKidNodes()) each.setSelected(true);
    leavingNow = leaving;
    void listing.load(folder);
    await listing.settled();
    const selected = new Set(folder.getSelectedKids().map((each) => each.getId()));
    // Whatever is still in the service must be here and still selected. An item that was skipped,
    // or dropped and made anew as another node, would show up in this list.
    expect(left.filter((id) => !selected.has(id))).toEqual([]);
    expect([listing.hasFailed, listing.beganAt > 0]).toEqual([false, true]);
    folder.setLoadDone(false);
    // Items go on leaving during this load, so `loadAll` has to reach the end of a list that is
    // still shrinking.
    void listing.load(folder);
    expect(await listing.loadAll()).toBe(true);
  });

  it('lists all the rest when told to, and says whether it could', async () => {
    const { asked, listing, folder, failed, shown } = fixture();
    void listing.load(folder);
    const all = listing.loadAll();
    asked[0]!.answer('a b c');
    // The next request is made only after the promise of the page before has settled, so it need
    // not exist yet when `answer` returns.
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    asked[1]!.answer('c d e');
    await vi.waitFor(() => expect(asked).toHaveLength(3));
    asked[2]!.answer('e f', true);
    expect([await all, shown()]).toEqual([true, 'a b c d e f']);

    void listing.reload(folder);
    const failing = listing.loadAll();
    asked[3]!.answer('a b c');
    await vi.waitFor(() => expect(asked).toHaveLength(5));
    asked[4]!.fail({ ret: 1, msg: 'no' });
    expect(await failing).toBe(false);
    const failingAgain = listing.loadAll();
    // The request is there at once: `loadAll` tries again right after a failure, without the pause
    // that scrolling has to keep. Each of the two failures is told.
    asked[5]!.fail({ ret: 1, msg: 'no' });
    expect(await failingAgain).toBe(false);
    expect(failed).toHaveBeenCalledTimes(2);
  });

  it('calls no list whole before the service has spoken, and waits for no word that never comes', async () => {
    const { asked, listing, folder, shown } = fixture();
    const early = (names: string[], finished: boolean) =>
      ({ nodes: names.map(node), finished, state: 'known', isEarly: true }) as const;
    void listing.load(folder);
    asked[0]!.receive(early(['a', 'b'], true));
    // The folder may look complete on the word of an early answer, but `loadAll` must not settle
    // on it. The service then gives no end with c, and d does follow.
    expect(folder.isLoadDone()).toBe(true);
    let isWhole: boolean | undefined;
    const all = listing.loadAll().then((answer) => (isWhole = answer));
    await Promise.resolve();
    expect(isWhole).toBeUndefined();
    asked[0]!.answer('a b c');
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    asked[1]!.answer('d', true);
    expect([await all, shown()]).toEqual([true, 'a b c d']);

    void listing.reload(folder);
    asked[2]!.receive(early(['a'], false));
    void listing.loadMore();
    // The first page never gets its answer from the service. The second one comes from there with
    // the same state, which confirms the first, so `loadAll` has nothing left to wait for.
    asked[3]!.answer('b', true, 'known');
    expect(await listing.loadAll()).toBe(true);
  });

  it('goes on to list all the rest of a list that comes anew meanwhile, but of no other', async () => {
    const { asked, listing, folder, shown } = fixture();
    void listing.load(folder);
    const all = listing.loadAll();
    asked[0]!.answer('a b c');
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    // The same folder is listed anew while `loadAll` awaits its second page. It goes on with the
    // new load instead of giving up, and `asked[1]` is never answered.
    void listing.load(folder);
    asked[2]!.answer('new a b');
    await vi.waitFor(() => expect(asked).toHaveLength(4));
    asked[3]!.answer('b c d', true);
    expect([await all, shown()]).toEqual([true, 'new a b c d']);

    void listing.reload(folder);
    const given = listing.loadAll();
    // Another folder takes over the listing, so the rest of the first can't come and the answer is
    // false.
    void listing.load(node('other/'));
    expect(await given).toBe(false);
  });

  it('ends the wait for a service that never answers, and tries again when told to', async () => {
    const { asked, listing, folder, failed, shown } = fixture();
    // Nobody answers, so the patience of 50 ms runs out. The failure goes to `failed`, and the
    // promise still resolves, so callers need no catch.
    await listing.load(folder);
    expect(failed).toHaveBeenCalledOnce();
    void listing.retry();
    asked[1]!.fail({ ret: 7, msg: 'no' });
    expect(failed).toHaveBeenLastCalledWith({ ret: 7, msg: 'no' });
    void listing.retry();
    asked[2]!.answer('a');
    void listing.loadMore();
    // An empty page ends the folder even though it does not say that it is the last, or scrolling
    // would ask for it again and again.
    asked[3]!.answer('');
    expect([shown(), folder.isLoadDone()]).toEqual(['a', true]);
  });

  it('is the only one to show that a page is awaited, also one that the user asks for again', async () => {
    const show = vi.fn();
    showAsked(show);
    // The callback is set for more than this test, so an empty one takes its place afterwards.
    onTestFinished(() => showAsked(() => {}));
    const fail = () => Promise.reject({ ret: 7, msg: 'no' });
    const request = vi.fn(() => send('ZyvoShareList', {}, fail));
    const listing = new Listing<FileNode, FileNode>({ request, failed() {} });
    await asWish(() => listing.load(node('folder/')));
    await asWish(() => listing.retry());
    // Both requests were made within `asWish` and both failed, yet the general display was not
    // called once.
    expect([request.mock.calls.length, show.mock.calls.length]).toEqual([2, 0]);
  });

  it('tells no failure of a list that nobody asked for, until somebody does', () => {
    const { asked, listing, folder, failed } = fixture();
    void listing.load(folder, false);
    asked[0]!.fail({ ret: 7, msg: 'no' });
    // The failure can be seen in the list's own state, but nobody is told. The retry is the user's
    // wish, so the same failure is then told.
    expect([listing.hasFailed, failed.mock.calls.length]).toEqual([true, 0]);
    void listing.retry();
    asked[1]!.fail({ ret: 7, msg: 'no' });
    expect(failed).toHaveBeenCalledOnce();
  });

  it('moves nothing by itself from under a hand, but not for ever', () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // The fake clock runs for seconds here, which the usual patience of 50 ms would not outlast.
    const { asked, listing, folder, shown } = fixture(60_000);
    const moveFor = (time: number) => {
      for (let passed = 0; passed < time; passed += 100) {
        // A sign of movement every 100 ms leaves no gap long enough to count as rest.
        handMoves();
        vi.advanceTimersByTime(100);
      }
    };
    void listing.load(folder);
    asked[0]!.answer('a b', true);
    moveFor(100);
    void listing.load(folder, false);
    asked[1]!.answer('new a b', true);
    folder.removeNode(node('a'));
    moveFor(1000);
    // The new list has come but is held back while the hand moves. What the user does is not: a
    // goes at once.
    expect(shown()).toBe('b');
    vi.advanceTimersByTime(300);
    // After 300 ms of rest the held list is shown, without a, which was removed while it waited.
    expect(shown()).toBe('new b');
    void listing.load(folder, false);
    asked[2]!.answer('newer b', true);
    moveFor(5000);
    // The hand has not rested once, but five seconds of movement are more than a list is held back
    // for.
    expect(shown()).toBe('newer b');
    // The user has asked for this one.
    moveFor(100);
    void listing.load(folder);
    asked[3]!.answer('b', true);
    expect(shown()).toBe('b');
  });

  it('moves nothing under a hand when only the next page shows that others have changed the list', () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { asked, listing, folder, shown } = fixture(60_000);
    void listing.load(folder);
    asked[0]!.answer('a b');
    handMoves();
    void listing.loadMore();
    asked[1]!.answer('b c', true, 'newer');
    asked[2]!.answer('new a b c', true, 'newer');
    // The user asked for the next page, not for a changed list, so new is not pushed in above a
    // while the hand may be there. The page counts as awaited until it is shown.
    expect([shown(), listing.loading]).toEqual(['a b', true]);
    vi.advanceTimersByTime(400);
    expect([shown(), listing.loading]).toEqual(['new a b c', false]);
  });

  it('lists a folder that never stands still to its end without asking for it over and over', async () => {
    const all = Array.from({ length: 6000 }, (_, place) => `${place}`);
    let sent = 0;
    const { folder } = fixture();
    const listing = new Listing<FileNode, FileNode>({
      request(_folder, place) {
        const nodes = all.slice(place.start, place.start + pageLength(20, place)).map(node);
        sent += nodes.length;
        const finished = place.start + nodes.length === all.length;
        // The state grows with each item sent, so each page seems to come from a changed list.
        return Promise.resolve({ nodes, finished, state: `${sent}` });
      },
      failed: vi.fn(),
    });
    await listing.load(folder);
    while (!folder.isLoadDone() && !listing.hasFailed) await listing.loadMore();
    expect(folder.getKidCount()).toBe(all.length);
    // Beginning again from 0 with each page of 20 would send 20 + 40 + ... + 6000, about 900,000
    // items. The limit here is 48,000, so the work must not grow with the square of the length.
    expect(sent).toBeLessThan(8 * all.length);
  });

  it('gives up a list that never stands still when the service gives only short pages', async () => {
    let asked = 0;
    const { folder, shown } = fixture();
    const listing = new Listing<FileNode, FileNode>({
      // One item comes with each answer, whatever length is asked for, so longer pages can't
      // outrun the changes as they can in the case above.
      request: (_folder, { start }) =>
        Promise.resolve({ nodes: [node(`${start}`)], finished: false, state: `${(asked += 1)}` }),
      failed: vi.fn(),
    });
    await listing.load(folder);
    // Giving up keeps the one item that was shown and marks the list as failed, so `loadAll`
    // answers false instead of asking without end.
    expect([await listing.loadAll(), listing.hasFailed, shown()]).toEqual([false, true, '0']);
    expect(asked).toBeLessThan(30);
  });

  it('lets scrolling ask for a failed page only after a pause, and tells the failure once', () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { asked, listing, folder, failed } = fixture();
    void listing.load(folder);
    asked[0]!.answer('a b');
    void listing.loadMore();
    asked[1]!.fail({ ret: 7, msg: 'no' });
    void listing.loadMore();
    // Scrolling calls `loadMore` over and over, so right after a failure the call is ignored and
    // no third request is made.
    expect([asked.length, listing.hasFailed]).toEqual([2, true]);
    vi.advanceTimersByTime(5000);
    void listing.loadMore();
    asked[2]!.fail({ ret: 7, msg: 'no' });
    // The second failure came from scrolling again, not from a retry, so the user is not told
    // twice.
    expect(failed).toHaveBeenCalledOnce();
  });

  it('pages notes by the context of the page before, also past an empty one', async () => {
    // Each key is the cursor that asks for the page, and each page names the cursor of the next
    // one.
    const pages: Record<string, { ids: string[]; cursor: string }> = {
      '': { ids: ['1', '2'], cursor: 'x' },
      x: { ids: [], cursor: 'y' },
      y: { ids: ['3'], cursor: '' },
    };
    const notes = new ItemCollection<NoteNode>();
    const listing = new Listing<NoteNode, typeof notes>({
      byCursor: true,
      request(_notes, place) {
        const { ids, cursor } = pages[place.cursor]!;
        const nodes = ids.map((note_id) => new NoteNode({ note_basic_info: { note_id } }));
        return Promise.resolve({ nodes, cursor, finished: false });
      },
      failed: vi.fn(),
    });
    await listing.load(notes);
    // The cursor does not depend on how many notes are here, so removing one can't shift the next
    // page.
    notes.removeNodes(notes.getKidNodes().slice(0, 1));
    await listing.loadMore();
    // Page x brings no notes but a cursor that leads on, so it is not the end. A single `loadMore`
    // has to reach y, perhaps after its own promise has settled.
    await vi.waitUntil(() => notes.isLoadDone());
    expect(notes.getKidNodes().map((note) => note.getId())).toEqual(['2', '3']);
  });
});
