// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes, type SearchResult } from '@protocol';
import { zvToast } from '@shared/ui';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { navModule } from '@frame/navModule';
import { menuItems, type SearchPlace } from './searchMenus';
import { searchModule } from './searchModule';
import { searchNodeOf } from './searchNodes';

interface Question {
  keyword: string;
  context: string;
  type: number;
}

const file = (name: string): SearchResult => ({
  type: 1,
  file_item: { file_id: name, filename: name },
});
const note: SearchResult = {
  type: 3,
  note_item: { note_basic_info: { note_id: 'n', note_title: 'note' } },
};
const last = (...hits: SearchResult[]) => ({ search_result_list: hits, finish_flag: true });
const listed = () => store.getters['search/normalNodes']!.map((node) => node.getName());
/**
 * Looked up at each request, so a test can replace it after the window has started, even between
 * two pages.
 */
let answer: (question: Question) => unknown;

function openSearch(): void {
  // Registering anew builds the state again, which reads the history from storage as a restart
  // would.
  if (store.hasModule('search')) store.unregisterModule('search');
  store.registerModule('search', searchModule);
}

beforeEach(() => {
  // Has to come before openSearch, which loads the stored history.
  localStorage.clear();
  answer = () => last();
  // Calling answer inside the Promise constructor turns a throw into a rejection, so a test can
  // fail a request simply by throwing.
  startTestWindow({
    loginInfo: { uin: '7' },
    'sdk.disk.fileSearchbyKeyWord': (keyword: string, context: string, type: number) =>
      new Promise((resolve) => resolve(answer({ keyword, context, type }))),
  });
  if (!store.hasModule('nav')) store.registerModule('nav', navModule);
  store.state.userInfo.loaded = true;
  openSearch();
});

it('remembers the last five keywords; a known one keeps its place', async () => {
  // After 'f' the list is f, e|\, d, c, b and 'a' has dropped out. The second 'd' is known and
  // moves nothing, and the empty keyword is ignored. The odd characters in 'e|\\' must survive
  // being stored.
  const keywords = ['a', 'b', 'c', 'd', 'e|\\', 'f', 'd', ''];
  for (const keyword of keywords) await store.dispatch('search/onSearch', keyword);
  openSearch();
  expect(store.state.search!.hisList).toEqual(['f', 'e|\\', 'd', 'c', 'b']);
});

it('gives a newer search none of the hits of the one that still runs', async () => {
  let letOldAnswer = () => {};
  // Held open until the newer search is done, so the old answer surely arrives last.
  const old = new Promise((resolve) => (letOldAnswer = () => resolve(last(file('old')))));
  answer = ({ keyword }) => (keyword === 'old' ? old : last(file('new')));
  void store.dispatch('search/onSearch', 'old');
  await store.dispatch('search/onSearch', 'new');
  letOldAnswer();
  // A timer runs after the pending promise callbacks, which gives the late hits their chance to
  // slip in.
  await new Promise((resolve) => setTimeout(resolve));
  expect(listed()).toEqual(['new']);
});

it('takes a missing text recognition for a remark, not for a failure', async () => {
  const refusal = { ret: resultCodes.noTextRecognition, msg: '缺少 tesseract' };
  answer = ({ type }) => (type === 8 ? vi.fn().mockRejectedValue(refusal)() : last());
  await store.dispatch('search/onSearch', 'x');
  const pictures = store.state.search!.hits[8];
  // The refused request yields a page without hits or cursor, so the list counts as done and keeps
  // the message in lack.
  expect([pictures.lack, pictures.isLoadDone()]).toEqual([refusal.msg, true]);
});

it('lists an item once, goes on with the names after the texts have ended, and removes from both', async () => {
  answer = ({ type, context }) => {
    // The first pages give a from the names and a, note, c from the texts, listed as a, note, c.
    // The second page of names adds b and c below, and c is already there.
    if (type === 10) return last(file('a'), note, file('c'));
    if (type !== 0) return last();
    return context
      ? last(file('b'), file('c'))
      : { search_result_list: [file('a')], server_context: 'on' };
  };
  await store.dispatch('search/onSearch', 'x');
  await store.dispatch('search/loadMoreByType', 0);
  expect(listed()).toEqual(['a', 'note', 'c', 'b']);
  // Both lists hold a and c, so removing them from one alone would let them show up again from the
  // other.
  store.commit('search/remove', store.getters['search/normalNodes']!.slice(0, 3));
  expect(listed()).toEqual(['b']);
});

