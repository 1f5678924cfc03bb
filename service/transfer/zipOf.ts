import { createReadStream, type ReadStream } from 'node:fs';
import type { Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import { may } from '../commands/access';
import type { Actor } from '../commands/command';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { freeFolderName, freeName } from '../store/names';
import type { BlobStore } from './blobStore';

/** An archive of the items that the caller can still read, made while it is read. Destroying it closes all. */
export function zipOf(
  actor: Actor,
  blobs: BlobStore,
  chosen: { folders: string[]; files: string[] },
): Readable {
  const { store } = actor;
  const isThere = (item: Folder | DriveFile) => item.recycled === null && may(actor, 'read', item);
  const archive = new ZipFile();
  const output = archive.outputStream as Readable;
  const fail = (error: Error) => output.destroy(error);
  let reading: ReadStream | undefined;
  archive.on('error', fail);
  output.on('close', () => reading?.destroy());

  // Stored, not squeezed: most large files are squeezed already, and the archive comes faster.
  const addFile = ({ sha, size, modified }: DriveFile, path: string) => {
    const options = { size, mtime: new Date(modified), mode: 0o100644, compress: false };
    archive.addReadStreamLazy(path, options, (take) => {
      if (output.destroyed) return;
      reading = createReadStream(blobs.path(sha)).on('error', fail);
      take(null, reading);
    });
  };

  const addItems = (folders: Folder[], files: DriveFile[], place: string) => {
    const pathOf = pathsIn(place);
    for (const folder of folders.filter(isThere)) {
      const path = `${pathOf(folder.name, freeFolderName)}/`;
      archive.addEmptyDirectory(path, { mtime: new Date(folder.modified) });
      addItems(store.folders.list(folder.id), store.files.list(folder.id), path);
    }
    for (const file of files.filter(isThere)) addFile(file, pathOf(file.name, freeName));
  };

  addItems(
    [...new Set(chosen.folders)].flatMap((key) => store.folders.byKey(key) ?? []),
    [...new Set(chosen.files)].flatMap((key) => store.files.byKey(key) ?? []),
    '',
  );
  archive.end();
  return output;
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
