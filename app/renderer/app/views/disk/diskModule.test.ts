// @vitest-environment happy-dom
import { afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { LoadParams } from '@bridge';
import type { FileItem } from '@protocol';
import { fakeBridge, type FakeBridge } from '@bridge/fake';
import type { WindowStore } from '@core/store';

/** The drive "top" with the folders "work/plans" and "home"; other keys are files. */
const drive: Record<string, string[]> = {
  top: ['work', 'home', 'letter.txt'],
  work: ['plans', 'report.txt'],
  home: [],
  plans: ['idea.txt'],
};
/**
 * Keys from the root down to the folder itself. Only "work" and "plans" have an entry, so asking
 * the fake for the path of another key fails, unless movedTo answers in its place.
 */
const paths: Record<string, string[]> = { work: ['top', 'work'], plans: ['top', 'work', 'plans'] };

/**
 * An undefined name falls back to the key as well, which the path answer below relies on for
 * folders that nobody has renamed.
 */
const folder = (key: string, name = key) => ({ dir_key: key, dir_name: name });
const file = (name: string) => ({ file_id: name, filename: name });

/** What others have done with names, and with the place of "plans". */
const renamed = new Map<string, string>();
/**
 * When set, it is the answer to every path request through relq.invoke, whichever folder was asked
 * for.
 */
let movedTo: string[] | undefined;
/** Deleted elsewhere. */
const gone = new Set<string>();
/**
 * Makes listings fail, while requests for a path are still answered.
 */
let isCutOff = false;
/** So many milliseconds takes a listing. */
let delay: number;
/**
 * The size of every file in a listing, not only of letter.txt.
 */
let letterSize = 1;

let main: FakeBridge;
let store: WindowStore;

// Compiling the view takes a while on a busy machine.
beforeAll(() => import('./register'), 60_000);
// The store and the view are imported inside this hook, after the reset, because an import at the
// top would keep one store for all tests.
beforeEach(async () => {
  // Every test has a window that has just started.
  vi.resetModules();
  delay = 0;
  main = fakeBridge({
    'sdk.disk.fetchDirFileBatchList': async (key: string) => {
      // Fails at once, without waiting for the delay.
      if (isCutOff) throw { ret: -1, msg: 'no network' };
      // Read before the delay, so a slow answer carries the size from the time of the request.
      const file_size = letterSize;
      if (delay) await new Promise((resolve) => setTimeout(resolve, delay));
      // Checked after the delay, as are the contents of drive below: a folder that is deleted
      // while its listing is on its way fails too.
      if (gone.has(key)) throw { ret: 1019, msg: 'gone' };
      return {
        dir_list: [
          {
            dir_list: drive[key]!.filter((name) => drive[name]).map((key) => folder(key)),
            file_list: drive[key]!.filter((name) => !drive[name]).map((name) => ({
              ...file(name),
              file_size,
            })),
            finish_flag: 1,
          },
        ],
      };
    },
    'sdk.disk.fetchDirPath': async (key: string) => ({
      items: paths[key]!.map((key) => folder(key)),
    }),
    // What the service has now; this computer still knows the names of before.
    'relq.invoke': async ({ data }: { data: { dir_key: string } }) => ({
      items: (movedTo ?? paths[data.dir_key]!).map((key) => folder(key, renamed.get(key))),
    }),
    'preferences.setCommonField': () => Promise.resolve(),
  });
  // The fake has to be in place before register() runs, which reports the sort field through the
  // bridge at once.
  window.ZyvoJSBridge = main.bridge;
  const stores = await import('@core/store');
  // The helpers below read this variable when they are called, so they reach the store of the
  // current test.
  store = stores.store;
  store.registerModule('userInfo', (await import('@core/user/userInfo')).userInfoModule);
  store.registerModule('control', (await import('@core/control')).controlModule);
  // Only the alias of the shown view is needed here; one test below changes it.
  store.registerModule('nav' as never, { state: { curModAlias: 'disk' } } as never);
  (await import('./register')).register();
  // The main_dir_key becomes the key of the root node, so "top" is what the first listing asks
  // for.
  store.commit('userInfo/saveUserInfo', { uin: 7, main_dir_key: 'top', root_dir_key: 'root' });
});
// Neither drive nor letterSize is reset here. A test that changes them puts them back with
// onTestFinished, which also runs after a failure.
afterEach(() => {
  vi.restoreAllMocks();
  gone.clear();
  renamed.clear();
  movedTo = undefined;
  isCutOff = false;
});

const open = () => store.dispatch('disk/loadDiskRootFiles');
/**
 * Looks up the open folder at each call, as many tests move to another one between two checks.
 */
const shown = () => store.state.disk!.curNode!;
const names = () =>
  shown()
    .getKidNodes()
    .map((node) => node.getName());
/**
 * A recorded call holds the member's name, the folder's key and the load parameters, in this
 * order.
 */
const lastListed = () =>
  main.calls.findLast(([member]) => member === 'sdk.disk.fetchDirFileBatchList') as [
    string,
    string,
    LoadParams,
  ];

it('opens a folder by its key once the first listing has come, with the folders above it', async () => {
  // Sent before the root is listed and awaited only afterwards, as when the window starts at the
  // address of a folder.
  const opened = store.dispatch('disk/openDirByKey', 'plans');
  await open();
  await opened;
  expect(names()).toEqual(['idea.txt']);
  expect(shown().getParent()?.getName()).toBe('work');
  // So far "work" is known only as a step of the path, so its items have to come from a listing of
  // its own.
  await store.dispatch('disk/openDirNode', shown().getParent()!);
  expect(names()).toEqual(['plans', 'report.txt']);
});

// The columns are the field, the wished direction and the sortReverse that must be sent. Field 2
// passes the direction on, field 1 turns it round: ascending true goes out as false.
it.each([
  [2, true, true],
  [2, false, false],
  [1, true, false],
  [1, false, true],
])(
  'asks for field %i, ascending %s, with sortReverse %s',
  async (sortField, reverse, sortReverse) => {
    await open();
    await store.dispatch('disk/switchSort', { sortField, reverse });
    expect(lastListed()[2]).toMatchObject({ start: 0, sortField, sortReverse });
    // This call comes from the watcher in register(), which also reports the initial field, so the
    // check holds even if the field doesn't change.
    const told = main.calls.findLast(([member]) => member === 'preferences.setCommonField');
    expect(told).toEqual(['preferences.setCommonField', 'disk_sort_field', sortField]);
  },
);

it('gives a new folder a free name, and lets the next be named while it is on its way', async () => {
  await open();
  const add = (name: string) =>
    store.commit('disk/createDir', { dirInfo: folder(name), pdirKey: 'top' });
  // With the plain default name and the one ending in 1 both taken, the next free name ends in 2.
  add('新建文件夹');
  add('新建文件夹1');
  await store.dispatch('disk/createFolder');
  // The first new folder is still being named, so this second call must not add one ending in 3.
  await store.dispatch('disk/createFolder');
  expect(names()[0]).toBe('新建文件夹2');
  // Ends the naming on the page, after which another folder may be created.
  shown().getKidNodes()[0]!.setRenaming(false);
  await store.dispatch('disk/createFolder');
  expect(names().slice(0, 2)).toEqual(['新建文件夹3', '新建文件夹2']);
});

// Each row gives the direction, the order in which the service lists "top", and the order expected
// after the changes. Folders stay ahead of files in both directions.
it.each([
  [true, ['home', 'work', 'letter.txt'], ['home', 'job', 'plans', 'letter.txt', 'new.txt']],
  [false, ['work', 'home', 'letter.txt'], ['plans', 'job', 'home', 'new.txt', 'letter.txt']],
])(
  'puts what is new or renamed where names, ascending %s, have it',
  async (reverse, listed, then) => {
    const before = drive.top!;
    onTestFinished(() => void (drive.top = before));
    drive.top = listed;
    await open();
    await store.dispatch('disk/switchSort', { sortField: 2, reverse });
    // Nothing is awaited from here to the check, so the order must come from the store itself and
    // not from a new listing, which would lack these items.
    void store.dispatch('disk/insertFileNode', { fileInfo: file('new.txt'), destDirKey: 'top' });
    store.commit('disk/createDir', { dirInfo: folder('plans'), pdirKey: 'top' });
    // The new name alone has to move the folder: ascending, "work" stood after "plans", and "job"
    // belongs before it.
    shown().getKid('work')!.setName('job');
    expect(names()).toEqual(then);
  },
);

it('shows an uploaded file at once, and lists another folder anew when it is opened', async () => {
  await open();
  const upload = (fileInfo: FileItem, destDirKey: string) =>
    store.dispatch('disk/insertFileNode', { fileInfo, destDirKey });
  // The drive of the fake doesn't hold new.txt, so only the insertion can have put it into the
  // open folder.
  await upload(file('new.txt'), 'top');
  expect(names()).toEqual(['work', 'home', 'letter.txt', 'new.txt']);
  await store.dispatch('disk/openDirByKey', 'home');
  await store.dispatch('disk/returnRoot');
  onTestFinished(() => void (drive.home = []));
  drive.home = ['other.txt'];
  // By now "home" has been listed as empty and left again. The upload must make that list count as
  // outdated, or the next opening would show nothing.
  await upload(file('other.txt'), 'home');
  await store.dispatch('disk/openDirByKey', 'home');
  expect(names()).toEqual(['other.txt']);
});

it('lists a folder anew in which an upload takes the name of a file that is gone', async () => {
  await open();
  onTestFinished(() => void (drive.top = ['work', 'home', 'letter.txt']));
  // The service now holds a file with the key "other" where letter.txt was.
  drive.top = ['work', 'home', 'other'];
  // A new id under a name that the list already shows. The insertion can't tell what became of the
  // old file, so the folder has to be listed again.
  const fileInfo = { file_id: 'other', filename: 'letter.txt' };
  await store.dispatch('disk/insertFileNode', { fileInfo, destDirKey: 'top' });
  await vi.waitFor(() => expect(names()).toEqual(['work', 'home', 'other']));
});

it('shows what a save has made of a file, though the list was on its way', async () => {
  await open();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(() => void (letterSize = 1));
  delay = 100;
  void store.dispatch('disk/refresh');
  // A listing requested before this line brings size 1 even when it arrives after the insertion,
  // and must not overwrite the newer size.
  letterSize = 2;
  const fileInfo = { ...file('letter.txt'), file_size: 2, file_version: 2 };
  void store.dispatch('disk/insertFileNode', { fileInfo, destDirKey: 'top' });
  // Long enough for the slow listing and for one that follows it.
  await vi.advanceTimersByTimeAsync(5000);
  expect(shown().getKid('letter.txt')!.getSize()).toBe(2);
});

it('keeps the items of a folder that has changed until its new list is there', async () => {
  await open();
  const letter = shown().getKid('letter.txt');
  await store.dispatch('disk/openDirByKey', 'home');
  await store.dispatch('disk/insertFileNode', { fileInfo: file('new.txt'), destDirKey: 'top' });
  // Not awaited, so the next check sees the folder while its new list is still on its way: the old
  // items, without new.txt.
  const back = store.dispatch('disk/returnRoot');
  expect(names()).toEqual(['work', 'home', 'letter.txt']);
  await back;
  // The same node object, not an equal one, must survive the new listing, since its state hangs on
  // it.
  expect(shown().getKid('letter.txt')).toBe(letter);
});

it('marks a file that only a later list holds', async () => {
  await open();
  onTestFinished(() => void (drive.home = []));
  // At this point "home" is empty on the service, so the first listing can't satisfy the request
  // and it has to stay pending.
  void store.dispatch('disk/locate', { path: [folder('top'), folder('home')], file: 'new.txt' });
  await vi.waitFor(() => expect(shown().getName()).toBe('home'));
  await vi.waitFor(() => expect(shown().isLoadDone()).toBe(true));
  // Added only once the first list is complete, so that the refresh is what brings the file.
  drive.home = ['new.txt'];
  await store.dispatch('disk/refresh');
  await vi.waitFor(() => expect(shown().getSelectedKids()).toHaveLength(1));
});

it('marks a file that is held before its folder is listed anew', async () => {
  await open();
  await store.dispatch('disk/openDirByKey', 'home');
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The new listing takes five seconds, yet the clock advances by 0 ms below. The file must
  // therefore be found among the items held from the first visit.
  delay = 5000;
  void store.dispatch('disk/locate', { path: [folder('top')], file: 'letter.txt' });
  await vi.advanceTimersByTimeAsync(0);
  expect(store.state.disk!.locatedNode?.getName()).toBe('letter.txt');
});

it('marks no file once the user has chosen another in its folder', async () => {
  await open();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  delay = 5000;
  void store.dispatch('disk/locate', { path: [folder('top')], file: 'new.txt' });
  await vi.advanceTimersByTimeAsync(0);
  const letter = shown().getKid('letter.txt')!;
  // The user's own choice falls while the request for new.txt is still waiting, and it has to win.
  letter.setSelected(true);
  drive.top = [...drive.top!, 'new.txt'];
  onTestFinished(() => void drive.top!.pop());
  await vi.advanceTimersByTimeAsync(20_000);
  // Shows that the file did arrive; otherwise the check of the selection would prove nothing.
  expect(shown().getKid('new.txt')).toBeDefined();
  expect(shown().getSelectedKids()).toEqual([letter]);
});

it('shows pictures while others still arrive each second, though a listing takes longer', async () => {
  await open();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Pictures arrive every 1000 ms and a listing takes 2500 ms. If each arrival started the listing
  // afresh, none would finish during the six seconds of the loop.
  delay = 2500;
  const arrivals = ['1.jpg', '2.jpg', '3.jpg', '4.jpg', '5.jpg', '6.jpg'];
  const before = drive.top!;
  onTestFinished(() => void (drive.top = before));
  for (const name of arrivals) {
    drive.top = [...drive.top!, name];
    void store.dispatch('disk/insertFileNode', { fileInfo: file(name), destDirKey: 'top' });
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(names()).toContain('1.jpg');
  // Once the arrivals have ended, the list must settle with each picture in it exactly once.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(names()).toEqual([...before, ...arrivals]);
});

it('leaves no selection and no unnamed folder behind in a folder', async () => {
  await open();
  shown().getKid('letter.txt')!.setSelected(true);
  // The new folder is left in the middle of its naming when "work" opens, and the selected letter
  // is left behind with it.
  await store.dispatch('disk/createFolder');
  await store.dispatch('disk/openDirByKey', 'work');
  await store.dispatch('disk/returnRoot');
  expect([shown().getSelectedKids(), names()]).toEqual([[], ['work', 'home', 'letter.txt']]);
});

it('marks what is cut, and only that', async () => {
  await open();
  const [work, home] = [shown().getKid('work')!, shown().getKid('home')!];
  await store.dispatch('disk/cut', [work]);
  // A second cut replaces the first, so "work" must lose its mark here.
  await store.dispatch('disk/cut', [home]);
  expect([work.isCut(), home.isCut()]).toEqual([false, true]);
  await store.dispatch('disk/clearCut');
  expect(home.isCut()).toBe(false);
});

// The rows give the view on show and the messages expected. The word "gone" is the msg of the
// fake's error 1019, told only while the drive itself is shown.
it.each([
  ['disk', ['gone']],
  ['recent', []],
])(
  'leads out of folders that were deleted elsewhere; with %s shown it says %j',
  async (alias, said) => {
    const { zvToast } = await import('@shared/ui');
    const error = vi.spyOn(zvToast, 'error').mockReturnValue();
    store.state.nav.curModAlias = alias;
    await open();
    await store.dispatch('disk/openDirByKey', 'plans');
    // The parent is gone as well, so stepping up once from "plans" isn't enough and the way out
    // ends at "top".
    gone.add('work').add('plans');
    await store.dispatch('disk/refresh');
    await vi.waitFor(() => expect(names()).toEqual(['work', 'home', 'letter.txt']));
    expect(error.mock.calls.flat()).toEqual(said);
  },
);

it('follows the open folder when others rename and move it and those above', async () => {
  await open();
  await store.dispatch('disk/openDirByKey', 'plans');
  const { computed } = await import('vue');
  // As a page shows it, which must hear of every change.
  const path = computed(() => {
    const above: string[] = [];
    // Stops at the node without a parent, so the root's own name is left out.
    for (let node = shown(); node.getParent(); node = node.getParent()!) above.push(node.getName());
    return above.reverse();
  });
  expect(path.value).toEqual(['work', 'plans']);
  // The listings of the fake still give the old names; the new ones come only with the answer
  // about the path.
  renamed.set('work', 'job').set('plans', 'ideas');
  await store.dispatch('disk/refresh');
  expect(path.value).toEqual(['job', 'ideas']);
  await store.dispatch('disk/openDirNode', shown().getParent()!);
  expect(path.value).toEqual(['job']);
  const before = drive.work!;
  onTestFinished(() => void (drive.work = before));
  drive.work = ['report.txt'];
  // Now "work" lies inside "plans", which lies in "home". With the names set above and the root
  // left out, the path reads home, ideas, job.
  movedTo = ['top', 'home', 'plans', 'work'];
  await store.dispatch('disk/refresh');
  expect([path.value, names()]).toEqual([['home', 'ideas', 'job'], ['report.txt']]);
});

it('gives a folder on the path the name that it has got in another view', async () => {
  await open();
  await store.dispatch('disk/openDirByKey', 'plans');
  const { announce } = await import('@core/changes');
  const { driveSpace } = await import('@shared/spaces');
  const { FileNode } = await import('@shared/model/fileNode');
  // The announcement carries a node of its own, so the folder on the path has to be matched by its
  // key and not as the same object.
  announce({ space: driveSpace, renamed: new FileNode(folder('work', 'job')) });
  expect(shown().getParent()?.getName()).toBe('job');
});

it('covers no word of success with the failure of the listing that follows', async () => {
  const { zvToast } = await import('@shared/ui');
  const error = vi.spyOn(zvToast, 'error').mockReturnValue();
  await open();
  // Set after the first listing, so what fails is the one that follows the copying.
  isCutOff = true;
  await store.dispatch('disk/copyToDir', 'top');
  await vi.waitFor(() => expect(store.getters['disk/failure']).toBeDefined());
  // The failure is kept in the getter, but no toast may tell of it, as nobody asked for that
  // listing.
  expect(error).not.toHaveBeenCalled();
  await vi.waitFor(async () => {
    await store.dispatch('disk/refresh');
    expect(error).toHaveBeenCalledOnce();
  });
});