it('leads a viewer on from a found picture to the next ones of its group', async () => {
  answer = ({ type, context }) => {
    if (type !== 8) return last();
    return context
      ? last(file('b.jpg'))
      : { search_result_list: [file('a.jpg')], server_context: 'on' };
  };
  await store.dispatch('search/onSearch', 'x');
  // The list made itself the parent of its file hits, so this is the HitList of the pictures, and
  // a viewer needs nothing but the picture to page on.
  const group = store.state.search!.hits[8].getKidFiles()[0]!.getParent()!;
  expect([await store.view('search').loadMoreOf(group), group.isLoadDone()]).toEqual([true, true]);
  expect(group.getKidImages().map((picture) => picture.getName())).toEqual(['a.jpg', 'b.jpg']);
});

it('leaves the hits in their order when others change the drive between two pages', async () => {
  let change_mark = 'first';
  answer = ({ type, context }) => {
    if (type !== 0) return type === 10 ? last(note) : last();
    // The mark changes with the second page, which makes the list read its names anew from the
    // start.
    if (context) return { ...last(file('c')), change_mark: (change_mark = 'second') };
    if (change_mark === 'second') return { ...last(file('a'), file('b'), file('c')), change_mark };
    return { search_result_list: [file('a')], server_context: 'on', change_mark };
  };
  await store.dispatch('search/onSearch', 'x');
  await store.dispatch('search/loadMoreByType', 0);
  // The size of the first page stays 1 although the new reading brings three names. If it grew to
  // 3, b and c would jump above the note.
  expect(listed()).toEqual(['a', 'note', 'b', 'c']);
});

it('says that nothing is found only once all has been searched', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  answer = async ({ type, keyword, context }) => {
    // Each answer takes two seconds. 'never' needs three rounds of texts, six seconds in all,
    // which fits into the eight that are played through.
    await new Promise((resolve) => setTimeout(resolve, 2000));
    if (type !== 10 || context === 'end') return last();
    if (context && keyword === 'late') return last(file('a'));
    return { search_result_list: [], server_context: context ? 'end' : 'on' };
  };
  const heard: string[] = [];
  for (const keyword of ['late', 'never']) {
    void store.dispatch('search/onSearch', keyword);
    // Small steps, so that a text which is soon replaced is still heard.
    for (let time = 0; time < 8000; time += 100) {
      await vi.advanceTimersByTimeAsync(100);
      const text = document.querySelector('[role=status]')?.textContent;
      if (text && text !== heard.at(-1)) heard.push(text);
    }
  }
  // The first page of texts is empty for both keywords, yet 'late' must not be told that nothing
  // was found.
  expect(heard).toEqual(['正在搜索', '找到 1 项', '正在搜索', '未找到匹配文件']);
});

it('asks again for a while when the service is not ready, then says so once', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const told = vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  const asked: number[] = [];
  answer = ({ type }) => {
    asked.push(type);
    if (type === 0) return last(file('a'));
    throw Object.assign(new Error(), { ret: 10603, msg: 'not ready' });
  };
  void store.dispatch('search/onSearch', 'x');
  await vi.advanceTimersByTimeAsync(30_000);
  // The first request and twelve repeats. The pauses of 500 ms add up to six seconds, well within
  // the thirty.
  expect(asked.filter((type) => type === 10)).toHaveLength(13);
  // Three types fail in the same search, but only the first failure is told, and the hits by name
  // stay.
  expect(told.mock.calls).toEqual([['not ready']]);
  expect(listed()).toEqual(['a']);
});

it('says so while the service has not read all texts', async () => {
  let isReading = true;
  answer = ({ type }) => ({ ...last(file('a')), is_reading: isReading && type === 10 });
  await store.dispatch('search/onSearch', 'x');
  const texts = store.state.search!.hits[10];
  expect(texts.lack).not.toBe('');
  isReading = false;
  // Reads the first page again, and only a page without a cursor sets lack anew.
  await texts.listing.load(texts, false);
  expect(texts.lack).toBe('');
});

/**
 * At this level a folder can still be downloaded and shared but not deleted, as the last row below
 * expects.
 */
const readOnlyFolder = {
  type: 2,
  dir_item: { dir_key: 'd', zyvo_team_dir_info: { auth_level: 60 } },
};
// The hits of a row are one selection: two of them rule out the location, and in the team row the
// folder's level takes the removal from the file as well.
it.each<[SearchPlace, SearchResult[], string]>([
  ['safebox', [file('a')], 'download location remove'],
  ['drive', [note], 'share remove'],
  ['drive', [note, file('a')], 'remove'],
  ['team', [file('a'), readOnlyFolder], 'download share'],
])('offers in the %s only what can be done (%#)', (place, hits, methods) => {
  const entries = menuItems(place, hits.map(searchNodeOf));
  // Joined in order, so a changed sequence of the entries fails too.
  expect(entries.map(({ method }) => method).join(' ')).toBe(methods);
});
