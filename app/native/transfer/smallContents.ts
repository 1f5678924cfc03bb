import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { LARGEST_ENCLOSED_CONTENT } from '@protocol';

/** Far more than are prepared at a time; those that nobody asks for give way. */
const MOST_KEPT = 64;

const offered = new Map<string, { path: string; size: number }>();

/**
 * Small files that were just hashed. Such a content travels with its pre-upload, which is then all
 * that there is to do for it.
 */
export const smallContents = {
  offer(path: string, { sha1, size }: { sha1: string; size: number }): void {
    if (size === 0 || size > LARGEST_ENCLOSED_CONTENT) return;
    offered.set(sha1, { path, size });
    if (offered.size > MOST_KEPT) offered.delete(offered.keys().next().value!);
  },

  /** In Base64; nothing for a content that goes by the data road. */
  async take(sha1: string): Promise<string | undefined> {
    const file = offered.get(sha1);
    offered.delete(sha1);
    return file && readAsHashed(file.path, sha1, file.size).catch(() => undefined);
  },
};

/** Nothing when the file has changed since. */
async function readAsHashed(path: string, sha1: string, size: number) {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(size + 1));
    const content = buffer.subarray(0, bytesRead);
    const isSame = createHash('sha1').update(content).digest('hex') === sha1;
    return isSame ? content.toString('base64') : undefined;
  } finally {
    await file.close();
  }
}
