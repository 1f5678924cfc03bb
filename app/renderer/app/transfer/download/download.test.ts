// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DownloadCopy, DownloadInfo, TransferCallback, TransferEvent } from '@bridge';
import type { FakeBridge } from '@bridge/fake';
import { startTestWindow } from '@core/testWindow';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import type { DiskService } from '@shared/requests/diskService';
import { zvTaskQueue } from '../tasks';
import { AddressBatches } from './addressBatches';
import type { DownloadOptions } from './downloadOptions';
import { restoreDownload } from './restoreDownload';
import { createDownload, type DownloadTask, type TreeTask } from './treeTask';

let main: FakeBridge;
/**
 * The engine's callbacks by file name, in the order in which the downloads were first created.
 * Entries stay after their download has ended, so the size counts all names started so far, unless
 * a test deletes them.
 */
let jobs: Map<string, TransferCallback>;
let listing: (key?: string) => Promise<object>;
/**
 * How many address requests still fail with -101. With 3, the first three are refused and the
 * fourth gets the address.
 */
let outages: number;
/**
 * Ids of files that the cloud refuses with `goneAs`. They are looked up before `outages`, so such
 * a refusal doesn't use up an outage.
 */
let gone: string[];
let goneAs: number;
let shareAnswer: object;
let shareRequest: (
  name: string,
  data: { dir_key?: string; dir_list?: string[] },
) => Promise<object>;
let address: Promise<object>;
let batchAnswer: () => Promise<object>;
/**
 * Ids of copies that are complete on the disk, written as the task's `uniqueId_`, a slash and the
 * file's id.
 */
let arrived: string[];
/**
 * Resolves to the name that the engine gives the file; without one the file keeps the name that
 * was asked for.
 */
let creating: Promise<string | void>;
let isAway: boolean;
/** On the disk. */
let folders: Set<string>;

const file = { file_id: 'f', pdir_key: 'p', filename: 'a.txt', file_size: 5 };
const folder = { dir_key: 'd', pdir_key: 'p', dir_name: 'Work' };
const owner = { share_root_dir_uin: 7, share_root_dir_key: 'group' };
const done: TransferEvent = { type: 'done', data: {} };
const failure = (ret: number): TransferEvent => ({ type: 'fail', error: { ret, msg: 'engine' } });
/**
 * Two seconds of fake time, in which short timers fire and the promises between them settle.
 */
const settle = () => vi.advanceTimersByTimeAsync(2000);
/**
 * Each call is recorded as its name followed by its arguments. So in a `createDownload` call index
 * 1 is the copy's id, 2 the folder and 3 the download info.
 */
const callsOf = (member: string) => main.calls.filter(([name]) => name.endsWith(member));

beforeEach(() => {
  vi.useFakeTimers();
  jobs = new Map();
  arrived = [];
  creating = Promise.resolve();
  isAway = false;
  folders = new Set();
  outages = 0;
  gone = [];
  goneAs = resultCodes.fileGone;
  shareAnswer = {};
  shareRequest = () => Promise.resolve(shareAnswer);
  address = Promise.resolve({ download_url: 'http://address' });
  batchAnswer = () => Promise.resolve({});
  listing = () =>
    Promise.resolve({ file_list: [file, { ...file, file_id: 'g', filename: 'b' }], dir_list: [] });
  // The handlers read the variables above when they are called, so a test can swap `listing`,
  // `address` and the others while a task is running.
  main = startTestWindow({
    'sdk.disk.checkDownloadFile'(_type: number, { file_id }: { file_id: string }) {
      if (gone.includes(file_id)) return Promise.reject({ ret: goneAs });
      return outages-- > 0 ? Promise.reject({ ret: -101 }) : address;
    },
    'sdk.disk.fetchDirFileListAll': (key: string) => listing(key),
    'relq.invoke': ({ name, data }: { name: string; data: object }) =>
      name === 'DiskFileBatchDownload' ? batchAnswer() : shareRequest(name, data),
    'download.makeFolder': async ({ folder, name }: DownloadCopy) => {
      // The local name differs from the cloud's, as if `Work` were taken already. A test can thus
      // tell which of the two a path was built from.
      if (isAway) throw new Error('away');
      folders.add(`${folder}/${name}(1)`);
      return `${name}(1)`;
    },
    'fs.pathKinds': async (paths: string[]) =>
      paths.map((path) => (folders.has(path) ? 'folder' : 'missing')),
    'download.createDownload'(...call: [string, string, DownloadInfo, boolean, TransferCallback]) {
      const [id, , { filename }, , tell] = call;
      // A copy that is already there reports its end by itself, after the call has returned. It
      // gets no entry in `jobs`, so it doesn't show up as a fetch that the test has to finish.
      if (arrived.includes(id)) setTimeout(() => tell(done));
      else jobs.set(filename, tell);
      return creating.then((name) => ({ fileId: id, filename: name ?? filename }));
    },
    'download.startDownload': () => {},
    'download.stopDownload': () => {},
    'download.discardDownload': () => {},
    'download.findDownloaded': ({ id, name }: DownloadCopy) =>
      Promise.resolve(arrived.includes(id) ? name : undefined),
    'fs.calcSha1': (path: string) => Promise.resolve(`content of ${path}`),
  });
});

afterEach(() => void vi.useRealTimers());

/**
 * Gives the task a queue of its own and returns it once its first steps are over, not when it is
 * done. The engine's events then come from `report`.
 */
