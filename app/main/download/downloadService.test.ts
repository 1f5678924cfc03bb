/*
 * Drives a DownloadService, with real folders and a real claims file, over an engine that records
 * its tasks but transfers nothing. A test plays the rest itself: `put` writes what would have
 * come, the delegate's callbacks report how a transfer went, and `start` stands for a crash or
 * restart, after which the claims file and the folder are all that is left to tell which name is
 * whose. Looking at a target and discarding its temporary files do work on the disk. Most state is
 * set anew before each test, but `server` is not, so whoever sets it must clear it.
 */
import { createHash, hash } from 'node:crypto';
import {
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { DownloadInfo, TransferBatchItem, TransferEvent } from '@bridge';
import { DiskFlush } from '@base/diskFlush';
import { ServerAwayError } from '@base/mounts';
import type { DownloadDelegateV8 } from '@native/download';
import { discardPartialFile, lookAtTarget } from '@native/download/temporaryFiles';
import type { DownloadEngine } from '@native/api/download';
import { enviroment } from '../common';
import { ProgressBatch } from '../upload';
import { DownloadService } from './downloadService';

/**
 * The mock below is moved above the imports, so what it uses has to be hoisted as well. While
 * `answers` is undefined, folders count as local.
 */
const server = vi.hoisted(() => ({ answers: undefined as Promise<boolean> | undefined }));
vi.mock(import('@base/mounts'), async (original) => ({
  ...(await original()),
  serverOf: () => server.answers && '/server',
  callFor: async (_path, call) => {
    // Without a server the awaited value is undefined and not false, so the call goes through. A
    // pending promise holds the call back, which lets a test stop or sign in meanwhile.
    if ((await server.answers) === false) throw new ServerAwayError();
    return call();
  },
}));

let folder: string;
let time: number;
let uin = 0;
let claims: string;
let delegate: DownloadDelegateV8;
let service: DownloadService;
/** A client that is started anew, for the same account. */
let start: (platform?: NodeJS.Platform) => void;
let tasks: { name: string; replaces?: boolean }[];
let started: unknown[];
let discarded: string[];
let events: TransferEvent[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'downloads-'));
  time = 10_000;
  uin += 1;
  // A number of its own for each test keeps the claims of one out of the next. One test also
  // writes this file by hand before the service reads it.
  claims = join(enviroment.taskPath, `downloads-${uin}`);
  // Of an earlier run.
  rmSync(claims, { force: true });
  tasks = [];
  started = [];
  discarded = [];
  events = [];
  const engine: Partial<DownloadEngine> = {
    // The arguments are taken by position: here the seventh is the delegate, through which tests
    // report progress and ends. In createDownloadTask the third is the local name and the
    // fifteenth tells whether a file makes way.
    initSDK: (...args) => (delegate = args[6] as DownloadDelegateV8),
    setNetType: () => {},
    speedUp: () => {},
    createDownloadTask: (...args) => {
      tasks.push({ name: args[2], replaces: args[14] });
      // The very object that is recorded is also the service's handle, so a test can pass
      // `tasks[0]` to a callback and mean that download.
      return tasks.at(-1)!;
    },
    startTask: (task) => void started.push(task),
    stopTask: () => {},
    lookAt: (place, name, sha1, size) => lookAtTarget({ target: join(place, name), sha1, size }),
    discardData(place, name) {
      discarded.push(name);
      discardPartialFile(join(place, name));
    },
    fini: () => {},
  };
  // The former service is not ended, and nothing is handed over from it. The platform decides
  // which paths count as the same place.
  start = (platform = 'linux') => {
    const batch = new ProgressBatch(() => time);
    service = new DownloadService(engine as DownloadEngine, batch, platform);
    service.setContext({ uin });
  };
  start();
});

afterEach(() => rmSync(folder, { recursive: true }));

const sha1Of = (content: string) => createHash('sha1').update(content).digest('hex');

/** A cloud file whose content is one letter. */
const info = (filename: string, content = 'x') =>
  ({
    filename,
    fileSize: 1,
    fileSha1: sha1Of(content),
    cookie: { Cookie: '' },
  }) as DownloadInfo;

