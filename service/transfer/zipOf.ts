import { createReadStream, type ReadStream } from 'node:fs';
import type { Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import type { Asker } from '../asker';
import { may, mayStillRead } from '../commands/access';
import type { Actor } from '../commands/command';
import { inTurns, PART_LENGTH, readInTurns } from '../commands/longAnswer';
import { FairTurns } from '../fairTurns';
import { HttpError } from '../http/bodies';
import { HeldMemory } from '../http/heldMemory';
import type { Store } from '../store';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { freeFolderName, freeName } from '../store/names';
import type { BlobStore, Held } from './blobStore';

/** While their items are looked up. */
const turns = new FairTurns(3);
/** What all archives on their way keep in memory, about so much for each entry until the last is sent. */
const held = new HeldMemory(512 * 1024 ** 2);
const ENTRY_SIZE = 1024;

/**
 * An archive of the items that the caller can still read, made while it is read. It breaks off where they
 * are put out meanwhile. Destroying it closes all.
 */
export function zipOf(
  asker: Asker,
  actor: Actor,
  blobs: BlobStore,
  chosen: { folders: string[]; files: string[] },
): Readable {
  const isThere = (item: Folder | DriveFile) => item.recycled === null && may(actor, 'read', item);
  const archive = new ZipFile();
  dateHeads(archive);
  const output = archive.outputStream as Readable;
  const fail = (error: Error) => output.destroy(error);
  const breakOff = () => fail(new HttpError(403, 'This address no longer holds'));
  const leaving = new AbortController();
  const contents: Held[] = [];
  /** Of those that were put in. */
  let first: Folder | DriveFile | undefined;
  let reading: ReadStream | undefined;
  archive.on('error', fail);
  output.on('close', () => {
    reading?.destroy();
    leaving.abort();
    void inTurns(letGoOf(contents));
  });

  // Stored, not squeezed: most large files are squeezed already, and the archive comes faster.
  const addFile = (file: DriveFile, path: string) => {
    if (output.destroyed) return;
    const { sha, size, modified } = file;
    held.add(output, ENTRY_SIZE);
    const content = blobs.hold(sha);
    contents.push(content);
    const options = { size, ...dated(modified), mode: 0o100644, compress: false };
    archive.addReadStreamLazy(path, options, (take) => {
      if (output.destroyed) return;
      if (!mayStillRead(actor, file)) return breakOff();
      reading = createReadStream(content.path).on('error', fail);
      take(null, reading);
    });
  };

  function* addItems(
    store: Store,
    folders: Iterable<Folder | undefined>,
    files: Iterable<DriveFile | undefined>,
    place: string,
  ): Steps {
    const pathOf = pathsIn(place);
    for (const folder of folders) {
      if (output.destroyed) return;
      yield;
      if (!folder || !isThere(folder)) continue;
      first ??= folder;
      const path = `${pathOf(folder.name, freeFolderName)}/`;
      held.add(output, ENTRY_SIZE);
      archive.addEmptyDirectory(path, dated(folder.modified));
      const sight = actor.rights.sightIn(actor.caller, folder);
      const below = store.folders.list(folder.id, 'none', false, 0, -1, sight);
      yield* addItems(store, below, filesIn(store, folder), path);
    }
    for (const file of files) {
      if (output.destroyed) return;
      yield;
      if (!file || !isThere(file)) continue;
      first ??= file;
      addFile(file, pathOf(file.name, freeName));
    }
  }

  const addAll = () =>
    readInTurns(actor, ({ store }) =>
      addItems(
        store,
        lookUp(chosen.folders, (key) => store.folders.byKey(key)),
        lookUp(chosen.files, (key) => store.files.byKey(key)),
        '',
      ),
    );
  const end = () => {
    // Who was put out while the items were looked up would take the rest of them for all.
    if (first && !may(actor, 'read', first)) breakOff();
    else archive.end();
  };
  turns.run(asker, addAll, leaving.signal).then(end).catch(fail);
  return output;
}

function* letGoOf(contents: Held[]): Steps {
  for (const { letGo } of contents) {
    letGo();
    yield;
  }
}

/** The exact form of a date ends in 2038; the coarse one that every entry has goes on to 2107. */
function dated(time: number) {
  return { mtime: new Date(time), forceDosTimestamp: time / 1000 > 0x7fffffff };
}

interface ZipEntry {
  mtime: Date;
  forceDosTimestamp: boolean;
  getLocalFileHeader(): Buffer;
}

const LENGTH_OF_EXTRAS = 28;

/**
 * The package writes exact dates only into the list at the archive's end. Some programs look for them
 * at the head of each entry, and else take the coarse ones, which mean another moment in each time zone.
 */
function dateHeads(archive: ZipFile): void {
  const { entries } = archive as unknown as { entries: ZipEntry[] };
  entries.push = (entry) => {
    const plainHead = entry.getLocalFileHeader.bind(entry);
    if (!entry.forceDosTimestamp) {
      entry.getLocalFileHeader = () => {
        const date = Buffer.from('UT\x05\0\x01\0\0\0\0', 'latin1');
        date.writeInt32LE(Math.floor(entry.mtime.getTime() / 1000), 5);
        const head = Buffer.concat([plainHead(), date]);
        head.writeUInt16LE(date.length, LENGTH_OF_EXTRAS);
        return head;
      };
    }
    return Array.prototype.push.call(entries, entry);
  };
}

function* lookUp<Item>(keys: string[], find: (key: string) => Item): Generator<Item> {
  for (const key of new Set(keys)) yield find(key);
}

function* filesIn({ files }: Store, folder: Folder): Generator<DriveFile> {
  const count = files.count(folder.id);
  for (let start = 0; start < count; start += PART_LENGTH) {
    yield* files.list(folder.id, 'name', false, start, PART_LENGTH);
  }
}

/**
 * Gives each item of one place a path of its own. A backslash, or a drive's letter at the start of
 * a path, would lead elsewhere where the archive is unpacked.
 */
function pathsIn(place: string): (name: string, free: typeof freeName) => string {
  const taken = new Set<string>();
  return (name, free) => {
    const plain = name.replaceAll('\\', '_');
    const safe = place ? plain : plain.replace(/^([a-z]):/i, '$1_');
    const own = free(safe, (wanted) => taken.has(wanted));
    taken.add(own);
    return place + own;
  };
}
