/*
 * Runs the upload and download engines against a test service and checks the codes they end with,
 * the files they leave and the requests they make. `announce` hashes a file and tells the service
 * of it, `run` starts a task and waits for its code, and `prepareDownload` makes a task from a
 * file that was uploaded before. Engines, service and folder serve the whole run. `intercept` is
 * reset before each test, but `flowState`, `hostName` and `server` stay as the last test left
 * them.
 */
import { execFileSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { DownloadItem } from '@protocol';
import { startTestService, type TestService, type TestUser } from '@service/testing';
import { loadDownloadEngine } from '../api/download';
import { loadUploadEngine } from '../api/upload';
import { smallContents } from './smallContents';

/**
 * Has to be hoisted, since the mock below is lifted above the imports and reads it. While `place`
 * is set, paths that begin with it count as lying on a server, and `answers` decides whether that
 * server responds.
 */
const server = vi.hoisted(() => ({ place: '', answers: true }));
vi.mock(import('@base/mounts'), async (original) => {
  const isFar = (path: string) => server.place !== '' && path.startsWith(server.place);
  return {
    ...(await original()),
    serverOf: (path) => (isFar(path) ? server.place : undefined),
    serverAnswers: (path) => (isFar(path) ? Promise.resolve(server.answers) : undefined),
  };
});

const blockSize = 1 << 20;
/**
 * Months count from zero, so the 2 means March. The 123 milliseconds show whether a date survives
 * in full precision.
 */
const OLD_DATE = Date.UTC(2012, 2, 4, 5, 6, 7, 123);

/** Looks at the service's requests first; answering true takes one over. */
let intercept: (request: IncomingMessage, response: ServerResponse) => boolean;
let service: TestService;
let user: TestUser;
let folder: string;
/** Replaces the service's own name in its addresses. */
let hostName = '';
let fileCount = 0;

const uploads = new (loadUploadEngine().xpUploadSDKJS)();
const downloads = new (loadDownloadEngine().DownloadSDKV8)();
const ends = new Map<object, (code: number) => void>();
/**
 * Both engines write the seventh argument of their progress reports here, so a test that waits for
 * a value has to clear what an earlier transfer left.
 */
let flowState: number | undefined;
const hashed = new Map<string, (result: { digests: string[]; code: number }) => void>();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'engines-'));
  service = await startTestService({
    // The extra function looks `intercept` up at every request, so a test can replace it long
    // after the service has started.
    intercept: async (request, response) => intercept(request, response),
  });
  intercept = () => false;
  user = await service.addUser('mira');
  const end = (code: number, task: object) => ends.get(task)?.(code);
  const ignore = () => {};
  uploads.setCallBack(
    (code, task) => end(code, task),
    ignore,
    (...progress) => (flowState = progress[6]),
    ignore,
    ignore,
    (handle, digests, code) => hashed.get(handle)!({ digests, code }),
  );
  const delegate = new (loadDownloadEngine().DownloadDelegateV8)();
  delegate.downloadFinish((code, _message, _path, task) => end(code, task));
  delegate.downloadProgress((...progress) => (flowState = progress[6]));
  downloads.initSDK('', '', '', '', '', '', delegate);
});

beforeEach(() => {
  intercept = () => false;
});

afterAll(async () => {
  uploads.fini();
  downloads.fini!();
  await service.remove();
  rmSync(folder, { recursive: true });
});

// 20,000 bytes stay below one block of 1,048,576. The other size makes ten blocks, the last of
// them with just 321 bytes.
it.each([
  ['of one block', 20_000],
  ['of many blocks', 9 * blockSize + 321],
])('sends and fetches a file %s', async (_name, size) => {
  const file = makeFile(size);
  expect(await upload(file)).toBe(0);
  const target = join(folder, 'fetched');
  const [end, name] = await download(file, target);
  expect(end).toBe(0);
  expect(readFileSync(join(target, name)).equals(readFileSync(file))).toBe(true);
  // A partial file such as `.zvdl` begins with the same name, so a single match means that no
  // leftover remains.
  expect(readdirSync(target).filter((each) => each.startsWith(name))).toEqual([name]);
  expect(Math.trunc(statSync(join(target, name)).mtimeMs)).toBe(OLD_DATE);
});

