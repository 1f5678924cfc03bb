import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { DownloadInfo, TransferBatchItem, TransferEvent } from '@bridge';
import { ServerAwayError } from '@base/mounts';
import type { DownloadDelegateV8 } from '@native/download';
import { lookAtTarget } from '@native/download/temporaryFiles';
import type { DownloadEngine } from '@native/sdk/download';
import { ProgressBatch } from '../upload';
import { DownloadService } from './downloadService';

const server = vi.hoisted(() => ({ answers: undefined as Promise<boolean> | undefined }));
vi.mock(import('@base/mounts'), async (original) => ({
  ...(await original()),
  serverOf: () => server.answers && '/server',
  callFor: async (_path, call) => {
    if ((await server.answers) === false) throw new ServerAwayError();
    return call();
  },
}));

type Created = { filename: string };

let folder: string;
let time: number;
let delegate: DownloadDelegateV8;
let service: DownloadService;
let createService: (platform: NodeJS.Platform) => void;
let tasks: { name: string }[];
let started: unknown[];
let continued: string[];
let discarded: string[];
let events: TransferEvent[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'downloads-'));
  time = 10_000;
  tasks = [];
  continued = [];
  started = [];
  discarded = [];
  events = [];
  const engine: Partial<DownloadEngine> = {
    initSDK: (...args) => (delegate = args[6] as DownloadDelegateV8),
    setNetType: () => {},
    speedUp: () => {},
    createDownloadTask: (_uin, _size, name) => {
      tasks.push({ name });
      return tasks.at(-1)!;
    },
    startTask: (task) => void started.push(task),
    stopTask: () => {},
    lookAt: (place, name) => {
      const { existing, leftovers } = lookAtTarget({
        target: join(place, name),
        sha1: '',
        size: 1,
      });
      const isOthers = leftovers?.isOthers || name.startsWith('beside a real one.');
      const canContinue = continued.includes(name);
      const found = { hasData: leftovers?.hasData ?? false, isOthers, canContinue };
      return { existing, leftovers: leftovers || isOthers ? found : undefined };
    },
    discardData: (_folder, name) => void discarded.push(name),
    fini: () => {},
  };
  createService = (platform) => {
    const batch = new ProgressBatch(() => time);
    service = new DownloadService(engine as DownloadEngine, batch, platform);
  };
  createService('linux');
});

afterEach(() => rmSync(folder, { recursive: true }));

const info = (filename: string) =>
  ({ filename, fileSize: 1, fileSha1: 'x', cookie: { Cookie: '' } }) as DownloadInfo;

function create(taskId: string, name: string, overwrite = false): string {
  const take = (event: TransferEvent) => events.push(event);
  return (service.createDownload(taskId, folder, info(name), overwrite, take) as Created).filename;
}

it('gives every download a name of its own', () => {
  writeFileSync(join(folder, 'a.txt'), '');
  mkdirSync(join(folder, 'b'));
  expect(create('1', 'a.txt')).toBe('a(1).txt');
  expect(create('2', 'a.txt')).toBe('a(2).txt');
  expect(create('3', 'a.txt', true)).toBe('a.txt');
  expect(create('4', 'a.txt', true)).toBe('a(3).txt');
  expect(create('5', 'b', true)).toBe('b(1)');
  expect(create('6', 'README')).toBe('README');
  expect(create('7', 'README')).toBe('README(1)');
  expect(existsSync(join(folder, 'a.txt'))).toBe(true);
});

it("takes nobody's file for a temporary one of its own", () => {
  const createFirst = (name: string) =>
    (service.createDownload(name, folder, info(name), false, () => {}, true) as Created).filename;
  writeFileSync(join(folder, 'a.zvdl'), '');
  writeFileSync(join(folder, 'bv1.zvcfg'), '');
  const names = ['a', 'b', 'c', 'c.zvdl', 'd.zvcfg', 'd'].map(createFirst);
  expect(names).toEqual(['a(1)', 'b(1)', 'c', 'c(1).zvdl', 'd.zvcfg', 'd(1)']);
});

it.each([false, true])('spares a real file at a later try too; replacing: %s', (overwrite) => {
  if (overwrite) writeFileSync(join(folder, 'beside a real one.txt'), '');
  expect(create('1', 'beside a real one.txt', overwrite)).toBe('beside a real one(1).txt');
});

