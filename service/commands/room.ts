import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { Folder } from '../store/folders';
import { MOST_ITEMS_IN_FOLDER, MOST_ITEMS_IN_SPACE } from './limits';

/**
 * Refuses more items than a folder or its space may hold. `direct` of them come into the folder
 * itself, `made` are new to the space.
 */
export function checkRoom(store: Store, folder: Folder, direct: number, made = direct): void {
  if (made > 0) checkNotOverfull(store, folder, made);
  const items = store.spaces.byId(folder.space)!.items + made;
  // Counting a folder takes time, and none holds more than its space.
  if (items <= MOST_ITEMS_IN_FOLDER) return;
  const inFolder = store.folders.count(folder.id) + store.files.count(folder.id);
  if (inFolder + direct > MOST_ITEMS_IN_FOLDER) throw new Refusal(resultCodes.tooManyItems);
}

/** For a long change that has made its items already: others may have filled the space meanwhile. */
export function checkNotOverfull(store: Store, { space }: Folder, made = 0): void {
  if (store.spaces.byId(space)!.items + made > MOST_ITEMS_IN_SPACE)
    throw new Refusal(resultCodes.tooManyItems);
}