it.each([
  ['/upload', upload],
  ['/download', (file: string) => download(file, join(folder, 'late')).then(([end]) => end)],
])('says so while nothing gets through to %s, and goes on then', async (road, transfer) => {
  const file = makeFile(3 * blockSize);
  if (road === '/download') await upload(file);
  let isAway = true;
  intercept = ({ url, socket }) => {
    const isLost = isAway && url!.startsWith(road);
    // Cutting the socket and returning true leaves the engine with a broken connection and no
    // answer, until `isAway` falls.
    if (isLost) socket.destroy();
    return isLost;
  };
  const end = transfer(file);
  await expect.poll(() => flowState, { timeout: 20_000 }).toBe(1);
  isAway = false;
  expect(await end).toBe(0);
  flowState = undefined;
});

it('sends a block again when a gateway on its way was too busy', async () => {
  let requests = 0;
  intercept = ({ url }, response) => {
    // The count rises for upload requests alone, as `&&` stops before it for others. The second
    // one gets the 429, and the task must nevertheless end with 0.
    const isBusy = url!.startsWith('/upload') && ++requests === 2;
    if (isBusy) response.writeHead(429, { 'content-length': 0 }).end();
    return isBusy;
  };
  expect(await upload(makeFile(3 * blockSize))).toBe(0);
  expect(requests).toBeGreaterThan(4);
});

// Nine requests with content pass and the tenth is held without an answer, as is everything after
// it. After the stop a new task for the same 12 blocks may send at most eight, so at least four
// must count as already there.
it('goes on from what the service has after a stop', async () => {
  const file = makeFile(12 * blockSize);
  const offsets: number[] = [];
  const seen = new Promise<void>((resolve) => {
    intercept = (request) => {
      const offset = Number(/offset=(\d+)/.exec(request.url!)?.[1]);
      const isBlock = request.headers['content-length'] !== '0';
      if (request.url!.startsWith('/upload') && isBlock) offsets.push(offset / blockSize);
      if (offsets.length > 9) resolve();
      return offsets.length > 9;
    };
  });
  const task = await startUpload(file);
  await seen;
  uploads.stopTask(task);
  offsets.length = 0;
  intercept = (request) => {
    const offset = Number(/offset=(\d+)/.exec(request.url!)?.[1]);
    if (request.headers['content-length'] === `${blockSize}`) offsets.push(offset / blockSize);
    return false;
  };
  expect(await upload(file)).toBe(0);
  expect(offsets.length).toBeGreaterThan(0);
  expect(offsets.length).toBeLessThan(9);
});

it('goes on with a stopped download, and begins anew when its data was damaged', async () => {
  const file = makeFile(40 * blockSize);
  await upload(file);
  const target = join(folder, 'continued');
  // The undamaged round may fetch no more than 40 blocks after the stop. In the damaged one the
  // leftovers are of no use and the whole file is needed again, on top of what was fetched to
  // complete them, which takes the sum above 40.
  for (const isDamaged of [false, true]) {
    let requests = 0;
    const held = new Promise<void>((resolve) => {
      intercept = (request) => {
        if (!request.url!.startsWith('/download')) return false;
        requests += 1;
        // Two download requests pass and later ones hang. The 300 milliseconds give the data of
        // the first two time to arrive before the stop, for otherwise there might be nothing to go
        // on from.
        if (requests > 2) setTimeout(resolve, 300);
        return requests > 2;
      };
    });
    const { task, name } = await startDownload(file, target);
    await held;
    downloads.stopTask(task);
    await expect
      .poll(() => downloads.lookAt(target, name, digestOf(file), 40 * blockSize))
      .toMatchObject({ leftovers: 'same' });
    let fetched = 0;
    intercept = (request) => {
      const [, from, to] = /(\d+)-(\d+)/.exec(request.headers.range ?? '') ?? [];
      // Both ends of a range count, so 0-1048575 makes 1,048,576 bytes.
      if (to) fetched += Number(to) - Number(from) + 1;
      return false;
    };
    // `r+` overwrites the first byte and keeps the rest, where the default flag would cut the file
    // down to that one byte.
    if (isDamaged) writeFileSync(join(target, `${name}.zvdl`), 'x', { flag: 'r+' });
    const [end] = await download(file, target);
    expect(end).toBe(0);
    expect(digestOf(join(target, name))).toBe(digestOf(file));
    expect(fetched > 40 * blockSize).toBe(isDamaged);
    // The next round uses the same name and would otherwise start with a finished file in its
    // place.
    rmSync(join(target, name));
  }
});

