import { resultCodes, type ReplacedFile } from '@protocol';
import { findFolder, may, requireFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { ArrivingFile } from '../store/uploads';
import type { AccessKeys } from './accessKeys';

/**
 * A file that isn't there yet, or no more, gets a key by what its sender calls it, who may save it again
 * before they have heard of the first time.
 */
export function withKey(
  { store, caller }: Actor,
  keys: AccessKeys,
  replaced: ReplacedFile | undefined,
): ReplacedFile | undefined {
  const called = keyOfNew({ store, caller }, replaced);
  return called ? { ...replaced, file_id: keys.ofUpload([caller.uin, called]) } : replaced;
}

/** What the file will have for a key; nothing for one that is there, or was deleted in the safebox. */
export function keyOfNew(
  { store: { files }, caller }: Pick<Actor, 'store' | 'caller'>,
  replaced: ReplacedFile | undefined,
): string | undefined {
  const { file_id } = replaced ?? {};
  if (!file_id || files.byKey(file_id) || files.isSealed(file_id, caller.uin)) return undefined;
  return file_id;
}

/**
 * Where an upload belongs: to the file that it follows, or else where its sender says. It follows none into
 * the safebox or out of it unknown to the sender, who would go on telling of it where it no longer lies.
 */
export function destinationOf(
  actor: Actor,
  folderKey: string | undefined,
  name: string,
  replaced: ReplacedFile | undefined,
): { folder: Folder; name: string } {
  const { store, rights, caller } = actor;
  const asSent = () => ({ folder: requireFolder(actor, 'add', folderKey), name });
  if (!replaced?.anywhere || !replaced.file_id) return asSent();
  const { safeTokenEnded, otherSpace, fileGone } = resultCodes;
  const own = store.files.byKey(replaced.file_id);
  const followed = own ?? store.files.byKey(replaced.beside ?? '');
  const isInSafebox = followed
    ? rights.refusalCode(caller, 'read', followed) === safeTokenEnded
    : store.files.isSealed(replaced.beside || replaced.file_id, caller.uin);
  // Anywhere else, what has moved into the safebox would lie open.
  if (followed && isInSafebox) rights.check(caller, 'read', followed, fileGone);
  const home = followed && may(actor, 'read', followed) && homeOf(actor, followed);
  // Older clients don't say what they take it for.
  const isExpected = (replaced.in_safebox ?? isInSafebox) === isInSafebox;
  if (home && isExpected) return { folder: home, name: own?.name ?? name };
  if (home && !isInSafebox) throw new Refusal(otherSpace);
  // What was deleted there comes back there.
  if (isInSafebox && !replaced.in_safebox) throw new Refusal(safeTokenEnded);
  return asSent();
}

/**
 * The file whose place the arriving one takes; without any it becomes a file of its own. Asked in the
 * step that replaces it, so of two who do so at once one finds the other's content.
 */
export function fileToReplace(
  actor: Actor,
  folder: Folder,
  { name, sha, replace, replaced }: Pick<ArrivingFile, 'name' | 'sha' | 'replace' | 'replaced'>,
): DriveFile | undefined {
  const { store, rights, caller } = actor;
  if (!replace) return undefined;
  const file = replaced
    ? store.files.byKey(replaced.file_id ?? '')
    : store.files.inFolder(folder.id, name);
  if (!file) return undefined;
  if (file.recycled !== null) return earlierSave(actor, folder, file, sha, replaced);
  if (!rights.allowsReplacing(caller, file)) return undefined;
  if (!replaced) return file;
  const isThere = replaced.anywhere
    ? homeOf(actor, file) !== undefined
    : file.folder === folder.id && file.name === name;
  if (!isThere) return undefined;
  const isKnown = file.sha === sha || replaced.file_sha?.includes(file.sha);
  return isKnown ? file : earlierSave(actor, folder, file, sha, replaced);
}

/** The file that a save of the same sender has become, who didn't hear of that before the next one. */
function earlierSave(
  { store, rights, caller }: Actor,
  folder: Folder,
  meant: DriveFile,
  sha: string,
  replaced: ReplacedFile | undefined,
): DriveFile | undefined {
  if (!replaced?.anywhere) return undefined;
  const sent = [sha, ...(replaced.file_sha?.slice(1) ?? [])];
  return store.files
    .everBeside(meant)
    .find(
      (file) =>
        file.uploader === caller.uin &&
        file.folder === folder.id &&
        sent.includes(file.sha) &&
        rights.allowsReplacing(caller, file),
    );
}

/** The file's folder, unless that is deleted or the caller may put nothing there. */
function homeOf(actor: Actor, { folder: id }: DriveFile): Folder | undefined {
  const { folders } = actor.store;
  const folder = id === null ? undefined : folders.byId(id);
  if (!folder || folders.path(folder)[0].recycled !== null) return undefined;
  return findFolder(actor, 'add', folder.key);
}