async function run<Task extends DownloadTask>(task: Task): Promise<Task> {
  new zvTaskQueue().addTask(task);
  await settle();
  return task;
}

function create(item: object, more: Partial<DownloadOptions> = {}): DownloadTask {
  return createDownload({ fileNode: new FileNode(item), savePath: '/to', ...more });
}

/**
 * Speaks for the engine. It throws if no download of that name was created, so a call also proves
 * that the download had begun.
 */
async function report(name: string, event: TransferEvent): Promise<void> {
  jobs.get(name)!(event);
  await settle();
}

it.each([-403, -404])(
  'asks once for a fresh address after %i, and fails when that is refused too',
  async (code) => {
    const task = await run(create(file));
    await report('a.txt', failure(code));
    // Two requests: one at the start and one after the failure. The second failure comes right
    // after the fresh address, and then the task gives up.
    expect([task.getState(), callsOf('checkDownloadFile').length]).toEqual(['readying', 2]);
    await report('a.txt', failure(code));
    expect(task.getState()).toBe('error');
  },
);

// The sizes lie on both sides of the 1,048,576 bytes up to which `AddressBatches` bundles files.
// The empty batch answer doesn't match the number of files, so the small ones end up asking one by
// one.
it.each([
  ['small', 20_000, 16],
  ['large', 20_000_000, 2],
])(
  'fetches many files of a folder side by side only while they are %s',
  async (_kind, size, most) => {
    const names = Array.from({ length: 40 }, (_, index) => `${index}`);
    const file_list = names.map((name) => ({ file_id: name, filename: name, file_size: size }));
    listing = () => Promise.resolve({ file_list, dir_list: [] });
    const task = await run(create(folder));
    for (let ended = 0; ended < names.length; ended += 1) {
      // Since `jobs` keeps what has ended, its size less `ended` is the number of downloads still
      // running.
      expect(jobs.size - ended).toBeLessThanOrEqual(most);
      if (ended === 0) expect(jobs.size).toBe(most);
      await report([...jobs.keys()][ended]!, done);
    }
    expect(task.getState()).toBe('done');
  },
);

it('asks for a fresh address as often as it has waited for hours with the one before', async () => {
  const task = await run(create(file));
  for (const asked of [2, 3, 4]) {
    // Moves the clock without firing timers. Two hours between the failures make each one count as
    // the end of an old address; without them the second would fail the task, as in the test of
    // -403 above.
    vi.setSystemTime(Date.now() + 2 * 60 * 60 * 1000);
    await report('a.txt', failure(-403));
    expect([task.getState(), callsOf('checkDownloadFile').length]).toEqual(['readying', asked]);
  }
});

it('keeps its turn when its address ends in the middle of a long download', async () => {
  const queue = new zvTaskQueue();
  const tasks = ['a', 'b', 'c'].map((filename) =>
    create({ ...file, filename, file_size: 2 << 20 }),
  );
  for (const task of tasks) queue.addTask(task);
  await settle();
  await report('a', { type: 'process', data: { processed: 5, speed: 9 } });
  let answer = (_address: object) => {};
  // Holds back the fresh address, so that the task can be seen while it has none. Checks made
  // before this line have got the earlier one.
  address = new Promise((resolve) => (answer = resolve));
  await report('a', failure(-403));
  expect(tasks[0]!.getSpeed()).toBe(0);
  answer({ download_url: 'http://fresh' });
  await settle();
  const created = callsOf('createDownload').map((call) => (call[3] as DownloadInfo).filename);
  // Two files of this size run side by side. `c` is not among the calls, so the place of `a`
  // wasn't given away while it waited for its address.
  expect(created).toEqual(['a', 'b', 'a']);
});

// A size of 0 is an answer like any other and must replace the 5 that the listing told. Only an
// untold size leaves the 5 in force.
it.each([
  [0, 0],
  [undefined, 5],
])('fetches as much as the file has by now: told %s, it is %i', async (file_size, fileSize) => {
  address = Promise.resolve({ download_url: 'http://address', file_size });
  const task = await run(create(file));
  expect(callsOf('createDownload')[0]![3]).toMatchObject({ fileSize });
  expect(task.getSize()).toBe(fileSize);
});

it('begins anew when something has come to its place, as the same copy', async () => {
  const task = await run(create(file));
  await report('a.txt', failure(-8005));
  const copy = ['download.createDownload', `${task.uniqueId_}/f`, '/to'];
  // The id and the folder are the same both times, so the engine can tell that the second call
  // means the same copy.
  expect(callsOf('createDownload').map((call) => call.slice(0, 3))).toEqual([copy, copy]);
  await report('a.txt', done);
  expect(task.getState()).toBe('done');
});

it('records the name that it has got', async () => {
  creating = Promise.resolve('a(1).txt');
  const task = create(file);
  const recorded: string[] = [];
  // Notes the task's name at every change. The last one must already be the engine's, or a record
  // written at that moment would hold the wrong name.
  task.follower = { changed: () => recorded.push(task.getName()), changedWithin: () => {} };
  await run(task);
  expect(recorded.at(-1)).toBe('a(1).txt');
  expect(restoreDownload(task.toRecord())!.getName()).toBe('a(1).txt');
});

it.each([
  [3, 'readying'],
  [20, 'readying'],
  [100, 'error'],
])('waits for a service that is away %i times, but not for ever', async (times, state) => {
  outages = times;
  const task = await run(create(file));
  // Eleven minutes are enough to sit out 20 refusals, while with 100 the task has given up within
  // that time.
  await vi.advanceTimersByTimeAsync(11 * 60_000);
  expect(task.getState()).toBe(state);
});