// First only the times change, with content and size as they were. Then the task is made for a
// twin of the same size but with other random bytes, while the digests are those of the hashed
// file. The two cases end with different codes.
it('notices a file that changes after it was hashed', async () => {
  const file = makeFile(3 * blockSize);
  const changedSince = await announce(file);
  utimesSync(file, 1, 1);
  expect(await run(changedSince, () => uploads.startTask(changedSince))).toBe(-8006);

  const other = makeFile(3 * blockSize);
  const announced = await announce(other, (path) => path.replace(/[^/]+$/, 'twin'));
  expect(await run(announced, () => uploads.startTask(announced))).toBe(-89004);
});

it('leaves a file alone that came to its place after the download was made', async () => {
  const file = makeFile(2 * blockSize);
  await upload(file);
  const target = join(folder, 'taken');
  // The task is told here that nothing lies at `new`, because `prepareDownload` looks while
  // creating it. The user's file comes after that, so the engine has to notice it by itself.
  const task = await prepareDownload(file, target, 'new');
  writeFileSync(join(target, 'new'), 'of the user');
  expect(await run(task, () => downloads.startTask(task))).toBe(-8005);
  expect(readFileSync(join(target, 'new'), 'utf8')).toBe('of the user');
});

it('leaves an old file alone until the new one is complete', async () => {
  const file = makeFile(2 * blockSize);
  await upload(file);
  const target = join(folder, 'replaced');
  mkdirSync(target);
  const place = join(target, file.slice(file.lastIndexOf('/') + 1));
  writeFileSync(place, 'old');
  intercept = (request, response) => {
    if (!request.url!.startsWith('/download')) return false;
    response.writeHead(403, { 'content-length': 0 }).end();
    return true;
  };
  expect((await download(file, target))[0]).toBe(-403);
  expect(readFileSync(place, 'utf8')).toBe('old');
  intercept = () => false;
  expect((await download(file, target))[0]).toBe(0);
  expect(digestOf(place)).toBe(digestOf(file));
});

// A status of 0 leaves the service to answer by itself. With 200 the answer is a 206 of zeros in
// exactly the length asked for, so the length gives no hint that the content is wrong; 451 comes
// without a body.
it.each([
  ['a name that leads elsewhere', 30122, '../elsewhere', 0],
  ['blocked content', -329215, 'blocked', 451],
  ['wrong content', -8003, 'wrong', 200],
])('ends with its code, and without a file, for %s', async (_reason, code, name, status) => {
  const file = makeFile(2 * blockSize);
  await upload(file);
  const target = join(folder, 'failed');
  mkdirSync(target, { recursive: true });
  if (status !== 0) {
    intercept = (request, response) => {
      if (!request.url!.startsWith('/download')) return false;
      const [, from, to] = /(\d+)-(\d+)/.exec(request.headers.range!)!;
      const content = Buffer.alloc(status === 200 ? Number(to) - Number(from) + 1 : 0);
      response.writeHead(status === 200 ? 206 : status, { 'content-length': content.length });
      response.end(content);
      return true;
    };
  }
  expect((await download(file, target, name))[0]).toBe(code);
  // For `../elsewhere` this looks beside the target folder, where the name would lead if it were
  // followed.
  expect(existsSync(join(target, name))).toBe(false);
});

