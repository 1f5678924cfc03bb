/*
 * Checks the batch as a whole and then hands two callbacks to changeItems, one for folders and one
 * for files. Both get their target from targetOf, which repeats the checks for each item, because
 * the target can change between steps. A file moves at once, while a folder returns further steps.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Item } from '../rights';
import type { Steps } from '../store/commits';
import type { Folder } from '../store/folders';
import { checkSpace, requireFolder, requireInPlace } from './access';
import { changeItems, type ItemBatch, type ItemResults } from './changes';
import type { Actor } from './command';
import { checkPlace } from './folders';
import { checkRoom } from './room';

/**
 * Moves items into a folder. What goes to another space leaves the recent activity and its picture
 * group, gets new thumbnail keys, and is charged there.
 */
export function moveItems(
  actor: Actor,
  batch: ItemBatch,
  targetKey: string | undefined,
  reach: 'same space' | 'any space' | { from: number },
): Steps<ItemResults> {
  const { store, rights, caller } = actor;
  const count = (batch.dir_list?.length ?? 0) + (batch.file_list?.length ?? 0);
  checkRoom(store, requireFolder(actor, 'add', targetKey), count, 0);

  const targetOf = (item: Item, measure: () => { items: number; bytes: number }): Folder => {
    const target = requireFolder(actor, 'add', targetKey);
    // With a given space of origin, an item from elsewhere is refused even if it already lies in
    // the target's space.
    if (typeof reach === 'object' && item.space !== reach.from) {
      throw new Refusal(resultCodes.otherSpace);
    }
    if (item.space === target.space) return target;
    if (reach === 'same space') throw new Refusal(resultCodes.otherSpace);
    // Measuring waits until here because sizing a tree is needed only for a change of space. A
    // folder with 2 folders and 7 files counts as 10 items but takes one place in the target.
    const { items, bytes } = measure();
    checkRoom(store, target, 1, items);
    if (!store.spaces.shareQuota(item.space, target.space)) checkSpace(actor, target, bytes);
    actor.results?.noteBrought({ key: item.key, space: target.space });
    return target;
  };

  return changeItems(
    actor,
    'remove',
    batch,
    (folder, { pdir_key }) => {
      const target = targetOf(folder, () => {
        const { folders, files, bytes } = store.folders.size(folder.id);
        return { items: 1 + folders + files, bytes };
      });
      checkPlace(actor, folder, target);
      // An item that is already there counts as moved, without a record or a new name.
      if (folder.parent === target.id) return;
      requireInPlace(actor, folder, pdir_key);
      rights.record(caller, { action: 'moved', item: folder, target });
      rights.beforeMove(caller, folder, target);
      return store.trees.move(folder, target, store.folders.freeName(target.id, folder.name));
    },
    (file, { pdir_key }) => {
      const target = targetOf(file, () => ({ items: 1, bytes: file.size }));
      if (file.folder === target.id) return;
      requireInPlace(actor, file, pdir_key);
      rights.record(caller, { action: 'moved', item: file, target });
      rights.beforeMove(caller, file, target);
      store.files.move(file, target, store.files.freeName(target.id, file.name));
    },
  );
}
