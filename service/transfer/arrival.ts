import { resultCodes, type DiskFileUploadMsgRsp, type ReplacedFile } from '@protocol';
import { checkSpace, may, toldOutsider } from '../commands/access';
import type { Actor } from '../commands/command';
import { checkRoom } from '../commands/room';
import { Refusal } from '../refusal';
import type { Caller, Deed } from '../rights';
import type { DriveFile, MediaDetails } from '../store/files';
import type { Folder } from '../store/folders';
import { TEAM_SPACE } from '../store/teams';
import type { ArrivingFile, Upload } from '../store/uploads';
import { destinationOf, fileToReplace } from './replacing';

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
  const { files, uploads } = actor.store;
  const replaced = fileToReplace(actor, folder, file);
  const made = uploads.putFile(folder, file, replaced);
  const meant = replaced ? undefined : files.byKey(file.replaced?.file_id ?? '');
  const isOutdated =
    meant && (meant.recycled !== null || !file.replaced?.file_sha?.includes(meant.sha));
  if (isOutdated && may(actor, 'read', meant)) files.putBeside(made, meant);
  const action = arrival.action ?? (made.version > 1 ? 'replaced' : 'uploaded');
  const { giver } = arrival;
  actor.rights.record(actor.caller, { action, item: made, batch: file.batch || undefined, giver });
  arrival.alongside?.(made);
  return made;
}

/** What the sender of a file is told of it, who may know it only by the name and folder that it was sent to. */
export function arrivalOf(
  actor: Actor,
  file: DriveFile,
  sent: { name: string; folder: Folder },
): DiskFileUploadMsgRsp {
  const isSeen = file.recycled === null && may(actor, 'read', file);
  return {
    file_id: file.key,
    file_ctime: file.created,
    file_mtime: file.modified,
    file_version: file.version,
    filename: isSeen ? file.name : sent.name,
    pdir_key: (isSeen ? actor.store.folders.byId(file.folder!)! : sent.folder).key,
  };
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
      const replaced = upload.replaced ? (JSON.parse(upload.replaced) as ReplacedFile) : undefined;
      const folderKey = store.folders.byId(upload.folder)?.key;
      const { folder, name } = destinationOf(actor, folderKey, upload.name, replaced);
      checkSpace(actor, folder, upload.size);
      checkRoom(store, folder, 1);
      const file = {
        ...upload,
        name,
        replaced,
        // The key of a file that was to be replaced stays that file's, wherever it has gone.
        key: store.files.byKey(upload.mark) ? undefined : upload.mark,
        uploader: upload.uin,
        replace: upload.replace === 1,
        details: JSON.parse(upload.details) as MediaDetails,
      };
      // Sent twice at once, it comes once.
      const made = store.files.byKey(upload.sender) ?? putFile(actor, folder, file, arrival);
      store.uploads.markFinished(upload, arrivalOf(actor, made, { name: upload.name, folder }));
      return made;
    });
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const space = store.spaces.byId(store.folders.byId(upload.folder)?.space ?? 0);
    const team = space?.kind === TEAM_SPACE ? space.id : undefined;
    return toldOutsider(store, upload.uin, team, error) as Refusal;
  }
}

/** The same for a note's picture, whose key is the upload's mark. It goes into no folder. */
export function endPictureUpload(
  { store }: Pick<Actor, 'store'>,
  upload: Upload,
  md5: string,
): Refusal | undefined {
  const isWanted = store.uploads.remove(upload.check_key);
  if (!isWanted || !store.notePictures.setContent(upload.mark, upload.sha)) {
    return new Refusal(resultCodes.uploadGone);
  }
  store.uploads.addContent(upload.sha, upload.size, md5);
  store.uploads.markFinished(upload);
  return undefined;
}
