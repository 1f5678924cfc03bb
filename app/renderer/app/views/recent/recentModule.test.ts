// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { FeedDetail, FeedItem } from '@protocol';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { zvProgress } from '@shared/ui';
import { DayFeed } from './dayFeed';
import { dispatchAction } from './feedOperations';
import { menuItems } from './recentMenus';
import { recentModule } from './recentModule';

/**
 * The name serves as the id, too, so 'a.jpg' in two activities is one and the same item.
 */
const files = (...names: string[]): FeedDetail => ({
  file_list: names.map((name) => ({ file_id: name, filename: name })),
});
/**
 * Three names give the version '3:3', which the last test expects to find in a request. Pictures
 * are counted by their '.jpg' ending.
 */
const feed = (id: number, ...names: string[]): FeedItem => ({
  feed_id: id,
  version: `${names.length}:${names.length}`,
  file_pic_num: names.filter((name) => name.endsWith('.jpg')).length,
  feed_detail: files(...names),
});
const root = () => store.state.recent!.rootNode;
/**
 * One list of names for each day; a group of pictures is named by its count, which makes a changed
 * count visible here.
 */
const shown = () =>
  root()
    .getDayFeeds()
    .map((day) => day.getKidFeeds().map((each) => each.getName()));
/**
 * Taken from the front, one for each request, whatever it asks for. An Error makes the request
 * fail, and a promise keeps it waiting until it settles.
 */
let answers: (object | Error)[];
/**
 * The `local_version` of each request in the order of sending, which shows both how many were sent
 * and where each went on from.
 */
let versions: string[];

beforeEach(async () => {
  versions = [];
  startTestWindow({
    'relq.invoke': ({ data }: { data: { local_version: string } }) => {
      versions.push(data.local_version);
      const next = answers.shift()!;
      return next instanceof Error ? Promise.reject(next) : Promise.resolve(next);
    },
  });
  // Registering the module anew calls its state factory, so no test sees the tree or the listing
  // of the one before.
  if (store.hasModule('recent')) store.unregisterModule('recent');
  store.registerModule('recent', recentModule);
  const today = [feed(1, 'a.jpg', 'b.jpg', 'c.jpg'), feed(2, 'd.txt')];
  // The first day has more to load and goes on from 'd1'; the second is complete and shares
  // 'a.jpg' with the first.
  const feed_list = [
    { day_feed_id: 2000, day_server_version: 'd1', has_more: true, feed_items: today },
    { day_feed_id: 1000, feed_items: [feed(3, 'a.jpg')] },
  ];
  answers = [{ feed_list, finish_flag: true }];
  await store.dispatch('recent/loadDays');
  // Drops the version of the listing above, so that a test sees just the requests that it causes
  // itself.
  versions = [];
});

it('asks for more of a day once, however often the user clicks meanwhile', async () => {
  answers = [{ feed_items: [feed(2, 'd.txt'), feed(4, 'e.txt')], server_version: 'd2' }];
  const more = () => store.dispatch('recent/loadOneDayFeeds', root().getDayFeeds()[0]!);
  // Both calls are made before the answer comes, and 'd1' is sent once. Activity 2 comes again
  // with the page and still stands in the list once.
  await Promise.all([more(), more()]);
  expect(versions).toEqual(['d1']);
  expect(shown()[0]).toEqual(['3张图片', 'd.txt', 'e.txt']);
});

it('shows that more of a day is on its way', async () => {
  vi.useFakeTimers();
  // Registered at once, so that real timers return even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  // The answer takes 3000 ms: at 1500 ms progress must show, and at 3500 ms it must be over.
  answers = [new Promise((resolve) => setTimeout(resolve, 3000, { feed_items: [] }))];
  const listed = store.dispatch('recent/loadOneDayFeeds', root().getDayFeeds()[0]!);
  await vi.advanceTimersByTimeAsync(1500);
  expect(zvProgress.isProgressing()).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  await listed;
  expect(zvProgress.isProgressing()).toBe(false);
});

it('keeps what is selected and the name being typed when the days are listed anew', async () => {
  const [group, single] = root().getKidFeeds();
  const [file] = single!.getKidFiles();
  group!.setSelected(true);
  file!.setRenaming(true);
  // Activity 1 comes back with two pictures instead of three and behind a new one, so selection
  // and renaming have to follow the ids and not the positions. The day 1000 is missing from the
  // answer and disappears.
  const again = [feed(5, 'new.txt'), feed(1, 'a.jpg', 'b.jpg'), feed(2, 'd.txt')];
  answers = [{ feed_list: [{ day_feed_id: 2000, feed_items: again }], finish_flag: true }];
  await store.dispatch('recent/loadDays');
  expect(shown()).toEqual([['new.txt', '2张图片', 'd.txt']]);
  const feeds = root().getKidFeeds();
  expect(feeds.map((each) => each.isSelected())).toEqual([false, true, false]);
  expect(feeds[2]!.getKidFiles()[0]!.isRenaming()).toBe(true);
});

