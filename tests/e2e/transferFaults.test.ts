/*
 * Runs the built service and client as processes of their own, disturbs uploads and downloads of a
 * 48 MiB file, and compares SHA-1 digests at the end. Tasks reach the client over its IPC channel
 * through `ask`, while `user.command` asks the service for keys, links and listings. In the tests
 * at random moments the transfers pass through the relay, whose count shows how much was sent
 * again. The processes, relay and folder are shared by all tests, so a test has to leave a service
 * running; a client is started on demand.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { createHash, randomBytes, randomInt } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { openSession, type TestUser } from '@service/testing';
import type { ClientTask, TaskReport } from '../bench/transfer/clientTask';
import { buildPrograms, programPath } from '../bench/transfer/programs';
import { freePort } from './harness';
import { SlowRelay } from './harness/slowRelay';

/**
 * 50,331,648 bytes, which makes 48 blocks of `blockSize`.
 */
const size = 48 << 20;
const blockSize = 1 << 20;
/** In KiB, as the shell counts: somewhere within the file. */
const fullAfter = () => randomInt(2 << 20, size - (8 << 20)) >> 10;

let folder: string;
let port: number;
let relay: SlowRelay;
let relayPort: number;
let service: ChildProcess;
/**
 * Undefined until the first `ask`, which also replaces a client that is no longer connected.
 */
let client: ChildProcess | undefined;
let user: TestUser;
let fileCount = 0;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'transfer-faults-'));
  await buildPrograms();
  port = await freePort();
  relay = new SlowRelay(port, 4);
  relayPort = await relay.listen();
  await startService();
  user = await openSession(`http://127.0.0.1:${port}`, 'register', 'mira');
});

afterAll(() => {
  client?.kill('SIGKILL');
  service?.kill('SIGKILL');
  relay.close();
  rmSync(folder, { recursive: true, force: true });
});

/** What can happen on the way, each at a random moment. */
const faults: Record<string, () => Promise<void>> = {
  'the connection is cut': async () => {
    // Three cuts with pauses of 0 to 149 ms, so that a later one can also hit a connection that is
    // just being made again.
    for (let cuts = 0; cuts < 3; cuts += 1) {
      relay.cutAll();
      await delay(randomInt(150));
    }
  },
  'the service dies': async () => {
    // The exit has to come first, because the new service listens on the same port and works on
    // the same data folder.
    await stop(service);
    await delay(randomInt(500));
    await startService();
  },
  'the client dies': () => stop(client!),
};

describe.each(Object.entries(faults))('when %s', (_name, happen) => {
  it('an upload goes on and ends with the right content', async () => {
    const file = makeFile();
    const before = relay.passed;
    // The rejection is turned into a value at once, since it may come during the waits below,
    // where nobody would handle it yet. Any failure gives 'client gone', not just the client's
    // death.
    const outcome = upload(file).catch(() => 'client gone');
    await delay(randomInt(200, 600));
    await happen();
    if ((await outcome) === 'client gone') await upload(file);
    expect(await digestInDrive(file)).toBe(digestOf(file));
    // Sending the whole file twice would take at least 2 sizes, so staying below 1.9 shows that
    // the transfer went on from where it was.
    expect(relay.passed - before).toBeLessThan(1.9 * size);
  });

  it('a download goes on and ends with the right content', async () => {
    const file = makeFile();
    // This goes straight to the service, past the relay, so the preparation is neither slowed nor
    // counted in `relay.passed`.
    await upload(file, port);
    const before = relay.passed;
    const target = join(folder, 'fetched', nameOf(file));
    const outcome = download(file).catch(() => 'client gone');
    await delay(randomInt(300, 600));
    await happen();
    // It may have died between the file's last step and its report.
    if ((await outcome) === 'client gone' && !existsSync(target)) await download(file);
    expect(digestOf(target)).toBe(digestOf(file));
    // The file with this ending beside the target belongs to an unfinished download and has to be
    // gone after the last step.
    expect(existsSync(`${target}.zvdl`)).toBe(false);
    expect(relay.passed - before).toBeLessThan(2.5 * size);
  });
});

describe('when the disk is full', () => {
  it('an upload fails, no file appears, and it goes on when there is room', async () => {
    const file = makeFile();
    await stop(service);
    // The limit is set when the process starts, so filling the disk and making room again each
    // take a restart.
    await startService(fullAfter());
    await expect(upload(file, port)).rejects.toThrow(/^400004 /);
    await stop(service);
    await startService();
    expect(await digestInDrive(file)).toBeUndefined();
    await upload(file, port);
    expect(await digestInDrive(file)).toBe(digestOf(file));
  });

  it('a download fails with its code, and goes on when there is room', async () => {
    const file = makeFile();
    await upload(file, port);
    await stop(client!);
    // Started here by hand, because `ask` would otherwise start a client without a limit.
    startClient(fullAfter());
    await expect(download(file)).rejects.toThrow(/^30302 /);
    const target = join(folder, 'fetched', nameOf(file));
    expect(existsSync(target)).toBe(false);
    await stop(client!);
    await download(file);
    expect(digestOf(target)).toBe(digestOf(file));
  });
});