it('numbers a name that is as long as a name may be', () => {
  const base = 'a'.repeat(231);
  writeFileSync(join(folder, `${base}.txt`), '');
  expect(create('1', `${base}.txt`)).toBe(`${base}(1).txt`);
});

it.each([
  ['linux', 'a.txt'],
  ['darwin', 'a(1).txt'],
] as const)('keeps downloads apart that %s would put into one file', (platform, name) => {
  createService(platform);
  create('1', 'A.txt');
  expect(create('2', 'a.txt')).toBe(name);
});

it('finds the data of a stopped download again, in this run and in a later one', () => {
  expect(create('1', 'a.txt')).toBe('a.txt');
  writeFileSync(join(folder, 'a.txt.zvdl'), 'no whole content, and no state');
  service.stopDownload(JSON.stringify({ taskId: '1' }));
  expect(create('2', 'a.txt')).toBe('a(1).txt');
  expect(create('1', 'a.txt')).toBe('a.txt');

  writeFileSync(join(folder, 'b.txt.zvdl'), '');
  writeFileSync(join(folder, 'b(1).txt.zvdl'), '');
  continued = ['b(1).txt'];
  expect(create('3', 'b.txt')).toBe('b(1).txt');
});

it('hands the data of its downloads over to a window that was loaded anew', () => {
  service.setTotalCallback(() => {});
  expect(create('1', 'a.txt')).toBe('a.txt');
  writeFileSync(join(folder, 'a.txt.zvdl'), '');
  service.setTotalCallback(() => {});
  delegate.callbacks.downloadFinish!(0, '', '', tasks[0]);
  expect(events).toEqual([]);
  continued = ['a.txt'];
  expect(create('2', 'a.txt')).toBe('a.txt');
});

it("discards no data under a name that is another task's by now", () => {
  create('1', 'a.txt');
  service.stopDownload(JSON.stringify({ taskId: '1' }));
  expect(create('2', 'a.txt')).toBe('a.txt');
  service.discardDownload('1', folder, 'a.txt');
  expect(discarded).toEqual([]);
  service.stopDownload(JSON.stringify({ taskId: '2' }));
  service.discardDownload('2', folder, 'a.txt');
  expect(discarded).toEqual(['a.txt']);
});

it('knows a file that came down unheard by its content and its time', async () => {
  writeFileSync(join(folder, 'a.txt'), 'b');
  writeFileSync(join(folder, 'a(1).txt'), 'a');
  utimesSync(join(folder, 'a(1).txt'), 1, 1);
  const wanted = { ...info('a.txt'), fileSha1: '86f7e437faa5a7fce15d1ddcb9eaeaea377667b8' };
  expect(await service.findDownloaded(folder, wanted, 0)).toEqual(['a(1).txt']);
  const findLate = () => service.findDownloaded(folder, wanted, Date.now() + 5000);
  expect(await findLate()).toEqual([]);
  // Its clock may be slow.
  server.answers = Promise.resolve(true);
  onTestFinished(() => void (server.answers = undefined));
  expect(await findLate()).toEqual(['a(1).txt']);
});

it("takes no other download's file for its own while its data is still there", async () => {
  for (const name of ['a.txt', 'a.txt.zvdl']) writeFileSync(join(folder, name), 'b');
  writeFileSync(join(folder, 'a(1).txt'), 'a');
  continued = ['a.txt'];
  const wanted = { ...info('a.txt'), fileSha1: '86f7e437faa5a7fce15d1ddcb9eaeaea377667b8' };
  expect(await service.findDownloaded(folder, wanted, 0)).toEqual([]);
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
  const failure = { type: 'fail', error: { ret: -8007, msg: '文件夹所在的服务器没有应答' } };
  await vi.waitFor(() =>
    expect([started.length, events]).toEqual(isThere ? [2, []] : [0, [failure]]),
  );
  expect(existsSync(place)).toBe(isThere);
  service.stopDownload(kept!);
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

it('tells progress once a second for all downloads, and nothing after an end', () => {
  const batches: TransferBatchItem[][] = [];
  service.setTotalCallback((items) => batches.push(items));
  create('1', 'a');
  create('2', 'b');
  const progress = (index: number, processed: number) =>
    delegate.callbacks.downloadProgress!(tasks[index], 0, processed, 1, 0, 0);
  progress(0, 1);
  expect(batches).toHaveLength(1);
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
