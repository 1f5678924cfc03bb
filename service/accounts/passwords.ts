import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto';

const KEY_LENGTH = 32;
const cost = { N: 2 ** 15, r: 8, p: 1 };

/** A salted slow hash with its parameters; the work is done off the main thread. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, cost);
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('hex'), key.toString('hex')].join('$');
}

/** Takes the same time for a missing hash, so that nobody learns which accounts there are. */
export async function passwordMatches(
  password: string,
  hash: string | null | undefined,
): Promise<boolean> {
  if (!hash) {
    await derive(password, randomBytes(16), cost);
    return false;
  }
  const [, n, r, p, salt, key] = hash.split('$');
  const expected = Buffer.from(key, 'hex');
  const found = await derive(password, Buffer.from(salt, 'hex'), {
    N: Number(n),
    r: Number(r),
    p: Number(p),
  });
  return timingSafeEqual(found, expected);
}

function derive(password: string, salt: Buffer, options: ScryptOptions): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const settings = { ...options, maxmem: 128 * 1024 * 1024 };
    scrypt(password.normalize('NFKC'), salt, KEY_LENGTH, settings, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });
}
