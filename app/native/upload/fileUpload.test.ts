import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ByteRanges } from '@base/byteRanges';
import { Silence } from '@base/http';
import type { ConnectionPool } from '../transfer';
import type { Request } from '../transfer/httpConnection';
import { FileUpload } from './fileUpload';
import { Portions } from './portions';

const [SECOND, MINUTE] = [1000, 60_000];
const CHECK = 5 * MINUTE;
const MIB = 1 << 20;
const MISSING = 2 * MIB;

/**
 * A line to a service that lacks only the end of a file. It takes so many bytes a second, one request after
 * the other, of which nothing is seen before the answer: the system, or a proxy, has taken them at once.
 */
function slowLine(rate: number, size: number, isLost: (request: number) => boolean) {
  const stored = new ByteRanges([[0, size - MISSING]]);
  let [requests, cuts, freeAt, checkedAt] = [0, 0, 0, 0];
  const answerAt = ({ path, body }: Request) => {
    const offset = Number(/offset=(\d+)/.exec(path)![1]);
    freeAt = Math.max(freeAt, performance.now()) + (body!.length * SECOND) / rate;
    stored.add(offset, offset + body!.length);
    if (stored.prefix === size) checkedAt ||= freeAt + CHECK;
    return Math.max(freeAt, checkedAt);
  };
  const send = (request: Request, take: (part: Buffer) => void) =>
    new Promise<{ status: number }>((resolve, reject) => {
      const patience = request.patience!;
      const time = isLost((requests += 1)) ? Infinity : answerAt(request) - performance.now();
      const answer = () => {
        if (time > patience) {
          cuts += 1;
          return reject(new Silence());
        }
        take(Buffer.from(JSON.stringify({ processed: stored.prefix, retcode: 0, retmsg: '' })));
        resolve({ status: 200 });
      };
      setTimeout(answer, Math.min(time, patience));
    });
  const connection = { send, close: () => {} };
  const pool = { take: async () => connection, giveBack: () => {} };
  return { pool: pool as unknown as ConnectionPool, cuts: () => cuts };
}

it('tells a dead line from a slow one, and from a service that checks the whole file', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const folder = mkdtempSync(join(tmpdir(), 'upload-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'file');
  const size = 10_000 * MIB;
  writeFileSync(path, '');
  truncateSync(path, size);

  const line = slowLine(4096, size, (request) => request === 2);
  const server = { isSecure: false, host: 'drive', port: 80 };
  const order = { uin: 1, path, checkKey: 'key', server, channels: 1, extraChannels: 0 };
  const upload = new FileUpload({ ...order, blockSize: MIB }, line.pool, new Portions());
  let hasEnded = false;
  void upload.run().then(() => (hasEnded = true));
  const sending = (MISSING / 4096) * SECOND;
  await vi.advanceTimersByTimeAsync(sending + CHECK + MINUTE + SECOND);
  expect(hasEnded).toBe(true);
  // The lost request, and the first one that waited for the check.
  expect(line.cuts()).toBe(2);
});