interface Options {
  overwrite?: boolean;
  content?: string;
  formerName?: string;
}

/**
 * Answers the local name that was chosen. The download is created but not started, and no file
 * comes of it unless the test puts one there.
 */
async function create(
  id: string,
  name: string,
  { overwrite = false, content = 'x', formerName }: Options = {},
): Promise<string> {
  const take = (event: TransferEvent) => events.push(event);
  const wanted = info(name, content);
  return (await service.createDownload(id, folder, wanted, overwrite, take, formerName)).filename;
}

/**
 * Ids are `0/f`, `1/f` and so on. What stands before the slash is what the user has asked for, so
 * each name is a separate download that can be forgotten or kept by its number.
 */
async function createAll(names: string[]): Promise<string[]> {
  const created: string[] = [];
  for (const name of names) created.push(await create(`${created.length}/f`, name));
  return created;
}

const copyOf = (id: string) => ({ id, folder, name: 'New' });

const put = (name: string, content = 'x') => writeFileSync(join(folder, name), content);

it('gives every copy a name of its own', async () => {
  put('a.txt');
  mkdirSync(join(folder, 'b'));
  expect(await create('1/f', 'a.txt')).toBe('a(1).txt');
  expect(await create('2/f', 'a.txt')).toBe('a(2).txt');
  expect(await create('3/f', 'a.txt', { overwrite: true })).toBe('a.txt');
  // Overwriting takes a file that nobody has claimed, but 3/f has just claimed a.txt. As (1) and
  // (2) are claimed too, the next free number is 3.
  expect(await create('4/f', 'a.txt', { overwrite: true })).toBe('a(3).txt');
  // Only a file makes way, and b is a folder.
  expect(await create('5/f', 'b', { overwrite: true })).toBe('b(1)');
  expect(await create('6/f', 'README')).toBe('README');
  expect(await create('7/f', 'README')).toBe('README(1)');
  expect(existsSync(join(folder, 'a.txt'))).toBe(true);
});

it("takes nobody's file for a temporary one of its own", async () => {
  put('a.zvdl');
  put('bv1.zvcfg');
  const names = ['a', 'b', 'c', 'c.zvdl', 'd.zvcfg', 'd', 'ev1.zvcfg', 'e', 'f', 'fv1'];
  const given = ['a(1)', 'b(1)', 'c', 'c(1).zvdl', 'd.zvcfg', 'd(1)', 'ev1.zvcfg', 'e(1)', 'f'];
  // fv1 is numbered because its temporary file fv1.zvcfg is also that of f, with the ending
  // v1.zvcfg. The order does not matter: d.zvcfg keeps its name when it comes before d, and d has
  // to give way.
  expect(await createAll(names)).toEqual([...given, 'fv1(1)']);
});

it('spares what lies under a temporary name when it replaces a file, too', async () => {
  put('a.txt');
  put('a.txt.zvdl');
  expect(await create('1/f', 'a.txt', { overwrite: true })).toBe('a(1).txt');
});

it('goes on under the name that an older client has cut', async () => {
  const long = `${'a'.repeat(240)}.txt`;
  const cut = `${'a'.repeat(231)}(1).txt`;
  // Built as the claims build it: the first 16 digits of the path's SHA-1. The name has 231
  // letters and .txt, 235 in all, with the number added after the cut.
  const place = hash('sha1', join(folder, cut)).slice(0, 16);
  const former = { id: '0/f', place, number: 1, content: '', size: 1, replaces: false };
  writeFileSync(claims, `${JSON.stringify(former)}\n`);
  start();
  // Both have the same cloud name. The first finds its place among the names for number 1, in the
  // shorter form; the second is new and gets the longer form, where number 0 is still free.
  expect(await createAll([long, long])).toEqual([cut, long]);
  start();
  expect(await create('0/f', long)).toBe(cut);
  expect(await create('2/f', long, { formerName: `${'a'.repeat(231)}.txt` })).toBe(
    `${'a'.repeat(231)}.txt`,
  );
});

