import { createPublicKey, verify } from 'node:crypto';

/** What a feed offers: the newest archive of the client for one kind of system. */
export interface UpdateInfo {
  version: string;
  /** File name of the archive, beside the feed file. */
  path: string;
  size: number;
  /** SHA-512 of the archive, in base64. */
  sha512: string;
  /** Ed25519 signature of that digest's bytes, in base64. */
  signature: string;
  /** The lowest Node.js of its line that runs it, for who installs it anew. */
  node?: string;
}

/** The kind of system that an archive runs on, for example "linux-x64". */
export const thisSystem = `${process.platform}-${process.arch}`;

export function feedFileName(system = thisSystem): string {
  return `latest-${system}.yml`;
}

export async function parseFeed(text: string): Promise<UpdateInfo> {
  const { load } = await import('js-yaml');
  const { version, path, size, sha512, signature } = (load(text) ?? {}) as Record<string, unknown>;
  const isFileName = typeof path === 'string' && /^[\w][\w.-]*$/.test(path);
  if (!isFileName || !version || !Number.isSafeInteger(size) || !sha512) {
    throw new Error('The feed file states no version with its archive');
  }
  return {
    version: String(version),
    path,
    size: Number(size),
    sha512: String(sha512),
    signature: String(signature ?? ''),
  };
}

/** `publicKey` is the key's SPKI form in base64. */
export function isSigned({ sha512, signature }: UpdateInfo, publicKey: string): boolean {
  const key = createPublicKey({
    key: Buffer.from(publicKey, 'base64'),
    format: 'der',
    type: 'spki',
  });
  return verify(null, Buffer.from(sha512, 'base64'), key, Buffer.from(signature, 'base64'));
}
