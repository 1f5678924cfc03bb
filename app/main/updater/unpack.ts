import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Entry } from 'yauzl';

const KIND_OF_FILE = 0o170000;
const LINK = 0o120000;

/** Unpacks a zip archive. One that reaches out of the folder is refused. */
export async function unpack(archive: string, folder: string): Promise<void> {
  const { openPromise } = await import('yauzl');
  const zip = await openPromise(archive);
  try {
    for await (const entry of zip.eachEntry() as AsyncIterable<Entry>) {
      const target = placeIn(folder, entry);
      if (entry.fileName.endsWith('/')) {
        await mkdir(target, { recursive: true });
        continue;
      }
      await mkdir(dirname(target), { recursive: true });
      const mode = modeOf(entry) & 0o111 ? 0o755 : 0o644;
      await pipeline(
        await zip.openReadStreamPromise(entry),
        createWriteStream(target, { mode, flags: 'wx' }),
      );
    }
  } finally {
    zip.close();
  }
}

function placeIn(folder: string, entry: Entry): string {
  const root = resolve(folder);
  const target = resolve(root, entry.fileName);
  const isInside = target === root || target.startsWith(root + sep);
  if (!isInside || (modeOf(entry) & KIND_OF_FILE) === LINK) {
    throw new Error(`The archive reaches out of its folder: ${entry.fileName}`);
  }
  return target;
}

function modeOf(entry: Entry): number {
  return entry.externalFileAttributes >>> 16;
}
