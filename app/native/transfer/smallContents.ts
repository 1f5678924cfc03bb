import { createHash } from 'node:crypto';
import { open, stat } from 'node:fs/promises';
import { fingerprint, type SmallFile } from '@base/digest';

/** Bytes. What has no room is read once more. */
const MOST_KEPT = 8 << 20;
/** Milliseconds after the latest reading: by then nobody comes for what is left. */
const LONGEST_KEPT = 60_000;

/** Bytes: on a slow line the first files needn't wait for all. */
const MOST_AT_ONCE = 512 << 10;
/** Milliseconds after a failure, in which the contents go along with their announcements. */
const REST = 60_000;

interface Kept extends SmallFile {
  /** Whether the service has it by now. */
  isThere?: Promise<boolean>;
}

type Road = (contents: Uint8Array[]) => Promise<unknown>;

const kept = new Map<string, Kept>();
let road: Road | undefined;
let restsUntil = 0;
/** One after the other. */
let lastSent: Promise<unknown> = Promise.resolve();
let size = 0;
let end: NodeJS.Timeout | undefined;

/**
 * The contents of small files that were read ahead. Such a content travels with its pre-upload, which
 * is then all that there is to do for it.
 */
export const smallContents = {
  /** By which contents go ahead of their announcements. */
  setRoad(newRoad: Road): void {
    road = newRoad;
  },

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

  /** Many in one go, so that no announcement waits for its content to reach the service's disk. */
  sendAhead(paths: string[]): void {
    const files = paths.flatMap((path) => kept.get(path) ?? []).filter((file) => !file.isThere);
    while (road && files.length > 1 && performance.now() > restsUntil) {
      let length = 0;
      const end = files.findIndex(({ size }) => (length += size) > MOST_AT_ONCE);
      const part = files.splice(0, end < 0 ? files.length : Math.max(end, 1));
      const isThere = lastSent.then(() => send(part));
      for (const file of part) file.isThere = isThere;
      lastSent = isThere;
    }
  },

  /**
   * In Base64, or empty when the service has it already. Nothing when the file is another than the one
   * with this digest.
   */
  async take(path: string, sha1: string, length: number): Promise<string | undefined> {
    const file = drop(path);
    const isKnown = file?.sha1 === sha1 && fingerprint(await stat(path)) === file.fingerprint;
    if (isKnown && (await file.isThere)) return '';
    if (isKnown) return Buffer.from(file.content.buffer).toString('base64');
    return readAsHashed(path, sha1, length);
  },
};

async function send(files: Kept[]): Promise<boolean> {
  if (performance.now() < restsUntil) return false;
  try {
    await road!(files.map(({ content }) => content));
    return true;
  } catch {
    restsUntil = performance.now() + REST;
    return false;
  }
}

function drop(path: string): Kept | undefined {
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
