import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { Entry, ZipFile } from 'yauzl';

const KIND_OF_FILE = 0o170000;
const LINK = 0o120000;
const AT_ONCE = 16;

/** Unpacks a zip archive. One that reaches out of the folder is refused before anything is written. */
export async function unpack(archive: string, folder: string): Promise<void> {
  const { openPromise } = await import('yauzl');
  const zip = await openPromise(archive, { autoClose: false });
  try {
    const files = new Map<string, Entry>();
    for await (const entry of zip.eachEntry() as AsyncIterable<Entry>) {
      const target = placeIn(folder, entry);
      if (!entry.fileName.endsWith('/')) files.set(target, entry);
    }
    for (const parent of new Set([...files.keys()].map((file) => dirname(file)))) {
      await mkdir(parent, { recursive: true });
    }
    const waiting = files.entries();
    const writers = Array.from({ length: AT_ONCE }, () => writeFiles(zip, waiting));
    // Whoever hears of a failure clears the folder away, so nothing may still be written there.
    await Promise.allSettled(writers);
    await Promise.all(writers);
  } finally {
    zip.close();
  }
}

async function writeFiles(zip: ZipFile, files: Iterable<[string, Entry]>): Promise<void> {
  for (const [target, entry] of files) {
    const mode = modeOf(entry) & 0o111 ? 0o755 : 0o644;
    // Read to its end first: the library throws where nobody can catch it when a reader that waits
    // for its turn is given up, as a full disk would do.
    const content = await buffer(await zip.openReadStreamPromise(entry));
    await writeFile(target, content, { mode, flag: 'wx' });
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
