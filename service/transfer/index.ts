/**
 * The roads of files.
 *
 * - An upload is announced by `DiskFileUpload`, which answers a `check_key`.
 *   `POST /upload?check_key&uin&offset` takes one block of at most 1 MiB, in any order, and answers
 *   `processed`: the bytes stored from the start on without a gap. An empty block only asks. With the last
 *   one the SHA-1 of the whole file is checked, and it comes into its folder.
 * - What the user gives to upload has one `upload_id` for good: announced again by it, a file goes on, or is
 *   the one that it has become (`identify.ts`).
 * - What replaces a file names it and the contents that the user knows of it (`replaced_file`). Where
 *   another content has come meanwhile both are kept, and the last answer says which file it became.
 * - A file of at most 128 KiB needs nothing but its announcement. Its content goes ahead by
 *   `POST /contents?sizes`, many in one go, and waits a minute (`ContentsAhead`), or comes along as
 *   `file_data`. No commit waits for a content to reach the disk.
 * - A download address is signed, holds for an hour and wants the cookie that comes with it.
 * - A file's date travels with it, both ways, and `timeTaken` of `protocol/dates.ts` reads on both sides
 *   when a picture was taken.
 */
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { ServiceCore, ServicePart } from '../part';
import { FORGOTTEN_AT_ONCE } from '../store/uploads';
import { transferCommands } from './commands';
import { ContentsAhead } from './contentsAhead';
import { lackedDiskRoomLately } from './diskRoom';
import { DownloadRoad } from './downloadRoad';
import { EnclosedContents } from './enclosedContents';
import { PackageRoad } from './packageRoad';
import { ThumbnailRoad } from './thumbnailRoad';
import { Thumbnails } from './thumbnails';
import { UploadRoad } from './uploadRoad';

/** Milliseconds between two parts of the sweep, so that nobody is slowed down by it. */
const REST_OF_SWEEP = 20;

/** File contents: how they come in, where they lie, and how they go out. */
export function startTransfer(core: ServiceCore): ServicePart & { uploads: UploadRoad } {
  const { store, keys, blobs, dataFolder } = core;
  const thumbnails = new Thumbnails(join(dataFolder, 'thumbnails'), blobs, core.readers);
  const uploads = new UploadRoad(core, blobs);
  const ahead = new ContentsAhead(core);
  const enclosed = new EnclosedContents(store, blobs, ahead);
  const downloads = new DownloadRoad(keys, blobs);
  const packages = new PackageRoad(core, blobs);
  const thumbs = new ThumbnailRoad(core, blobs, thumbnails);

  const removeContent = (sha: string) => {
    blobs.remove(sha);
    thumbnails.remove(sha);
  };
  // A crash between a change of the blob folder and its commit leaves contents that no row names.
  const removeStrays = async () => {
    for await (const sha of blobs.list()) {
      if (!store.uploads.isKnownContent(sha)) removeContent(sha);
    }
  };
  const removeUnused = async () => {
    isSweepAsked = false;
    uploads.tidy();
    let after = '';
    while (!isClosed) {
      const { unused, last } = store.transaction(() => store.uploads.forgetUnusedContents(after));
      // In the same turn: later somebody might have brought the same content again.
      unused.forEach(removeContent);
      if (last === undefined) return;
      after = last;
      await delay(REST_OF_SWEEP);
    }
  };
  let isClosed = false;
  let sweeping = Promise.resolve();
  const sweep = (remove: () => Promise<void>) => {
    const removeWhileOpen = () => (isClosed ? undefined : remove());
    sweeping = sweeping.then(removeWhileOpen).catch((error: Error) => {
      core.log(`Contents that nobody needs can't be removed: ${error.message}`);
    });
  };
  sweep(removeStrays);
  let isSweepAsked = false;
  const askForSweep = () => {
    if (!isSweepAsked) sweep(removeUnused);
    isSweepAsked = true;
  };
  store.recycleBin.whenFreed(() => {
    // It goes through all contents, which is not worth it for each small deletion.
    if (lackedDiskRoomLately()) askForSweep();
  });

  /** Contents of note pictures that are gone. */
  const left = new Set<string>();
  const removeLeft = async () => {
    while (left.size > 0 && !isClosed) {
      const next = [...left].slice(0, FORGOTTEN_AT_ONCE);
      next.forEach((sha) => left.delete(sha));
      store.transaction(() => store.uploads.forgetUnused(next)).forEach(removeContent);
      await delay(REST_OF_SWEEP);
    }
  };
  store.notePictures.whenRemoved((sha) => {
    // Behind the commit, but before anybody is told of it. What fails is left to the sweep.
    if (left.size === 0) queueMicrotask(() => void removeLeft().catch(() => left.clear()));
    left.add(sha);
  });

  return {
    uploads,
    commands: transferCommands(keys, blobs, enclosed, uploads, packages),
    preparations: { DiskFileUpload: (request, uin) => enclosed.bring(request, uin) },

    roads: {
      '/upload': uploads.handle.bind(uploads),
      '/contents': ahead.handle.bind(ahead),
      '/download': downloads.handle.bind(downloads),
      '/play': downloads.handle.bind(downloads),
      '/package': packages.handle.bind(packages),
      '/thumb/**': thumbs.handle.bind(thumbs),
    },

    tidy() {
      store.transaction(() => store.uploads.removeEnded());
      askForSweep();
      packages.tidy();
    },

    async close() {
      isClosed = true;
      ahead.close();
      await Promise.all([uploads.close(), sweeping]);
    },
  };
}
