/*
 * Walks through a zip file with one entry in hand at a time: the next is read only after the
 * visitor's promise has resolved, and a rejection ends the walk.
 */
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { open, type Entry, type Options, type ZipFile } from 'yauzl';

const openFile = promisify<string, Options, ZipFile>(open);

/** Visits the entries in order until `visit` answers false. */
export async function walkArchive(
  path: string,
  visit: (entry: Entry, open: () => Promise<Readable>) => Promise<boolean>,
): Promise<void> {
  // `autoClose` is off because a walk may stop early; the `finally` below closes the file in every
  // case.
  const archive = await openFile(path, { lazyEntries: true, autoClose: false });
  const openEntry = promisify<Entry, Readable>(archive.openReadStream.bind(archive));
  try {
    await new Promise<void>((resolve, reject) => {
      archive.on('error', reject);
      archive.on('end', resolve);
      archive.on('entry', (entry: Entry) => {
        visit(entry, () => openEntry(entry)).then(
          (goesOn) => (goesOn ? archive.readEntry() : resolve()),
          reject,
        );
      });
      // With `lazyEntries` nothing is emitted until an entry is asked for, so this sets the walk
      // going.
      archive.readEntry();
    });
  } finally {
    archive.close();
  }
}