it('hides nothing in the home folder, whatever way leads there', async () => {
  const home = join(folder, 'home');
  mkdirSync(home);
  symlinkSync('home', join(folder, 'link'));
  vi.stubEnv('HOME', home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const wanted = info('.bash_profile');
  const take = async (id: string, place: string) =>
    (await service.createDownload(id, join(folder, place), wanted, true, () => {})).filename;
  const makeFolder = (place: string) =>
    service.makeFolder({ id: `3/${place}`, folder: join(folder, place), name: '.config' }, false);
  expect(await take('0/f', 'home')).toBe('_bash_profile');
  expect(await take('1/f', 'link')).toBe('_bash_profile');
  expect(await take('2/f', 'home/project')).toBe('.bash_profile');
  expect(await makeFolder('link')).toBe('_config');
  expect(await makeFolder('home/project')).toBe('.config');
});

it.each([
  ['linux', 'a.txt'],
  ['darwin', 'a(1).txt'],
] as const)('keeps downloads apart that %s would put into one file', async (platform, name) => {
  // No file is written, so the disk's own handling of case plays no part. The names are told
  // apart, or not, by their places in the claims.
  start(platform);
  await create('1/f', 'A.txt');
  expect(await create('2/f', 'a.txt')).toBe(name);
});

it.each(['goes on', 'is loaded anew', 'is started anew'])(
  'knows each copy again when the client %s',
  async (what) => {
    service.setTotalCallback(() => {});
    expect(await createAll(['a.txt', 'a.txt', 'a.txt'])).toEqual(['a.txt', 'a(1).txt', 'a(2).txt']);
    // The three copies are now in different states: the first has only a leftover that holds no
    // state, the second has come whole but its state file remains, and the third has nothing on
    // the disk.
    put('a.txt.zvdl', 'no state');
    put('a(1).txt');
    put('a(1).txt.zvcfg', '');
    if (what === 'is started anew') start();
    if (what === 'is loaded anew') service.setTotalCallback(() => {});
    else for (const id of [0, 1, 2]) service.stopDownload(JSON.stringify({ taskId: `${id}/f` }));
    tasks = [];
    // A newcomer asks first, and the others in reverse order. Names given by the order of asking,
    // or by what lies on the disk, would come out wrong.
    expect(await create('3/f', 'a.txt')).toBe('a(3).txt');
    expect(await create('2/f', 'a.txt')).toBe('a(2).txt');
    expect(await create('1/f', 'a.txt')).toBe('a(1).txt');
    expect(await create('0/f', 'a.txt')).toBe('a.txt');
    // a(1).txt is missing since its content already matches: it needs no task, and tells that it
    // is done as soon as it is started.
    expect(tasks.map(({ name }) => name)).toEqual(['a(3).txt', 'a(2).txt', 'a.txt']);
    service.startDownload(JSON.stringify({ taskId: '1/f' }));
    await expect.poll(() => events).toEqual([{ type: 'done', data: {} }]);
    expect(existsSync(join(folder, 'a(1).txt.zvcfg'))).toBe(false);
    expect(await service.findDownloaded({ id: '1/f', folder, name: 'a.txt' })).toBe('a(1).txt');
    expect(await service.findDownloaded({ id: '0/f', folder, name: 'a.txt' })).toBeUndefined();
  },
);

it('replaces an old copy with the newer content, and takes another name beside what is not its own', async () => {
  await createAll(['a', 'b']);
  put('a', 'x');
  put('b', 'y');
  put('b.zvdl');
  // The file still holds the x that was claimed, so it is the copy's own and may make way for the
  // newer content.
  expect(await create('0/f', 'a', { content: 'n' })).toBe('a');
  // The file is as long as the copy would be, so only its digest shows that it is something else.
  // The claim and the leftover are given up, the file stays, and the search for a free name begins
  // again.
  expect(await create('1/f', 'b')).toBe('b(1)');
  expect(tasks.slice(2)).toEqual([
    { name: 'a', replaces: true },
    { name: 'b(1)', replaces: false },
  ]);
  expect(discarded).toEqual(['b']);
  expect(readFileSync(join(folder, 'b'), 'utf8')).toBe('y');
});

it('brings nothing a second time that another machine has renamed or moved since', async () => {
  await create('1/f', 'a');
  delegate.callbacks.downloadFinish!(0, '', '', tasks[0]);
  put('a');
  start();
  // Neither the new name nor the other folder fits the place in the claim. What answers is the
  // note that 1/f has come, so it is done without a second task.
  for (const place of [folder, join(folder, 'other')]) {
    events = [];
    const hear = (event: TransferEvent) => events.push(event);
    const wanted = info('new name');
    const { fileId } = await service.createDownload('1/f', place, wanted, false, hear);
    service.startDownload(fileId);
    await expect.poll(() => events).toEqual([{ type: 'done', data: {} }]);
  }
  expect(tasks).toHaveLength(1);
});

it('still replaces the old file after a crash', async () => {
  put('a', 'old');
  await create('1/f', 'a', { overwrite: true });
  start();
  // With 3 bytes instead of 1, the old file can't be taken for the copy. The claim has kept that
  // it makes way, so name and replacement are the same as before.
  expect(await create('1/f', 'a', { overwrite: true })).toBe('a');
  expect(tasks[1]).toEqual({ name: 'a', replaces: true });
});

it('takes up what an older client had begun under the name that it had', async () => {
  put('a(1)', 'x');
  put('b(2).zvdl', 'no state');
  expect(await create('1/f', 'a', { formerName: 'a(1)' })).toBe('a(1)');
  expect(await create('2/f', 'b', { formerName: 'b(2)' })).toBe('b(2)');
  // The one task is for b(2). The file a(1) has the wanted content and counts as come.
  expect(tasks).toHaveLength(1);
});

it('makes the folder of a copy once, at whatever moment a crash comes', async () => {
  const make = (id: string, name = 'New', place = folder) =>
    service.makeFolder({ id, folder: place, name }, false);
  mkdirSync(join(folder, 'New'));
  expect([await make('1/d'), await make('2/d')]).toEqual(['New(1)', 'New(2)']);
  expect(await make('1/e', '..', join(folder, 'New(1)'))).toBe('__');
  start();
  expect([await make('2/d'), await make('1/d')]).toEqual(['New(2)', 'New(1)']);
  expect(await make('1/e', '..', join(folder, 'New(1)'))).toBe('__');
  expect(await make('3/d')).toBe('New(3)');
  // New was there from the start, so the other copies passed it by. It is taken here because the
  // copy names it as its own from before.
  expect(await service.makeFolder({ ...copyOf('4/d'), formerName: 'New' }, false)).toBe('New');
});

it('makes no folder again that was moved away, unless it is told to', async () => {
  const name = await service.makeFolder(copyOf('1/d'), false);
  const take = (event: TransferEvent) => events.push(event);
  await service.createDownload('1/g', join(folder, name), info('g'), false, take);
  renameSync(join(folder, name), join(folder, 'moved'));
  const moved = { ret: -8009 };
  // The engine reports a failure of its own, but as the folder is gone, the user is told that it
  // was moved.
  delegate.callbacks.downloadFinish!(30302, 'not written', join(folder, name, 'g'), tasks[0]);
  await expect(service.makeFolder(copyOf('1/d'), false)).rejects.toMatchObject(moved);
  const below = service.makeFolder({ id: '1/e', folder: join(folder, name), name: 'Sub' }, false);
  await expect(below).rejects.toMatchObject(moved);
  // Creating does not reject here: the failure is kept and told as an event once the download is
  // started.
  const { fileId } = await service.createDownload(
    '1/f',
    join(folder, name),
    info('a'),
    false,
    take,
  );
  service.startDownload(fileId);
  const failed = { type: 'fail', error: moved };
  await expect.poll(() => events).toMatchObject([failed, failed]);
  // Making the missing folders on the way to a file would have brought it back, so the check has
  // to come before that.
  expect(existsSync(join(folder, name))).toBe(false);
  expect(await service.makeFolder(copyOf('1/d'), true)).toBe(name);
  expect(existsSync(join(folder, name))).toBe(true);
});

it('makes no folder again that was moved away out of the folder of another download', async () => {
  const place = join(folder, await service.makeFolder(copyOf('1/d'), false));
  // Sub belongs to 2, and the folder around it to 1. The order of claims says nothing across
  // downloads, so the missing Sub counts as moved.
  const make = () => service.makeFolder({ id: '2/d', folder: place, name: 'Sub' }, false);
  const path = join(place, await make());
  renameSync(path, join(folder, 'moved'));
  await expect(make()).rejects.toMatchObject({ ret: -8009 });
  expect(existsSync(path)).toBe(false);
});

it('makes all folders in one again that comes anew, also after a crash', async () => {
  const paths = ['a', 'a/b', 'a/b/c'].map((path) => join(folder, path));
  const make = (path: string, isAnew = false) =>
    service.makeFolder({ id: `1/${path}`, folder: dirname(path), name: basename(path) }, isAnew);
  for (const path of paths) await make(path);
  renameSync(paths[0]!, join(folder, 'moved'));
  // Claiming anew puts a behind a/b and a/b/c. A folder whose claim is older than that of the
  // folder around it went away with that one, and may be made again unasked.
  await make(paths[0]!, true);
  start();
  await make(paths[1]!);
  // This rewrites the file, which must keep the order: a/b/c now comes before a/b, and the next
  // step relies on it after a restart.
  service.keepDownloads(['1']);
  start();
  await make(paths[2]!);
  expect(existsSync(paths[2]!)).toBe(true);
  renameSync(paths[2]!, join(folder, 'moved on'));
  // Its claim is now newer than that of a/b, which is still there, so it was moved by itself.
  await expect(make(paths[2]!)).rejects.toMatchObject({ ret: -8009 });
});

it('discards what has come of a copy, and lets others have the names of what nobody asks for again', async () => {
  await createAll(['a', 'b', 'c']);
  for (const name of ['a.zvdl', 'a.zvcfg', 'b.zvdl']) put(name);
  service.discardDownload({ id: '0/f', folder, name: 'a' });
  // An id without a claim discards nothing, so b.zvdl stays with the copy 1/f.
  service.discardDownload({ id: 'unknown/f', folder, name: 'b' });
  expect(discarded).toEqual(['a']);
  expect(existsSync(join(folder, 'a.zvcfg'))).toBe(false);
  service.forgetDownloads(['2']);
  expect(await create('3/f', 'c')).toBe('c');
  start();
  service.keepDownloads(['1']);
  expect(await create('4/f', 'c')).toBe('c');
  expect(await create('5/f', 'b')).toBe('b(1)');
  service.forgetDownloads(['1', '4', '5']);
  // When the last claim goes, the file is emptied, and not left with notes of what has gone.
  expect(readFileSync(claims, 'utf8')).toBe('');
});

it('begins no large file before the disk knows whose it is', async () => {
  let flushed = () => {};
  const flush = vi.spyOn(DiskFlush.prototype, 'end');
  onTestFinished(() => flush.mockRestore());
  flush.mockReturnValue(new Promise((resolve) => (flushed = resolve)));
  // That is 2 MiB, above the 1 MiB up to which a download does not wait for its claim to be
  // flushed. The small one goes ahead while this one is held.
  const large = { ...info('large'), fileSize: 2 << 20 };
  const creating = service.createDownload('1/f', folder, large, false, () => {});
  await create('2/f', 'small');
  expect(tasks.map(({ name }) => name)).toEqual(['small']);
  flushed();
  expect((await creating).filename).toBe('large');
});

it('keeps no more than it needs, though one download waits for ever', async () => {
  await create('waits/f', 'a');
  const size = () => readFileSync(claims).length;
  const atFirst = size();
  for (let id = 0; id < 20; id += 1) {
    await create(`${id}/f`, 'b');
    service.forgetDownloads([`${id}`]);
  }
  start();
  service.keepDownloads(['waits']);
  // Each round appended a claim and a note that it has gone, and the waiting download kept the
  // file from being emptied. Keeping rewrites it to the one claim that is left.
  expect(size()).toBe(atFirst);
  start();
  expect(await create('waits/f', 'a')).toBe('a');
  expect(await create('other/f', 'a')).toBe('a(1)');
});

it.each([true, false])('waits until the server of a folder answers: %s', async (isThere) => {
  let answer = (_isThere: boolean) => {};
  server.answers = new Promise((resolve) => (answer = resolve));
  onTestFinished(() => void (server.answers = undefined));
  const place = join(folder, 'on server');
  const [kept, stopped] = ['1', '2'].map((taskId) => {
    const take = (event: TransferEvent) => events.push(event);
    void service.createDownload(taskId, place, info(`${taskId}.txt`), false, take);
    service.startDownload(JSON.stringify({ taskId }));
    return JSON.stringify({ taskId });
  });
  service.stopDownload(stopped!);
  expect([existsSync(place), started]).toEqual([false, []]);
  answer(isThere);
  // Two downloads waited, but the one that was stopped meanwhile hears nothing of the failure.
  const failure = { type: 'fail', error: { ret: -8007, msg: '文件夹所在的服务器没有应答' } };
  await vi.waitFor(() =>
    expect([started.length, events]).toEqual(isThere ? [2, []] : [0, [failure]]),
  );
  expect(existsSync(place)).toBe(isThere);
  service.stopDownload(kept!);
});

it.each([
  ['the same', 0],
  ['another', 1000],
])('keeps the name of a download that waits while %s account signs in', async (_account, more) => {
  let answer = (_isThere: boolean) => {};
  server.answers = new Promise((resolve) => (answer = resolve));
  onTestFinished(() => void (server.answers = undefined));
  const creating = create('1/f', 'a.txt');
  // Lets the creation get as far as waiting for the server, before the account signs in.
  await new Promise(setImmediate);
  service.setContext({ uin: uin + more });
  // It gets the number of a file that was closed.
  const other = join(folder, 'other');
  const descriptor = openSync(other, 'w');
  onTestFinished(() => closeSync(descriptor));
  answer(true);
  expect(await creating).toBe('a.txt');
  // A claim written through the old descriptor after it was closed would land in this file.
  expect(readFileSync(other, 'utf8')).toBe('');
  start();
  // The claim has to be in the file of the account that began the download, also where another one
  // has signed in since.
  expect(await create('2/f', 'a.txt')).toBe('a(1).txt');
});

it('fails with its code for a name that no file can have', async () => {
  const { fileId } = await service.createDownload('1', folder, info('..'), false, (event) =>
    events.push(event),
  );
  service.startDownload(fileId);
  await expect
    .poll(() => events)
    .toEqual([{ type: 'fail', error: { ret: 30122, msg: '文件名异常' } }]);
});

it('tells progress once a second for all downloads, and nothing after an end', async () => {
  const batches: TransferBatchItem[][] = [];
  service.setTotalCallback((items) => batches.push(items));
  await create('1', 'a');
  await create('2', 'b');
  const progress = (index: number, processed: number) =>
    delegate.callbacks.downloadProgress!(tasks[index], 0, processed, 1, 0, 0);
  progress(0, 1);
  expect(batches).toHaveLength(1);
  // These fall within the same second and are held back. Of download 0 only the latest value is
  // told later, and the 3 of download 1 is dropped by its end.
  progress(0, 2);
  progress(1, 3);
  progress(0, 4);
  delegate.callbacks.downloadFinish!(0, '', '', tasks[1]);
  time += 1000;
  progress(1, 5);
  expect(batches).toHaveLength(1);
  progress(0, 6);
  expect(batches[1].map(({ event }) => event)).toMatchObject([{ data: { processed: 6 } }]);
  expect(events).toEqual([{ type: 'done', data: {} }]);
});
