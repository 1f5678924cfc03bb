/*
 * Runs `FileUpload` on a fake clock against a simulated service, to see how long an upload takes
 * and how many requests it gives up. `lineTo` works out when each answer would come, and a request
 * whose answer takes longer than its patience fails with `Silence`. The pool is a real one whose
 * `take` hands out the simulated connection. `sendOver` lets an hour pass and answers the time
 * that the upload needed.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ByteRanges } from '@base/byteRanges';
import { Silence } from '@base/http';
import { ConnectionPool } from '../transfer';
import type { Request } from '../transfer/httpConnection';
import { FileUpload } from './fileUpload';
import { Portions } from './portions';

const [SECOND, MINUTE] = [1000, 60_000];
const MIB = 1 << 20;
/** Bytes a millisecond in which the service checks the whole file. */
const CHECKED = 35_000;

interface Line {
  /** Bytes a second. */
  rate: number;
  /** Milliseconds before each answer. */
  pause?: number;
  /**
   * Requests are counted from 1 over the whole line, repeated ones included.
   */
  isLost?: (request: number) => boolean;
}

/**
 * A line to a service that lacks only the end of a file. It takes one request after the other, of which
 * nothing is seen before the answer: the system, or a proxy, has taken them at once.
 */
function lineTo(size: number, missing: number, { rate, pause = 0, isLost = () => false }: Line) {
  // The service starts with everything but the last `missing` bytes, or with nothing when the
  // whole file is missing.
  const stored = new ByteRanges(missing < size ? [[0, size - missing]] : []);
  let [requests, cuts, freeAt, checkedAt] = [0, 0, 0, 0];
  const answerAt = ({ path, body }: Request) => {
    const offset = Number(/offset=(\d+)/.exec(path)![1]);
    // A request starts when the line is free: 1 MiB at 4096 bytes a second keeps it busy for 256
    // seconds.
    freeAt = Math.max(freeAt, performance.now()) + (body!.length * SECOND) / rate;
    stored.add(offset, offset + body!.length);
    // Set once, when the last gap closes, so a repeated request waits for the same check and
    // doesn't start another.
    if (stored.prefix === size) checkedAt ||= freeAt + size / CHECKED;
    return Math.max(freeAt, checkedAt) + pause;
  };
  const send = (request: Request, take: (part: Buffer) => void) =>
    new Promise<{ status: number }>((resolve, reject) => {
      const patience = request.patience!;
      // A lost request never reaches `answerAt`: its bytes are not stored and take no time on the
      // line. One that merely runs out of patience has stored its bytes all the same.
      const time = isLost((requests += 1)) ? Infinity : answerAt(request) - performance.now();
      const answer = () => {
        if (time > patience) {
          cuts += 1;
          return reject(new Silence());
        }
        // The service tells how far the file is complete from its beginning, not what this request
        // brought.
        take(Buffer.from(JSON.stringify({ processed: stored.prefix, retcode: 0, retmsg: '' })));
        resolve({ status: 200 });
      };
      setTimeout(answer, Math.min(time, patience));
    });
  const connection = { send, close: () => {} };
  // A function, because the count still changes after the line is made.
  return { pool: poolOf(async () => connection), cuts: () => cuts };
}

function poolOf(take: () => Promise<object>): ConnectionPool {
  return Object.assign(new ConnectionPool(), { take: take as ConnectionPool['take'] });
}

function uploadOver(pool: ConnectionPool, size: number, portions = new Portions()): FileUpload {
  const folder = mkdtempSync(join(tmpdir(), 'upload-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'file');
  writeFileSync(path, '');
  // Gives the file its length without writing contents, which matters for one of 10,000 MiB.
  truncateSync(path, size);
  const server = { isSecure: false, host: 'drive', port: 80 };
  // With one channel and no extra ones the requests follow each other, as the line expects.
  const order = { uin: 1, path, checkKey: 'key', server, channels: 1, extraChannels: 0 };
  return new FileUpload({ ...order, blockSize: MIB }, pool, portions);
}

/** Sends a file of which so much is missing, and answers the milliseconds that it took. */
async function sendOver(line: ReturnType<typeof lineTo>, size: number, portions: Portions) {
  const upload = uploadOver(line.pool, size, portions);
  const start = performance.now();
  // Stays infinite when the upload doesn't end within the hour, so that every upper bound fails.
  let end = Infinity;
  void upload.run().then(() => (end = performance.now()));
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  return end - start;
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

it('tells a dead line from a slow one, and from a service that checks the whole file', async () => {
  const [size, missing, rate] = [10_000 * MIB, 2 * MIB, 4096];
  const line = lineTo(size, missing, { rate, isLost: (request) => request === 2 });
  const time = await sendOver(line, size, new Portions());
  // The missing 2 MiB take 512 seconds and the check of 10,000 MiB about 300; 61 seconds remain
  // for all else, the lost request included.
  expect(time).toBeLessThan((missing / rate) * SECOND + size / CHECKED + MINUTE + SECOND);
  // The lost request, and the first one that waited for the check.
  expect(line.cuts()).toBe(2);
});

// Sizes are in MiB: the file, then a quick one sent before it, or 0 for none. The last number
// bounds the requests.
it.each([
  ['a small file', 1, 0, 5],
  ['a large file', 20, 0, 26],
  ['a large file after a quick one', 20, 1, 30],
])('sends %s to a slow service in few requests', async (_name, size, quick, requests) => {
  const portions = new Portions();
  const pause = 8 * SECOND;
  const rate = 100 * MIB;
  // Both uploads share the same `Portions`, so what the quick one leaves there meets the slow
  // service.
  if (quick) await sendOver(lineTo(quick * MIB, quick * MIB, { rate }), quick * MIB, portions);
  const line = lineTo(size * MIB, size * MIB, { rate, pause });
  // Each answer takes at least the pause of eight seconds, so the time bounds the requests: under
  // 5 × 8 = 40 seconds there is room for four in a row.
  expect(await sendOver(line, size * MIB, portions)).toBeLessThan(requests * pause);
  expect(line.cuts()).toBe(0);
});

it('sends nothing any more when it was stopped while its connection came about', async () => {
  const connection = { send: vi.fn(), close: vi.fn() };
  // Stops the upload while it waits for the pool; `upload` is set by then, since `take` is first
  // called in `run`.
  const take = async () => (upload.stop(), connection);
  const upload = uploadOver(poolOf(take), 10);
  await expect(upload.run()).rejects.toThrow();
  // The connection that came too late must still be closed, once, or it would stay open without an
  // owner.
  expect([connection.send.mock.calls.length, connection.close.mock.calls.length]).toEqual([0, 1]);
});
