import { createHash } from 'node:crypto';
import { open, stat } from 'node:fs/promises';
import { fingerprint, type SmallFile } from '@base/digest';

/** Bytes. What has no room is read once more. */
const MOST_KEPT = 8 << 20;
/** Milliseconds after the latest reading: by then nobody comes for what is left. */
const LONGEST_KEPT = 60_000;

const kept = new Map<string, SmallFile>();
let size = 0;
let end: NodeJS.Timeout | undefined;

/**
 * The contents of small files that were read ahead. Such a content travels with its pre-upload, which
 * is then all that there is to do for it.
 */
export const smallContents = {
  keep(path: string, file: SmallFile): void {
    drop(path);
    kept.set(path, file);
    size += file.content.length;
    for (const oldest of kept.keys()) {
      if (size <= MOST_KEPT) break;
      drop(oldest);
    }
    end ??= setTimeout(() => [...kept.keys()].forEach(drop), LONGEST_KEPT).unref();
    end.refresh();
  },

  /** In Base64; nothing when the file is another than the one with this digest. */
  async take(path: string, sha1: string, length: number): Promise<string | undefined> {
    const file = drop(path);
    const isKnown = file?.sha1 === sha1 && fingerprint(await stat(path)) === file.fingerprint;
    if (isKnown) return Buffer.from(file.content.buffer).toString('base64');
    return readAsHashed(path, sha1, length);
  },
};

function drop(path: string): SmallFile | undefined {
  const file = kept.get(path);
  if (kept.delete(path)) size -= file!.content.length;
  return file;
}

async function readAsHashed(path: string, sha1: string, length: number) {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(length + 1));
    const content = buffer.subarray(0, bytesRead);
    const isSame = createHash('sha1').update(content).digest('hex') === sha1;
    return isSame ? content.toString('base64') : undefined;
  } finally {
    await file.close();
  }
}