// Both files are small, so the first asks for both. Two addresses fit two files and are dealt out
// by position. Code 5 doesn't speak of a lost file, so the batch yields nothing and each file asks
// alone.
it.each([
  [
    'together',
    () => Promise.resolve({ file_list: ['1', '2'].map((url) => ({ download_url: url })) }),
    ['1', '2'],
  ],
  [
    'each alone when that is refused',
    () => Promise.reject({ ret: 5 }),
    ['http://address', 'http://address'],
  ],
  [
    'alone where others were deleted, and never of those',
    () => Promise.reject({ ret: resultCodes.fileGone }),
    ['http://address'],
  ],
  [
    'alone where others went into the safebox, and never of those',
    () => Promise.reject({ ret: resultCodes.safeTokenEnded }),
    ['http://address'],
  ],
])("asks for the addresses of a folder's small files %s", async (_case, answer, addresses) => {
  batchAnswer = answer;
  // The service still knows `g` and not `f`. `findGone` therefore gives `f` the refusal and `g` an
  // empty answer, upon which `g` asks alone and is the one download created.
  shareAnswer = { file_list: [{ file_id: 'g' }] };
  await run(create(folder));
  const given = callsOf('createDownload').map((call) => (call[3] as DownloadInfo).downloadUrl);
  expect(given).toEqual(addresses);
});

it('asks again for a file that was out of reach, however late others hear of that', async () => {
  const [first, second, next] = ['1', '2', '3'].map((id) => new FileNode({ ...file, file_id: id }));
  const refusals: (() => void)[] = [];
  const drive = {
    send: () =>
      new Promise((_, reject) => refusals.push(() => reject({ ret: resultCodes.fileGone }))),
    fetchFileInfo: () => Promise.resolve({}),
  } as unknown as DiskService;
  // The third file is waiting behind both others. The first `take` asks for 1 and 3, and the
  // second, which finds no answer for 2, asks for 2 and 3 and replaces the first batch. The third
  // `take` uses that second batch, so there are two requests.
  const addresses = new AddressBatches(() => [next!]);
  const refused = [first!, second!, next!].map((node) => addresses.take(node, drive));
  const outcomes = Promise.allSettled(refused);
  // The later batch fails first. When the earlier one fails after it, that must not bring back an
  // answer for the third file, which has already taken its own.
  for (const refuse of refusals.reverse()) {
    refuse();
    await settle();
  }
  expect((await outcomes).map(({ status }) => status)).toEqual(Array(3).fill('rejected'));
  // Nothing is kept for this file any more, and it is the only one waiting. A batch of one isn't
  // sent, so `undefined` tells it to ask by itself.
  await expect(addresses.take(next!, drive)).resolves.toBeUndefined();
});

it("shows a folder's share of its whole tree while folders in it are not listed", async () => {
  const top = { file_list: [file], dir_list: [{ dir_key: 'e', dir_name: 'Sub' }] };
  shareAnswer = { dir_info_list: [{ total_file_size: 50 }] };
  // The first call answers with the top folder and replaces `listing` by one that never answers,
  // so `Sub` stays unlisted.
  listing = () => ((listing = () => new Promise(() => {})), Promise.resolve(top));
  const task = await run(create(folder));
  await report('a.txt', done);
  // The service tells 50 bytes for the whole tree, and 5 of them have come: 5 / 50 = 0.1. Counting
  // only the listed files would show the folder as complete.
  expect([task.getSize(), task.getProcessedPercent()]).toEqual([50, 0.1]);
});

it.each([
  ['own folder', {}],
  ['folder of a share link', { protocol: { protocol: true, share_key: 'key', pwd: '' } }],
] as const)(
  'fetches in the end what was moved into a finished part of its %s, and looks nowhere else',
  async (_case, from) => {
    const dirs = ['first', 'other', 'last'].map((name) => ({ dir_key: name, dir_name: name }));
    const [stays, moved] = ['stays', 'moved'].map((id) => ({ ...file, file_id: id, filename: id }));
    const tree: Record<string, { file_list?: object[]; dir_list?: object[] }> = {
      d: { dir_list: dirs },
      first: { file_list: [file] },
      other: { file_list: [stays!] },
      last: { file_list: [moved!] },
    };
    const listed: unknown[] = [];
    listing = (key) => {
      listed.push(key);
      // While `last` is being listed, its file moves to `first`, which has been listed by then. No
      // listing of the first round shows it.
      if (key === 'last') Object.assign(tree, { last: {}, first: { file_list: [file, moved] } });
      return Promise.resolve(tree[key!]!);
    };
    // The whole keeps its 15 bytes, while `first` grows from 5 to 10 and `last` shrinks to 0. The
    // sizes are what gives the move away.
    const sizeOf = (key: string) => (key === 'd' ? 15 : 5 * (tree[key]!.file_list?.length ?? 0));
    const sized = (dir: { dir_key: string }) => {
      return { ...dir, dir_detail_info: { total_file_size: sizeOf(dir.dir_key) } };
    };
    shareRequest = async (name, { dir_key, dir_list = [] }) => {
      if (name === 'ZyvoShareBatchDownload')
        return { file_list: [{ download_url: 'http://shared' }] };
      if (name !== 'ZyvoShareDirList') {
        const dir_info_list = dir_list.map((key) => ({
          dir_key: key,
          total_file_size: sizeOf(key),
        }));
        return { dir_info_list };
      }
      // The folders of a share link bring their sizes within the listing, whereas those of the
      // drive are asked for separately, through `dir_info_list`.
      return { ...(await listing(dir_key)), ...(dir_key === 'd' && { dir_list: dirs.map(sized) }) };
    };
    const finished = vi.fn();
    const task = await run(create(folder, { finished, ...from }));
    await report('stays', done);
    await report('a.txt', done);
    // Both known files have come, yet the task must not end here: the moved one has been found and
    // is on its way.
    expect(task.getState()).toBe('process');
    await report('moved', done);
    expect(task.getState()).toBe('done');
    expect(finished.mock.calls).toMatchObject([[{}, '3 files, 3 folders, 15 bytes']]);
    expect(callsOf('createDownload').map((call) => call[2])).toEqual(
      ['first', 'other', 'first'].map((name) => `/to/Work(1)/${name}(1)`),
    );
    // After the first round the top is listed again, and then just `first`, whose size no longer
    // fits. `other` and `last` aren't listed a second time.
    expect(listed).toEqual(['d', 'first', 'other', 'last', 'd', 'first']);
  },
);