it('keeps all that was loaded of a day when the days are listed anew, without what is gone', async () => {
  const [day] = root().getDayFeeds();
  const singles = (...ids: number[]) => ids.map((id) => feed(id, `${id}.txt`));
  answers = [{ feed_items: singles(4, 5, 6), server_version: 'd2', has_more: true }];
  await store.dispatch('recent/loadOneDayFeeds', day!);
  // The day now holds 1, 2, 4, 5 and 6, so index 4 is activity 6.
  const last = root().getKidFeeds()[4]!;
  last.setSelected(true);
  versions = [];
  const today = { day_feed_id: 2000, day_server_version: 'd1', has_more: true };
  // The new first page ends at 2, and two further pages are fetched from 'd1' and 'd2'. Activities
  // 1 and 5 occur in none of the three and are gone at the end, while 6 has moved to index 3.
  answers = [
    { feed_list: [{ ...today, feed_items: singles(9, 2) }], finish_flag: true },
    { feed_items: singles(4, 6), server_version: 'd2', has_more: true },
    { feed_items: singles(7), server_version: 'd3' },
  ];
  await store.dispatch('recent/loadDays');
  // Waits for the list itself, as the further pages may arrive after `loadDays` has resolved.
  await vi.waitFor(() => expect(shown()).toEqual([['9.txt', '2.txt', '4.txt', '6.txt', '7.txt']]));
  expect(versions).toEqual(['', 'd1', 'd2']);
  // The very same node, not an equal one: whoever holds it keeps a valid reference.
  expect(root().getKidFeeds()[3]).toBe(last);
  expect(last.isSelected()).toBe(true);
});

it.each(['before', 'while'])(
  'keeps a wish for more of a day made %s it is listed anew',
  async (when) => {
    const [day] = root().getDayFeeds();
    const more = () => store.dispatch('recent/loadOneDayFeeds', day!);
    const page = (id: number) => ({
      feed_items: [feed(id, `${id}.txt`)],
      server_version: `d${id}`,
      has_more: true,
    });
    answers = [page(4)];
    await more();
    const today = { ...page(2), day_feed_id: 2000, day_server_version: 'd1' };
    answers = [{ feed_list: [today], finish_flag: true }, page(4), page(5)];
    // This page never arrives. The promise of the early call must resolve all the same, once the
    // day that was listed anew has got its further page.
    if (when === 'before') answers.unshift(new Promise(() => {}));
    const early = when === 'before' ? more() : undefined;
    await store.dispatch('recent/loadDays');
    await (early ?? more());
    expect(shown()).toEqual([['2.txt', '4.txt', '5.txt']]);
  },
);

it('takes a removed item out of every activity, with the counts and the emptied day', () => {
  // Activity 3 consists of 'a.jpg' alone, so it goes and the day 1000 with it. The group in the
  // other day loses the same item and counts two pictures instead of three.
  store.commit('recent/remove', root().getKidFeeds()[2]!.getKidNodes());
  expect(shown()).toEqual([['2张图片', 'd.txt']]);
});

it('loads all items of an activity, goes on after a failure, and ends where pages lead nowhere', async () => {
  const [group] = root().getKidFeeds();
  const page = (version: string, name: string) => ({
    feed_info: files('a.jpg', name),
    server_version: version,
  });
  // The second call repeats version '1', where the first one failed. The last answer brings
  // version '2' in reply to '2', which ends the loop although no finish flag was set. 'a.jpg' is
  // in each page but is held once.
  answers = [page('1', 'x.jpg'), new Error('cut'), page('2', 'y.jpg'), page('2', 'y.jpg')];
  await expect(store.dispatch('recent/loadAllFeedDetail', group!)).rejects.toThrow('cut');
  await store.dispatch('recent/loadAllFeedDetail', group!);
  expect(versions).toEqual(['', '1', '1', '2']);
  expect(
    group!
      .getKidNodes()
      .map((kid) => kid.getName()[0])
      .join(''),
  ).toBe('abcxy');
});

// The last column holds the names of the entries in their order, joined by spaces.
it.each<[string, FeedDetail[], string]>([
  ['a link', [{ share_list: [{ share_key: 's' }] }], '复制分享链接 隐藏'],
  ['a note', [{ note_list: [{}] }], '分享 删除 隐藏'],
  ['a group beside a file', [files('a.jpg', 'b.jpg'), files('c')], '隐藏'],
  ['a group', [files('a.pdf', 'b.pdf')], '下载 分享 添加到共享组 移入保险箱 隐藏 删除'],
  [
    'a PDF',
    [files('a.pdf')],
    '下载 分享 预览 PDF转Office文档 跳转到目录 添加到共享组 移入保险箱 隐藏 删除 重命名',
  ],
])('has the menu for %s', (_what, details, names) => {
  const day = new DayFeed({
    feed_items: details.map((feed_detail, feed_id) => ({ feed_id, feed_detail })),
  });
  expect(
    menuItems(day.getKidFeeds())
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names);
});

it('acts on what the row counts, whatever has joined it since, in the place where that was asked for', async () => {
  const nav = { curModAlias: 'recent' };
  store.registerModule('nav', { state: nav } as never);
  const asked = vi.fn();
  emitter.on('operator:action', asked);
  const [group] = root().getKidFeeds();
  // A copy, because the loading below adds 'later.jpg' to the activity.
  const counted = [...group!.getKidNodes()];
  answers = [{ feed_info: files('a.jpg', 'b.jpg', 'c.jpg', 'later.jpg'), finish_flag: true }];
  await store.dispatch('recent/loadAllFeedDetail', group!);
  answers = [{ finish_flag: true }];
  // Not awaited yet: the place changes while the action is still waiting for its request, and
  // 'recent' must be reported nonetheless.
  const done = dispatchAction({ method: 'remove' }, [group!]);
  store.state.nav.curModAlias = 'safebox';
  await done;
  // The empty version belongs to loading all items; the action then asks with '3:3', the version
  // of the row with its three items.
  expect(versions).toEqual(['', '3:3']);
  expect(asked).toHaveBeenCalledWith('remove', counted, expect.objectContaining({ mod: 'recent' }));
});