it('reaches the service through a proxy, with the name and password for it', async () => {
  const seen: (string | undefined)[] = [];
  const proxy = createServer((request, response) => {
    seen.push(request.headers['proxy-authorization']);
    const url = new URL(request.url!);
    seen.push(url.hostname);
    const onward = connect(Number(url.port), '127.0.0.1', () => {
      onward.write(`${request.method} ${url.pathname}${url.search} HTTP/1.1\r\n`);
      // With `close` the service ends the line after its answer, and the pipe below then ends the
      // engine's line too.
      const headers = { ...request.headers, host: `127.0.0.1:${url.port}`, connection: 'close' };
      for (const [field, value] of Object.entries(headers)) onward.write(`${field}: ${value}\r\n`);
      onward.write('\r\n');
      request.pipe(onward, { end: false });
      onward.pipe(response.socket!);
    });
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  const { port } = proxy.address() as AddressInfo;
  hostName = 'drive.example';
  const file = makeFile(5_000);
  uploads.setHTTPProxy('127.0.0.1', port, 'mira', 'secret');
  downloads.setProxy(`http://127.0.0.1`, port, 'mira', 'secret');
  try {
    expect(await upload(file)).toBe(0);
    expect((await download(file, join(folder, 'proxied')))[0]).toBe(0);
    const credentials = `Basic ${Buffer.from('mira:secret').toString('base64')}`;
    expect(seen).toEqual([credentials, hostName, credentials, hostName]);
  } finally {
    // The engines outlive this test, so a proxy left set would send later transfers to a closed
    // port.
    hostName = '';
    uploads.setHTTPProxy('', 0, '', '');
    downloads.setProxy('', 0, '', '');
    proxy.close();
    proxy.closeAllConnections();
  }
});

it('reads small files ahead, sends them ahead, and hands out no content but the one that was read', async () => {
  const [small, large] = [makeFile(1000), makeFile(200_000)];
  const content = readFileSync(small);
  const read = () => uploads.readSmallFiles([small, large, join(folder, 'missing')]);
  const [facts, ...others] = await read();
  expect([facts!.sha1, facts!.size, others]).toEqual([
    digestOf(small),
    1000,
    [undefined, undefined],
  ]);
  const take = () => smallContents.take(small, facts!.sha1, 1000);
  expect(await take()).toBe(content.toString('base64'));
  expect(await take()).toBe(content.toString('base64'));
  await read();
  // Same length but other bytes: what was read ahead no longer matches the disk, and `take` has to
  // answer undefined.
  writeFileSync(small, randomBytes(1000));
  expect(await take()).toBeUndefined();

  const sent: number[][] = [];
  // Notes the lengths of the contents in each call. One call has to carry 300, 400 and 500
  // together, without the empty file.
  const road = vi.fn(
    async (contents: Uint8Array[]) => void sent.push(contents.map(({ length }) => length)),
  );
  smallContents.setRoad(road);
  const files = [300, 0, 400, 500].map(makeFile);
  const takeAll = async () => {
    const all = await uploads.readSmallFiles(files);
    return Promise.all(
      files.map((file, i) => smallContents.take(file, all[i]!.sha1, all[i]!.size)),
    );
  };
  expect(await takeAll()).toEqual(['', '', '', '']);
  expect(sent).toEqual([[300, 400, 500]]);
  // When sending ahead fails, `take` must hand out each content itself.
  road.mockRejectedValue(new Error('The line broke'));
  expect(await takeAll()).toEqual(files.map((file) => readFileSync(file).toString('base64')));
});

it('sends files of a server, and gives up alone what stands still when that is away', async () => {
  server.place = join(folder, 'nas');
  mkdirSync(server.place);
  const [file, still] = ['file.dat', 'still.dat'].map((name) => join(server.place, name));
  writeFileSync(file!, randomBytes(3 * blockSize));
  expect(await upload(file!)).toBe(0);
  expect(await downloads.lookAt(server.place, 'file.dat', '', 1)).toEqual({ existing: 'file' });

  // Nobody ever writes into it, so whoever opens it waits.
  execFileSync('mkfifo', [still!]);
  // Only intervals are faked, so timeouts and the network go on in real time while the test
  // decides when periodic work is due.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const handle = JSON.stringify({ fileID: still, taskId: '1' });
  let end: number | undefined;
  hashed.set(handle, ({ code }) => (end = code));
  uploads.startCalcSHA(handle, blockSize);
  // A local file must get through while the other hangs, and the hanging one must not be given up
  // as long as its server answers.
  expect(await upload(makeFile(20_000))).toBe(0);
  expect(end).toBeUndefined();
  server.answers = false;
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(5000);
    expect(end).toBe(-8007);
  });
});