it('fetches once what another machine moves into a folder that was still to be listed', async () => {
  const dirs = ['first', 'last'].map((name) => ({ dir_key: name, dir_name: name }));
  shareAnswer = { dir_info_list: [{ total_file_size: 5 }] };
  // Both folders show the same file id, as when the file moves from one to the other between the
  // two listings. The total of 5 bytes says that there is one file, and one download is expected.
  listing = (key) => Promise.resolve(key === 'd' ? { dir_list: dirs } : { file_list: [file] });
  const task = await run(create(folder));
  await report('a.txt', done);
  expect([task.getState(), callsOf('createDownload').length]).toEqual(['done', 1]);
});

it('fetches what was moved into a folder that was done before a restart, and nothing twice', async () => {
  const [moved, last] = ['moved', 'last'].map((name) => ({
    ...file,
    file_id: name,
    filename: name,
  }));
  const inner: object[] = [file];
  const top = { file_list: [last], dir_list: [{ dir_key: 'e', dir_name: 'Sub' }] };
  shareAnswer = { dir_info_list: [{ total_file_size: 15 }] };
  listing = (key) => Promise.resolve(key === 'e' ? { file_list: inner } : top);
  const first = await run(create(folder));
  await report('a.txt', done);
  // The record is taken after `Sub` was done and this file comes into it later, so the restored
  // task can't know of it from the record.
  inner.push(moved!);
  const task = await run(restoreDownload(first.toRecord())!);
  arrived = [`${first.uniqueId_}/f`];
  await report('last', done);
  // A key that is set again keeps its place in a `Map`. The restored task starts `last` anew,
  // which leaves it among the first two, so anything behind them is new.
  expect([...jobs.keys()].slice(2)).toEqual(['moved']);
  await report('moved', done);
  expect([task.getState(), task.getSize()]).toEqual(['done', 15]);
});

it.each([
  ['no second time what another machine has made anew with the same content', 'a.txt', []],
  ['also what only shares its content and its name on the disk', 'a?.txt', ['a?.txt']],
])('fetches %s', async (_case, filename, fetched) => {
  const [last, more] = ['last', 'more'].map((name) => ({ ...file, file_id: name, filename: name }));
  let files: object[] = [file, last];
  shareAnswer = { dir_info_list: [{ total_file_size: 15 }] };
  listing = () => Promise.resolve({ file_list: files });
  await run(create(folder));
  await report('a.txt', done);
  // The `fs.calcSha1` handler answers with these words and the path, so this is the hash of the
  // copy that has just arrived.
  const file_sha = 'content of /to/Work(1)/a.txt';
  // The file has a new id, so only content and name can show that it is here already. In the first
  // row both agree and it is skipped; in the second the cloud's name differs and it is fetched.
  files = [{ ...file, file_id: 'anew', filename, file_sha }, last!, more!];
  await report('last', done);
  expect(callsOf('createDownload').map((call) => (call[3] as DownloadInfo).filename)).toEqual([
    'a.txt',
    'last',
    ...fetched,
    'more',
  ]);
});

it('looks for moved files until the service answers, and for none that the user has cleared', async () => {
  const files = ['a', 'given up', 'b'].map((id) => ({ ...file, file_id: id, filename: id }));
  shareAnswer = { dir_info_list: [{ total_file_size: 15 }] };
  listing = () => Promise.resolve({ file_list: files });
  const first = (await run(create(folder))) as TreeTask;
  await report('a', done);
  // Clears `a`, which is done, and `given up`, which isn't. The listing goes on showing both, and
  // the restored task must fetch neither of them.
  first.removeSubTasks(first.getSubTasks().slice(0, 2));
  jobs.clear();
  const task = await run(restoreDownload(first.toRecord())!);
  files.push({ ...file, file_id: 'm', filename: 'moved' });
  // The look for moved files is refused twice and answered the third time, all within the two
  // seconds that `report` waits.
  let failures = 2;
  listing = () =>
    failures-- > 0 ? Promise.reject({ ret: -101 }) : Promise.resolve({ file_list: files });
  await report('b', done);
  expect([...jobs.keys()]).toEqual(['b', 'moved']);
  await report('moved', done);
  expect(task.getState()).toBe('done');
});

