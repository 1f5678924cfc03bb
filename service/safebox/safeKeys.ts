import {
  constants,
  createPrivateKey,
  createPublicKey,
  generateKeyPair,
  privateDecrypt,
  type KeyObject,
} from 'node:crypto';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { promisify } from 'node:util';

const KEY_BITS = 2048;
const SHORTEST_FILLER = 8;

/**
 * Reads safe keys: the digest of a password, encrypted for this service. Their time is not judged,
 * for a client keeps its key as long as the safebox stays open.
 */
export class SafeKeys {
  private key: Promise<KeyObject> | undefined;

  constructor(private readonly path: string) {}

  async publicKey(): Promise<string> {
    const key = createPublicKey(await this.privateKey());
    return key.export({ type: 'spki', format: 'der' }).toString('base64');
  }

  /** Nothing for a key that is not this user's, whatever is wrong with it. */
  async digestIn(safeKey: string | undefined, uin: number): Promise<string | undefined> {
    const key = await this.privateKey();
    try {
      // Node.js refuses to take this padding off, since its errors could be told apart.
      const padding = constants.RSA_NO_PADDING;
      const block = privateDecrypt({ key, padding }, Buffer.from(safeKey ?? '', 'hex'));
      const record = JSON.parse(unpadded(block)) as { password?: unknown; uin?: unknown };
      const { password } = record;
      const isDigest = typeof password === 'string' && /^[0-9a-f]{40}$/.test(password);
      return isDigest && record.uin === String(uin) ? password : undefined;
    } catch {
      return undefined;
    }
  }

  async close(): Promise<void> {
    await Promise.allSettled([this.key]);
  }

  private privateKey(): Promise<KeyObject> {
    return (this.key ??= readOrMakeKey(this.path).catch((error: unknown) => {
      this.key = undefined;
      throw error;
    }));
  }
}

/** Empty where the padding is wrong, so that it fails in the same place as a wrong text. */
function unpadded(block: Buffer): string {
  const end = block.indexOf(0, 2);
  const isPadded = block[0] === 0 && block[1] === 2 && end >= 2 + SHORTEST_FILLER;
  return isPadded ? block.toString('utf8', end + 1) : '';
}

/** Nothing stored depends on the key, so a lost one is simply made anew. */
async function readOrMakeKey(path: string): Promise<KeyObject> {
  const kept = await readFile(path).then(createPrivateKey, () => undefined);
  if (kept) return kept;
  const { privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: KEY_BITS });
  const text = privateKey.export({ type: 'pkcs8', format: 'pem' });
  await writeFile(`${path}.part`, text, { mode: 0o600, flush: true });
  await rename(`${path}.part`, path);
  return privateKey;
}
