import { resultCodes } from '@protocol';
import { checkSpace, requireFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import { checkRoom } from '../commands/room';
import { Refusal } from '../refusal';
import type { Caller, Deed } from '../rights';
import type { DriveFile, MediaDetails } from '../store/files';
import type { Folder } from '../store/folders';
import type { ArrivingFile, Upload } from '../store/uploads';

export interface Arrival {
  /** What is recorded, where that is not an upload. */
  action?: Deed['action'];
  /** Whoever brought it in the actor's name. */
  giver?: string;
  /** Runs in the commit that makes the file. A `Refusal` takes the file back. */
  alongside?(file: DriveFile): void;
}

/** Makes a file over stored content, and records that it came. */
export function putFile(
  actor: Actor,
  folder: Folder,
  file: ArrivingFile,
  arrival: Arrival = {},
): DriveFile {
  const replace = file.replace && mayReplace(actor, folder, file.name);
  const made = actor.store.uploads.putFile(folder, { ...file, replace });
  const action = arrival.action ?? (made.version > 1 ? 'replaced' : 'uploaded');
  const { giver } = arrival;
  actor.rights.record(actor.caller, { action, item: made, batch: file.batch || undefined, giver });
  arrival.alongside?.(made);
  return made;
}

export function mayReplace(
  { store, rights, caller }: Actor,
  folder: Folder,
  name: string,
): boolean {
  const taken = store.files.inFolder(folder.id, name);
  return !taken || rights.allowsReplacing(caller, taken);
}

/**
 * The upload's content lies in the blob folder. Right and room are asked for again, for they may have
 * gone since it was announced; the upload is over either way.
 */
export function endUpload(
  { store, rights }: Omit<Actor, 'caller'>,
  upload: Upload,
  md5: string,
  arrival?: Arrival,
): DriveFile | Refusal {
  const actor = { store, rights, caller: JSON.parse(upload.caller) as Caller };
  // Dropped meanwhile, its content may have been swept away already.
  if (!store.uploads.remove(upload.check_key)) return new Refusal(resultCodes.uploadGone);
  store.uploads.addContent(upload.sha, upload.size, md5);
  try {
    return store.transaction(() => {
      const folder = requireFolder(actor, 'add', store.folders.byId(upload.folder)?.key);
      checkSpace(actor, folder, upload.size);
      checkRoom(store, folder, 1);
      store.uploads.markFinished(upload);
      const file = {
        ...upload,
        // The key of a file that was to be replaced stays that file's, wherever it has gone.
        key: store.files.byKey(upload.mark) ? undefined : upload.mark,
        uploader: upload.uin,
        replace: upload.replace === 1,
        details: JSON.parse(upload.details) as MediaDetails,
      };
      return putFile(actor, folder, file, arrival);
    });
  } catch (error) {
    if (error instanceof Refusal) return error;
    throw error;
  }
}

/** The same for a note's picture, whose key is the upload's mark. It goes into no folder. */
export function endPictureUpload(
  { store }: Pick<Actor, 'store'>,
  upload: Upload,
  md5: string,
): Refusal | undefined {
  if (!store.uploads.remove(upload.check_key)) return new Refusal(resultCodes.uploadGone);
  store.uploads.addContent(upload.sha, upload.size, md5);
  store.uploads.markFinished(upload);
  store.notePictures.setContent(upload.mark, upload.sha);
  return undefined;
}