it('takes up nothing while it is paused, and what was moved once it goes on', async () => {
  shareAnswer = { dir_info_list: [{ total_file_size: 10 }] };
  const moved = { ...file, file_id: 'm', filename: 'moved' };
  let answer = () => {};
  listing = () => Promise.resolve({ file_list: [file] });
  const task = await run(create(folder));
  // Each call puts its own resolver into `answer`, so calling that answers the latest listing.
  listing = () => new Promise((resolve) => (answer = () => resolve({ file_list: [file, moved] })));
  await report('a.txt', done);
  task.pause();
  await settle();
  // The listing comes in during the pause and shows a new file. No download may start from it, and
  // the state must remain `pause`.
  answer();
  await settle();
  expect([task.getState(), jobs.has('moved')]).toEqual(['pause', false]);
  task.changeState('wait');
  await settle();
  answer();
  await settle();
  await report('moved', done);
  expect(task.getState()).toBe('done');
});

it.each<[string, string, (task: TreeTask) => readonly DownloadTask[]]>([
  ['a retry', 'fileGone', (task) => [task]],
  ['a retry of the failed items', 'fileGone', (task) => task.getSubErrorTask() as DownloadTask[]],
  ['a retry', 'safeTokenEnded', (task) => [task]],
])('brings by %s what the folder holds by then: %s', async (_case, code, tried) => {
  goneAs = resultCodes[code as keyof typeof resultCodes];
  shareAnswer = { dir_info_list: [{ total_file_size: 99 }] };
  // Builds a listing with one file at the top and one in `Sub`, named by the two keys. The first
  // tree holds two deleted files; the second has two others in their places.
  const tree = (...keys: string[]) => {
    const [own, below] = keys.map((key) => ({ ...file, file_id: key, filename: key }));
    const top = { file_list: [own], dir_list: [{ dir_key: 'e', dir_name: 'Sub' }] };
    return (key?: string) => Promise.resolve(key === 'e' ? { file_list: [below] } : top);
  };
  listing = tree('f', 'g');
  gone.push('f', 'g');
  const task = (await run(create(folder))) as TreeTask;
  expect([task.getState(), task.getFailedFileCount()]).toEqual(['error', 2]);
  listing = tree('new', 'other');
  for (const each of tried(task)) each.changeState('wait');
  await settle();
  await report('other', done);
  await report('new', done);
  // Whole, although both files of the first listing failed: the retry put what the folder holds
  // now in their place.
  expect([task.getState(), task.isWhole()]).toEqual(['done', true]);
});

it('fetches what was moved also when the user gives up what was deleted', async () => {
  shareAnswer = { dir_info_list: [{ total_file_size: 10 }] };
  gone.push('g');
  const task = (await run(create(folder))) as TreeTask;
  await report('a.txt', done);
  expect(task.getState()).toBe('error');
  listing = () => Promise.resolve({ file_list: [file, { ...file, file_id: 'm', filename: 'm' }] });
  // Taking out the failed file leaves nothing unfinished, but the folder must look for moved files
  // before it ends. That is how `m` is found.
  task.removeSubTasks(task.getSubErrorTask());
  await settle();
  expect([task.getState(), jobs.has('m')]).toEqual(['process', true]);
  await report('m', done);
  // The folder is done but not whole, since a file was given up, even if the cloud no longer has
  // that file.
  expect([task.getState(), task.isWhole()]).toEqual(['done', false]);
});

/** Two of its folders are done when `moved` and `other` go into them, and the last look begins. */
async function lookForMoved(from: Partial<DownloadOptions> = {}) {
  batchAnswer = () => Promise.resolve({ file_list: [{ download_url: 'http://address' }] });
  const named = (id: string) => ({ ...file, file_id: id, filename: id });
  const tree: Record<string, object[]> = {
    first: [named('b')],
    second: [named('c')],
    last: [file],
  };
  const dir_list = Object.keys(tree).map((key) => ({ dir_key: key, dir_name: key }));
  // Sizes follow the tree as it is at the time of the question. The whole stays at 25, which is
  // five files of 5 bytes, also while two of them aren't listed anywhere yet.
  const sizeOf = (key: string) => (key === 'd' ? 25 : 5 * tree[key]!.length);
  const list = (key: string) => (key === 'd' ? { dir_list } : { file_list: tree[key] });
  shareRequest = async (_name, { dir_list: keys = [] }) => ({
    dir_info_list: keys.map((key) => ({ dir_key: key, total_file_size: sizeOf(key) })),
  });
  listing = async (key) => list(key!);
  const task = (await run(create(folder, from))) as TreeTask;
  await report('b', done);
  await report('c', done);
  tree.first!.push(named('moved'));
  tree.second!.push(named('other'));
  const waiting: ((code?: number) => void)[] = [];
  // From here on listings wait in line until the test lets them go. Each shows the tree at the
  // moment of its answer; with a code it is refused instead.
  listing = (key) =>
    new Promise((resolve, reject) =>
      waiting.push((ret) => (ret ? reject({ ret }) : resolve(list(key!)))),
    );
  await report('a.txt', done);
  const answer = async (code?: number) => {
    // Answers the oldest open listing, and does nothing when there is none. Tests can therefore
    // call it more often than needed.
    waiting.shift()?.(code);
    await settle();
  };
  await answer();
  return { task, tree, answer };
}

