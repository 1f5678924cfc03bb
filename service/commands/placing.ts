/*
 * Decides where a folder may go and under which names items arrive there. The check refuses by
 * throwing; the name helpers only compute a free name from what the parent holds and change
 * nothing.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import { freeFolderName, freeName } from '../store/names';
import type { Actor } from './command';
import { checkDepth } from './folders';

/** Refuses a folder that can't go into the target: a top folder, one above it, or one too high. */
export function checkPlace(actor: Actor, folder: Folder, target: Folder): void {
  const { folders } = actor.store;
  // A folder that was itself deleted into the bin has no parent either, so it is refused here too.
  if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
  const isAbove = folders.path(target).some(({ id }) => id === folder.id);
  if (isAbove) throw new Refusal(resultCodes.folderIntoItself);
  checkDepth(actor, target, folders.height(folder.id));
}

export function freeFolderNameIn({ store }: Actor, parent: Folder, name: string): string {
  // Only folders are asked, so a file of the same name doesn't make the name taken.
  return freeFolderName(name, (wanted) => Boolean(store.folders.inFolder(parent.id, wanted)));
}

export function freeFileNameIn({ store }: Actor, parent: Folder, name: string): string {
  return freeName(name, (wanted) => Boolean(store.files.inFolder(parent.id, wanted)));
}