it('gives up what says again and again that nothing moves while its server is away', async () => {
  server.place = join(folder, 'nas');
  server.answers = true;
  mkdirSync(server.place, { recursive: true });
  const file = join(server.place, 'held.dat');
  writeFileSync(file, randomBytes(3 * blockSize));
  // Upload requests are taken over and never answered, so the task stays under way without
  // anything moving.
  intercept = ({ url }) => url!.startsWith('/upload');
  vi.useFakeTimers({ toFake: ['setInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  let end: number | undefined;
  // An earlier transfer may have left a 0, with which the wait below would end too early.
  flowState = undefined;
  void upload(file).then((code) => (end = code));
  await vi.waitFor(() => expect(flowState).toBe(0), 60_000);
  server.answers = false;
  // Between two looks there is time for reports. The waiting advances the timers, too.
  const interval = 600;
  const look = async () => {
    // 4,400 milliseconds here and the 600 that `waitFor` adds make one step of 5,000.
    await vi.advanceTimersByTimeAsync(5000 - interval);
    expect(end).toBe(-8007);
  };
  await vi.waitFor(look, { interval, timeout: 60_000 });
});

/**
 * Numbered names let `prepareDownload` find the right file in the listing, and random content
 * gives each one its own digest.
 */
function makeFile(size: number): string {
  fileCount += 1;
  const path = join(folder, `file${fileCount}.dat`);
  writeFileSync(path, randomBytes(size));
  return path;
}

function digestOf(path: string): string {
  return createHash('sha1').update(readFileSync(path)).digest('hex');
}

/**
 * Registers before starting, so that an end reported during `start` itself isn't lost.
 */
function run(task: object, start: () => void): Promise<number> {
  return new Promise((resolve) => {
    ends.set(task, resolve);
    start();
  });
}

/** Hashes and announces the file; the engine is then told to send the file at `sent`. */
async function announce(path: string, sent = (hashedPath: string) => hashedPath): Promise<object> {
  const handle = JSON.stringify({ fileID: path, taskId: '1' });
  const { digests } = await new Promise<{ digests: string[] }>((resolve) => {
    hashed.set(handle, resolve);
    uploads.startCalcSHA(handle, blockSize);
  });
  const size = readFileSync(path).length;
  const answer = await user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: path.slice(path.lastIndexOf('/') + 1),
    file_size: size,
    file_sha: digests.at(-1),
  });
  const source = sent(path);
  if (source !== path) writeFileSync(source, randomBytes(size));
  return uploads.createXpUploadTask(
    user.tickets.uin,
    JSON.stringify({ fileID: source, taskId: '1' }),
    answer.check_key!,
    digests,
    hostName || answer.server_name!,
    hostName ? '' : answer.inside_upload_ip!,
    answer.server_port!,
    3,
    0,
    answer.block_size!,
    '',
    0,
    0,
    0,
  );
}

/**
 * Registers nothing in `ends`, so the end of this task goes unheard; it is for a caller that stops
 * it.
 */
async function startUpload(path: string): Promise<object> {
  const task = await announce(path);
  uploads.startTask(task);
  return task;
}

async function upload(path: string): Promise<number> {
  const task = await announce(path);
  return run(task, () => uploads.startTask(task));
}

async function prepareDownload(path: string, target: string, name: string): Promise<object> {
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  // The slash keeps `file1.dat` from matching a longer name that ends alike. A file that was never
  // uploaded isn't found, and reading its `file_id` then throws.
  const cloudFile = listing.file_list!.find((each) => path.endsWith(`/${each.filename}`))!;
  const { file_list: [item] = [] } = await user.command('DiskFileBatchDownload', {
    file_list: [{ file_id: cloudFile.file_id }],
    download_type: 0,
  });
  const { file_size, https_download_url, outside_download_ip, file_sha } = item as DownloadItem;
  mkdirSync(target, { recursive: true });
  return downloads.createDownloadTask(
    user.tickets.uin,
    file_size!,
    name,
    target,
    '',
    hostName ? https_download_url!.replace('127.0.0.1', hostName) : https_download_url!,
    hostName ? '' : outside_download_ip!,
    file_sha!,
    204_800,
    true,
    3,
    blockSize,
    { Cookie: `${item.cookie_name}=${item.cookie_value}` },
    OLD_DATE,
    existsSync(join(target, name)),
  );
}

async function startDownload(path: string, target: string) {
  const name = path.slice(path.lastIndexOf('/') + 1);
  const task = await prepareDownload(path, target, name);
  downloads.startTask(task);
  return { task, name };
}

async function download(
  path: string,
  target: string,
  name = path.slice(path.lastIndexOf('/') + 1),
): Promise<[number, string]> {
  const task = await prepareDownload(path, target, name);
  return [await run(task, () => downloads.startTask(task)), name];
}