// The second column is the refusal that the next listing gets, and the third the files that must
// still come. Clearing the first folder gives up `moved` with it, so only `other` is left in that
// row.
it.each<[string, number | undefined, string[], (task: TreeTask) => unknown]>([
  ['pauses it for a moment', undefined, ['moved', 'other'], (task) => task.pause()],
  ['clears a folder', undefined, ['other'], (task) => task.removeSubTask(task.getSubTasks()[0]!)],
  ['tries again what was refused', resultCodes.serviceFault, ['moved', 'other'], () => {}],
  ['opens the safebox again', resultCodes.safeTokenEnded, ['moved', 'other'], () => {}],
])('misses nothing that was moved when the user %s', async (_case, code, names, act) => {
  const isOfSafebox = code === resultCodes.safeTokenEnded;
  const shareDir = isOfSafebox ? ({ safebox: true } as const) : undefined;
  const { task, answer } = await lookForMoved({ shareDir });
  act(task);
  await settle();
  await answer(code);
  // Some rows leave the task paused or failed. Those are put back in the queue as a user would do
  // it; a running task is left alone.
  if (!task.isRunning()) task.changeState('wait');
  await settle();
  for (let count = 0; count < 4; count += 1) await answer();
  // The first three names are `b`, `c` and `a.txt`, which had come before the look began.
  expect([...jobs.keys()].slice(3)).toEqual(names);
  for (const name of names) await report(name, done);
  expect(task.getState()).toBe('done');
});

it('looks once more after a retry: what is gone from one folder may lie in another', async () => {
  const { task, tree, answer } = await lookForMoved();
  gone.push('other');
  await answer();
  await answer();
  await report('moved', done);
  expect(task.getState()).toBe('error');
  // The refused file turns up in the other folder while the task stands failed. A retry of the old
  // place alone would not find it.
  tree.first!.push(tree.second!.pop()!);
  task.changeState('wait');
  await settle();
  gone.pop();
  for (let count = 0; count < 3; count += 1) await answer();
  await report('other', done);
  expect(task.getState()).toBe('done');
});

it('fetches what came into an empty folder while that was being listed', async () => {
  shareAnswer = { dir_info_list: [{ total_file_size: 5 }] };
  // The first listing is empty and every later one holds the file. The service's 5 bytes against
  // none listed show that something has come in between.
  listing = () => ((listing = () => Promise.resolve({ file_list: [file] })), Promise.resolve({}));
  await run(create(folder));
  expect([...jobs.keys()]).toEqual(['a.txt']);
});

// Seeds that find more faults than others.
it.each([7, 28, 75, 182, 602, 952])(
  'misses nothing that another machine moves about in it (%i)',
  async (seed) => {
    // A generator that repeats its numbers for a given seed, so a failing run can be replayed.
    // Seed 7 first becomes 337897, and with 18 places that picks index 1, `folder 1`. The products
    // stay far below 2 ** 53 and thus exact.
    const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
    const folders = ['d', ...Array.from({ length: 6 }, (_, index) => `folder ${index}`)];
    const files = Array.from({ length: 12 }, (_, index) => `file ${index}`);
    const places = new Map([...folders.slice(1), ...files].map((key) => [key, 'd']));
    // Climbs from the key to its parents and ends at `d`, which has no place of its own. A key
    // counts as being in itself.
    const isIn = (key: string, folder: string): boolean =>
      key === folder || (places.has(key) && isIn(places.get(key)!, folder));
    const move = () => {
      const [key, target] = [[...places.keys()][random(places.size)]!, folders[random(7)]!];
      // A folder must not go into itself or into one below it. That would close a circle, and
      // `isIn` would never come to an end.
      if (!isIn(target, key)) places.set(key, target);
    };
    for (let count = 0; count < 40; count += 1) move();

    let looks = 0;
    // Each answer takes up to 49 ms, and during the first look about every other one is preceded
    // by a move. The answer is worked out after that, so it shows the tree as it is when it
    // arrives.
    const meanwhile = async <Answer>(answer: () => Answer) => {
      await new Promise((resolve) => setTimeout(resolve, random(50)));
      // The last look sees the tree stand still.
      if (looks < 2 && random(2)) move();
      return answer();
    };
    // No two of them are of one size together.
    const sizeOf = (key: string) =>
      files.reduce((sum, each, index) => sum + (isIn(each, key) ? 2 ** index : 0), 0);
    listing = (folder) => {
      // Each listing of the top starts a new look. From the second on nothing moves any more, so
      // that one can find everything.
      if (folder === 'd') looks += 1;
      const inFolder = (key: string) => places.get(key) === folder;
      return meanwhile(() => ({
        file_list: files
          .filter(inFolder)
          .map((key) => ({ file_id: key, filename: key, file_size: sizeOf(key) })),
        dir_list: folders.filter(inFolder).map((key) => ({ dir_key: key, dir_name: key })),
      }));
    };
    // Sizes are powers of two added up: `file 3` has 8 bytes, and a folder with `file 0` and `file
    // 3` has 9. A folder's sum therefore tells exactly which files are in it.
    shareRequest = (_name, { dir_list = [] }) =>
      meanwhile(() => ({
        dir_info_list: dir_list.map((key) => ({ dir_key: key, total_file_size: sizeOf(key) })),
      }));

    const task = await run(create(folder));
    // Ends one download after another, the oldest first. Entries are deleted here, so the loop
    // runs until a finished download brings no new one.
    while (jobs.size > 0) {
      const [[name, tell]] = jobs as Iterable<[string, TransferCallback]>;
      jobs.delete(name);
      tell(done);
      await settle();
    }
    const fetched = callsOf('createDownload').map((call) => (call[3] as DownloadInfo).filename);
    // Comparing the sorted lists shows both that no file was missed and that none was fetched
    // twice.
    expect([task.getState(), fetched.sort()]).toEqual(['done', files.sort()]);
  },
);

