import { randomBytes, timingSafeEqual, type ScryptOptions } from 'node:crypto';
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { Asker } from '../asker';
import { FairTurns } from '../fairTurns';

const KEY_LENGTH = 32;
const cost = { N: 2 ** 15, r: 8, p: 1 };

/** The usual threads for such work read and write the files as well, and guesses would hold them up. */
const judge = `
  const { parentPort } = require('node:worker_threads');
  const { scryptSync } = require('node:crypto');
  parentPort.on('message', (values) => parentPort.postMessage(scryptSync(...values)));
`;
const idleJudges: Worker[] = [];
const turns = new FairTurns(3);

/** A salted slow hash with its parameters. */
export async function hashPassword(password: string, asker: Asker): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(asker, password, salt, cost);
  return [
    'scrypt',
    cost.N,
    cost.r,
    cost.p,
    salt.toString('hex'),
    Buffer.from(key).toString('hex'),
  ].join('$');
}

/** Takes the same time for a missing hash, so that nobody learns which accounts there are. */
export async function passwordMatches(
  password: string,
  hash: string | null | undefined,
  asker: Asker,
): Promise<boolean> {
  if (!hash) {
    await derive(asker, password, randomBytes(16), cost);
    return false;
  }
  const [, n, r, p, salt, key] = hash.split('$');
  const expected = Buffer.from(key, 'hex');
  const found = await derive(asker, password, Buffer.from(salt, 'hex'), {
    N: Number(n),
    r: Number(r),
    p: Number(p),
  });
  return timingSafeEqual(found, expected);
}

function derive(
  asker: Asker,
  password: string,
  salt: Buffer,
  options: ScryptOptions,
): Promise<Uint8Array> {
  const settings = { ...options, maxmem: 128 * 1024 * 1024 };
  return turns.run(asker, async () => {
    const thread = idleJudges.pop() ?? new Worker(judge, { eval: true });
    thread.ref();
    thread.postMessage([password.normalize('NFKC'), salt, KEY_LENGTH, settings]);
    const [key] = (await once(thread, 'message')) as [Uint8Array];
    thread.unref();
    idleJudges.push(thread);
    return key;
  });
}
