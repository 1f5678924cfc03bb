/*
 * Copies folders and files into a folder, which may lie in another space. The whole batch is
 * counted first and refused as a whole if it doesn't fit; then changeItems copies item by item and
 * answers a result for each. A file is copied at once, while a folder grows over several steps as
 * a draft in the recycle bin and is put into the target when complete. Others may change the store
 * between steps, so target, source and draft are looked at again after them.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Item } from '../rights';
import type { Steps } from '../store/commits';
import { ITEMS_OF_STEP, type Folder } from '../store/folders';
import { newKey } from '../store/keys';
import { checkSpace, findFile, findFolder, may, requireFolder, sizer } from './access';
import { changeItems, contentOf, type ItemBatch, type ItemResults } from './changes';
import type { Actor } from './command';
import { checkDepth, checkPlace } from './folders';
import { MOST_COPIED_ITEMS } from './limits';
import { checkNotOverfull, checkRoom } from './room';

/** Copies items into a folder of any space. Folders that the caller can't read stay behind. */
export function* copyItems(
  actor: Actor,
  batch: ItemBatch,
  targetKey: string | undefined,
  action: 'copied' | 'saved',
  /** Told of each item within the commit that puts its copy into the target. */
  copied?: (source: Item, copy: Item) => void,
): Steps<ItemResults> {
  const { store, rights, caller } = actor;
  const deed = { action, batch: batch.batch_id || newKey() };
  // A function, because the target may be moved, deleted or closed to the caller between two
  // steps; a folder object kept from the start wouldn't show that.
  const findTarget = () => requireFolder(actor, 'add', targetKey);
  const tell = (source: Item, copy: Item) => {
    rights.record(caller, { ...deed, item: copy });
    const content = contentOf(store, source);
    actor.results?.noteBrought(copy, { key: source.key, content });
    copied?.(source, copy);
  };
  checkCopyFits(actor, findTarget(), yield* sizeOfCopy(actor, batch));
  // With 'by its steps' an item isn't noted as done when its first transaction ends. It is noted
  // by tell, once the copy is placed, so a repetition doesn't take an unfinished folder for a
  // copied one.
  return yield* changeItems(
    actor,
    'read',
    batch,
    (folder) => copyFolder(actor, folder, findTarget, (copy) => tell(folder, copy)),
    (file) => {
      const target = findTarget();
      checkSpace(actor, target, file.size);
      const name = store.files.freeName(target.id, file.name);
      const copy = store.files.copy(file, target, name, caller.uin);
      checkNotOverfull(store, target);
      tell(file, copy);
    },
    'by its steps',
  );
}

/** `direct` of its items come into the target itself. */
export interface CopySize {
  direct: number;
  items: number;
  bytes: number;
}

/**
 * A key named twice is counted once, as changeItems does it once, and items that can't be found or
 * read count nothing. A folder with 2 folders and 5 files in it adds 1 to direct and 8 to items.
 */
export function* sizeOfCopy(actor: Actor, batch: ItemBatch): Steps<CopySize> {
  const copy = { direct: 0, items: 0, bytes: 0 };
  const sizeBelow = sizer(actor);
  for (const key of new Set(batch.dir_list?.map((item) => item.dir_key))) {
    const folder = findFolder(actor, 'read', key);
    if (!folder) continue;
    const size = sizeBelow(folder);
    copy.direct += 1;
    copy.items += 1 + size.folders + size.files;
    copy.bytes += size.bytes;
    if (copy.items > MOST_COPIED_ITEMS) throw new Refusal(resultCodes.tooManyItems);
    yield;
  }
  for (const key of new Set(batch.file_list?.map((item) => item.file_id))) {
    const file = findFile(actor, 'read', key);
    if (!file) continue;
    copy.direct += 1;
    copy.items += 1;
    copy.bytes += file.size;
    yield;
  }
  return copy;
}

export function checkCopyFits(actor: Actor, target: Folder, copy: CopySize): void {
  checkRoom(actor.store, target, copy.direct, copy.items);
  checkSpace(actor, target, copy.bytes);
}

/** The copy grows out of sight and is put into the target when it is whole. */
function* copyFolder(
  actor: Actor,
  source: Folder,
  findTarget: () => Folder,
  placed: (copy: Folder) => void,
): Steps {
  const { folders, recycleBin } = actor.store;
  checkPlace(actor, source, findTarget());
  const draft = recycleBin.addDraft(findTarget(), source.name, actor.caller.uin);
  try {
    yield* copyContent(actor, source, draft);
    const target = findTarget();
    // The draft belongs to the space in which it was begun, so a target that has gone to another
    // space meanwhile is refused.
    if (target.space !== draft.space) throw new Refusal(resultCodes.otherSpace);
    checkDepth(actor, target, folders.height(draft.id));
    const showing = recycleBin.restoreFolder(draft, target);
    placed(folders.byId(draft.id)!);
    yield* showing;
  } catch (error) {
    if (error instanceof Refusal && recycleBin.isDraft(draft)) {
      yield* recycleBin.clear(draft.recycled!);
    }
    throw error;
  }
}

/** What others move within the source meanwhile is copied once, where it was at the beginning. */
function* copyContent(actor: Actor, source: Folder, draft: Folder): Steps {
  const { folders, files, recycleBin, teamPassages } = actor.store;
  const { uin } = actor.caller;
  const isClosed = (file: number) => !findFile(actor, 'read', files.byId(file)!.key);
  // Leads from a source folder to the copy that takes its children. For an unreadable folder that
  // is the copy above it, so what may be read further down isn't lost.
  const copies = new Map<number | null, Folder>();
  const hidden = new Set<number | null>();
  for (const { id, parent, key, name, files: fileIds } of folders.tree(source.id)) {
    const above = copies.get(parent);
    const folder = folders.byKey(key);
    // The tree is as it was at the beginning, so the folder is looked up again: a deleted or
    // vanished one is skipped, and so is one whose parent has no copy.
    if (folder?.recycled !== null || (id !== source.id && !above)) continue;
    if (!may(actor, 'read', folder)) {
      // What the caller may see below it stands in the nearest folder above, as in their lists.
      if (above) copies.set(id, above);
      hidden.add(id);
      continue;
    }
    const copy = above ? folders.add(above, folders.freeName(above.id, name), uin) : draft;
    if (hidden.has(parent) || teamPassages.shutsOut(folder)) teamPassages.shutLike(copy, folder);
    copies.set(id, copy);
    do {
      const ids = fileIds.splice(0, ITEMS_OF_STEP);
      // Files still in the folder are covered by the right to it. Those that have left it since
      // are checked one by one, and the unreadable ones are left out.
      const closed = folders.filesGoneFrom(id, ids).filter(isClosed);
      const open = ids.filter((file) => !closed.includes(file));
      files.copyAll(open, copy, uin);
      checkSpace(actor, draft, 0);
      checkNotOverfull(actor.store, draft);
      yield;
      // After the yield others have had their turn: the source may be closed to the caller by now,
      // and the draft may have been cleared.
      requireFolder(actor, 'read', source.key);
      if (!recycleBin.isDraft(draft)) throw new Refusal(resultCodes.folderGone);
    } while (fileIds.length > 0 && may(actor, 'read', folder));
  }
}