it('can be paused while it looks for moved files after the user gave up what was deleted', async () => {
  shareAnswer = { dir_info_list: [{ total_file_size: 10 }] };
  gone.push('g');
  const task = (await run(create(folder))) as TreeTask;
  await report('a.txt', done);
  // The look for moved files gets no answer, so the pause has to take effect while that request is
  // still open.
  listing = () => new Promise(() => {});
  task.removeSubTasks(task.getSubErrorTask());
  await settle();
  task.pause();
  await settle();
  expect(task.getState()).toBe('pause');
});

it('stays paused when its address comes during the pause', async () => {
  let answer = (_address: object) => {};
  address = new Promise((resolve) => (answer = resolve));
  const task = await run(create(file));
  task.pause();
  await settle();
  // The address comes after the pause. It must not start a download, nor carry the task out of its
  // pause.
  answer({ download_url: 'http://late' });
  await settle();
  expect([task.getState(), callsOf('createDownload')]).toEqual(['pause', []]);
});

it('deletes only the temporary files of a name that it got, also after a failure', async () => {
  // This task never ran and so got no name from the engine. Discarding by the wished name could
  // hit a file that isn't its own, so no call may follow.
  create(file).destroy();
  const task = await run(create(file));
  await report('a.txt', failure(30302));
  expect(task.getErrorInfo().msg).toBe('文件写入失败，请检查文件路径');
  expect(callsOf('discardDownload')).toEqual([]);
  // The second task did get a name before it failed. Its temporary files stay until it is
  // destroyed, since a retry may go on with them.
  task.destroy();
  expect(callsOf('discardDownload')).toHaveLength(1);
});

it.each(['in the pause', 'once it goes on'])(
  'makes no second copy of a file that arrived just as it was paused, and tells so %s',
  async (time) => {
    const task = await run(create(file));
    task.pause();
    await settle();
    // In this case the engine's last word still arrives during the pause. In the other the task
    // hears nothing, and learns of the copy when it asks for the same one again.
    if (time === 'in the pause') await report('a.txt', done);
    arrived = [`${task.uniqueId_}/f`];
    task.changeState('wait');
    await settle();
    expect(task.getState()).toBe('done');
    // The task may ask the engine more than once, but under one id. A second id would mean a
    // second copy on the disk.
    const copies = new Set(callsOf('createDownload').map((call) => call[1]));
    expect([...copies]).toEqual(arrived);
  },
);

it('is done though the cloud has lost the file, if that had come before', async () => {
  const task = await run(create(file));
  const restored = restoreDownload(task.toRecord())!;
  // The cloud refuses the address from now on, so the restored task can be done only by finding
  // the copy that has arrived. Without that copy the same record ends in an error.
  gone = ['f'];
  arrived = [`${task.uniqueId_}/f`];
  expect((await run(restored)).getState()).toBe('done');
  arrived = [];
  expect((await run(restoreDownload(task.toRecord())!)).getState()).toBe('error');
});

it('tells the local name of an older record, by which its copy is known', async () => {
  const record = { ...create(file).toRecord(), name_: 'a(2).txt', hasLocalName_: true };
  const task = await run(restoreDownload(record)!);
  // The old local name goes to the engine as the last argument, next to the name in the download
  // info. After that the new record no longer needs the flag.
  expect(callsOf('createDownload')[0]!.at(-1)).toBe('a(2).txt');
  expect(task.toRecord().hasLocalName_).toBe(false);
});

it.each([
  ['all came down', done, ['2 files, 0 folders, 10 bytes']],
  ['a failed child was taken out', failure(1), []],
])('calls `finished` only for a whole folder: %s', async (_case, end, contents) => {
  // In the second row `b` fails and is taken out, which lets the folder end as done. `finished`
  // must stay silent all the same, since not everything came down.
  const finished = vi.fn();
  const task = (await run(create(folder, { finished }))) as TreeTask;
  await report('a.txt', done);
  await report('b', end);
  task.removeSubTasks(task.getSubErrorTask());
  await settle();
  expect(task.getState()).toBe('done');
  expect(finished.mock.calls.map(([, content]) => content)).toEqual(contents);
});

it('lists a folder again that was recorded during its listing, or with a damaged child', async () => {
  const whole = (await run(create(folder))).toRecord();
  const once = listing;
  // This listing never answers, so the next record is taken while the folder doesn't know its
  // content yet. The working one is put back before anything is restored.
  listing = () => new Promise(() => {});
  const records = [(await run(create(folder))).toRecord(), { ...whole, subTasks: [{}] }];
  listing = once;
  for (const record of records) {
    const restored = await run(restoreDownload(record)!);
    expect([restored.getState(), restored.getSubTasks().length]).toEqual(['process', 2]);
  }
});