async function startService(largestFile?: number): Promise<void> {
  const environment = {
    ...process.env,
    ZYVO_SERVICE: `http://127.0.0.1:${port}`,
    ZYVO_SERVICE_DATA: join(folder, 'service'),
  };
  const [program, ...args] = limited(largestFile, programPath('service'));
  // Under a limit, failing writes are what the test wants, so the complaints about them are
  // dropped.
  const complaints = largestFile === undefined ? 'inherit' : 'ignore';
  service = spawn(program, args, { env: environment, stdio: ['ignore', 'ignore', complaints] });
  // A spawned process doesn't listen yet. Asking every 50 ms, for a minute at most, keeps the
  // first command from being refused.
  await vi.waitUntil(answers, { timeout: 60_000, interval: 50 });
}

function startClient(largestFile?: number): void {
  const [program, ...args] = limited(largestFile, programPath('client'));
  client = spawn(program, args, {
    env: { ...process.env, ZYVO_DATA: join(folder, 'client') },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
}

/** Files that would grow beyond the limit can't be written further, as on a full disk. */
function limited(largestFile: number | undefined, ...args: string[]): string[] {
  if (largestFile === undefined) return [process.execPath, ...args];
  // With XFSZ ignored, a write beyond the limit fails with an error instead of killing the
  // process. `ulimit -f` counts in KiB, so 10240 allows files of 10 MiB. `exec` puts the program
  // in the shell's place, so that signals and the IPC channel reach the program itself; `$0` is
  // the path of Node.
  const script = `trap '' XFSZ; ulimit -f ${largestFile}; exec "$0" "$@"`;
  return ['bash', '-c', script, process.execPath, ...args];
}

function answers(): Promise<boolean> {
  return new Promise((resolve) => {
    // A response of any status counts as an answer. An error gives false rather than a rejection,
    // so that the polling goes on.
    get({ host: '127.0.0.1', port }, (response) => {
      response.resume();
      resolve(true);
    }).on('error', () => resolve(false));
  });
}

function stop(program: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    // Listens before the kill, and needs a program that still runs: one that has already ended
    // emits no second exit, and the promise would stay open.
    program.once('exit', () => resolve());
    program.kill('SIGKILL');
  });
}

/** Rejects with code and text of a failure, and when the client dies. */
function ask(task: Omit<ClientTask, 'uin'>): Promise<TaskReport> {
  // The next message is taken as the report of this task, so tasks have to be asked one after
  // another.
  if (!client?.connected) startClient();
  const asked = client!;
  return new Promise((resolve, reject) => {
    const ended = () => reject(new Error('The client ended'));
    asked.once('exit', ended);
    asked.once('message', (report: TaskReport) => {
      asked.off('exit', ended);
      if (report.failure) reject(new Error(report.failure));
      else resolve(report);
    });
    asked.send({ ...task, uin: user.tickets.uin }, (error) => error && ended());
  });
}

async function upload(path: string, through = relayPort): Promise<void> {
  // The client hashes the file first: the list goes into the upload task, and its last entry is
  // what the service gets as `file_sha`.
  const { results } = await ask({ type: 'hash', wishes: [{ path, blockSize }] });
  const answer = await user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: nameOf(path),
    file_size: size,
    file_sha: results[0].at(-1),
  });
  const info = {
    checkKey: answer.check_key!,
    fileSha1: results[0],
    serverIp: '127.0.0.1',
    serverPort: through,
    channelCount: 4,
    extChannelCount: 1,
    blockSize,
  };
  await ask({ type: 'upload', wishes: [{ path, info }] });
}

async function download(path: string): Promise<void> {
  const { file_list: [item] = [] } = await user.command('DiskFileBatchDownload', {
    file_list: [{ file_id: (await find(path))!.file_id }],
  });
  const url = new URL(item.download_url!);
  // The service's link names its own port; with this one the download passes through the relay.
  url.port = String(relayPort);
  const info = {
    filename: nameOf(path),
    fileSize: item.file_size!,
    fileSha1: item.file_sha!,
    downloadUrl: url.href,
    downloadIp: '127.0.0.1',
    speedLimit: 204_800,
    highPrority: true,
    channelCount: 3,
    blockSize,
    cookie: { Cookie: `${item.cookie_name}=${item.cookie_value}` },
  };
  await ask({ type: 'download', wishes: [{ folder: join(folder, 'fetched'), info }] });
}

async function find(path: string) {
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  return listing.file_list!.find(({ filename }) => filename === nameOf(path));
}

async function digestInDrive(path: string): Promise<string | undefined> {
  return (await find(path))?.file_sha;
}

function makeFile(): string {
  // A new name for each file keeps tests apart that share one account and one folder.
  fileCount += 1;
  const path = join(folder, `file${fileCount}`);
  writeFileSync(path, randomBytes(size));
  return path;
}

function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

function digestOf(path: string): string {
  return createHash('sha1').update(readFileSync(path)).digest('hex');
}