it('makes its folders as the same ones for good', async () => {
  const answers = [{ dir_list: [{ dir_key: 'e', dir_name: 'Sub' }] }];
  listing = () => Promise.resolve(answers.shift() ?? { file_list: [file] });
  isAway = true;
  const task = await run(create(folder));
  expect([task.getState(), task.getErrorInfo().msg]).toEqual(['error', '创建文件夹失败']);
  isAway = false;
  // The first try used up the top listing before it failed to make the folder. The retry lists the
  // top again and needs the same answer; after that `Sub` gets the file.
  answers.push({ dir_list: [{ dir_key: 'e', dir_name: 'Sub' }] });
  task.changeState('wait');
  await settle();
  const own = { id: `${task.uniqueId_}/d`, folder: '/to', name: 'Work' };
  // The retry asks for the same id, folder and name, with the flag now true. `Sub` goes into
  // `Work(1)`, the name that the folder really got on the disk.
  expect(callsOf('makeFolder').map((call) => call.slice(1))).toEqual([
    [own, false],
    [own, true],
    [{ id: `${task.uniqueId_}/e`, folder: '/to/Work(1)', name: 'Sub' }, false],
  ]);
});

it('begins with all of it when it is tried again after its local folder was moved away', async () => {
  const task = await run(create(folder));
  await report('a.txt', done);
  // From now on `fs.pathKinds` reports the folder as missing, and with it `a.txt`, which had been
  // fetched before. The restart must therefore fetch both files again.
  folders.clear();
  await report('b', failure(-8009));
  expect(task.getState()).toBe('error');
  task.restart();
  await settle();
  for (const name of ['a.txt', 'b']) await report(name, done);
  const fetched = callsOf('createDownload').map((call) => (call[3] as DownloadInfo).filename);
  expect([task.getState(), fetched]).toEqual(['done', ['a.txt', 'b', 'a.txt', 'b']]);
});

it('restores the children of a paused folder paused, under the local name that it had', async () => {
  const record = { ...(await run(create(folder))).toRecord(), saveState_: 'pause' };
  const restored = await run(restoreDownload(record)!);
  expect(restored.getName()).toBe('Work(1)');
  expect(restored.getSubTasks().map((child) => child.getState())).toEqual(['pause', 'pause']);
});

it("fails a share's folder whose pages never end, and records no plain password", async () => {
  shareAnswer = { finish_flag: false };
  const protocol = { protocol: true, share_key: 'key', pwd: 'secret' } as const;
  const task = await run(create(folder, { protocol }));
  // The answer says each time that more is to come. The task has to stop asking at some point and
  // fail, and it must not have made a local folder by then.
  expect([task.getState(), task.getErrorInfo().msg]).toEqual(['error', '解析文件夹失败']);
  expect(callsOf('makeFolder')).toEqual([]);
  expect(JSON.stringify(task.toRecord())).not.toContain('secret');
  // Restoring and recording once more leaves the stored form of the password as it was, so a
  // record can go through many restarts.
  expect(restoreDownload(task.toRecord())!.toRecord().protocol_).toEqual(task.toRecord().protocol_);
});

it('takes the new password of a link for all that was restored from it', async () => {
  shareAnswer = { file_list: [file] };
  const protocol = { protocol: true, share_key: 'key', pwd: 'old' } as const;
  const records = [await run(create(folder, { protocol })), create(file, { protocol })].map(
    (task) => task.toRecord(),
  );
  const [restored, other] = records.map((record) => restoreDownload(record)!);
  // Set on the link of one task and seen by the other task and by the folder's child: all that was
  // restored from the same share key uses one link object.
  restored!.getLink()!.pwd = 'new';
  const all = [other, ...restored!.getSubTasks()] as DownloadTask[];
  expect(all.map((task) => task.getLink()!.pwd)).toEqual(['new', 'new']);
});

it('goes on with a folder of a share link whose password the service has forgotten', async () => {
  let isKnown = false;
  // Requests are refused until the link has been opened with `ZyvoShareView`. The task has to do
  // that by itself and then repeat its listing.
  shareRequest = async (name) => {
    if (name === 'ZyvoShareView') isKnown = true;
    else if (!isKnown) throw { ret: resultCodes.wrongSharePassword };
    return { file_list: [file] };
  };
  const protocol = { protocol: true, share_key: 'key', pwd: 'secret' } as const;
  expect((await run(create(folder, { protocol }))).getSubTasks()).toHaveLength(1);
});

it.each([
  [
    'share link',
    { protocol: { protocol: true, share_key: 'key', pwd: 'secret' } },
    'ZyvoShareBatchDownload',
    { pwd: 'secret' },
  ],
  ['shared group', { shareDir: { sharedir: true, owner } }, 'ShareDirFileBatchDownload', { owner }],
] as const)(
  'brings its proof to a %s, also after a restart',
  async (_case, options, name, data) => {
    shareAnswer = { file_list: [{ download_url: 'http://shared' }] };
    const task = await run(restoreDownload(create(file, options).toRecord())!);
    expect(task.getState()).toBe('readying');
    // Exactly one request goes out, and it carries the password or the owner. Both went through
    // the record, so a restored task can still prove its right to the file.
    expect(callsOf('relq.invoke')).toMatchObject([['relq.invoke', { name, data }]]);
  },
);

it('restores a task whose password and date are unreadable, without them', () => {
  // Neither value can be read back. The share key beside the password survives, so the task still
  // knows its link.
  const damaged = { protocol_: { share_key: 'key', pwd: 'damaged' }, completeTime_: 'damaged' };
  const restored = restoreDownload({ ...create(file).toRecord(), ...damaged });
  expect(restored?.toRecord().protocol_).toMatchObject({ share_key: 'key', pwd: '' });
  expect(restored?.completeTime_).toBe('');
});
