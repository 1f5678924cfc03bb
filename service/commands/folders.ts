/*
 * Creates and renames folders and reports their details, path and sizes, and holds the placement
 * checks that keep the folder tree sound. Handlers first resolve the folder key with the right
 * they need, then test names and limits, and change the store only once every test has passed. The
 * size queries drop the token from the context before both lookup and counting. The exported
 * checks return nothing when a placement is fine and throw a Refusal otherwise.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import { checkName } from '../store/names';
import { findFolder, knownPath, may, requireFolder, sizeOf, sizer, withoutToken } from './access';
import type { Actor, Commands } from './command';
import { mapInSteps } from './inSteps';
import { dirItem } from './items';
import { DEEPEST_FOLDER } from './limits';
import { checkRoom } from './room';

export const MERGE_INTO_EXISTING = 2;
const MADE_BY_USER = 1;
const TOP_OF_UPLOAD = 2;

export const folderCommands: Commands = {
  DiskDirCreate(context, request) {
    const parent = requireFolder(context, 'add', request.pdir_key);
    const name = request.dir_name ?? '';
    checkName(name);
    const taken = context.store.folders.inFolder(parent.id, name);
    const isMerged = request.file_exist_option === MERGE_INTO_EXISTING;
    // Merging hands back the existing folder only to a caller who may read it; anyone else falls
    // through to the refusal for a taken name. It comes before the depth and room checks because
    // nothing is added.
    if (taken && isMerged && may(context, 'read', taken)) return dirItem(context, taken);
    if (taken) throw new Refusal(resultCodes.folderNameTaken);
    checkDepth(context, parent, 1);
    checkRoom(context.store, parent, 1);
    const folder = context.store.folders.add(parent, name, context.caller.uin);
    const type = request.create_type ?? MADE_BY_USER;
    // A missing create_type counts as made by the user. Folders with any other type are created
    // too, but leave no entry in the record.
    if (type === MADE_BY_USER || type === TOP_OF_UPLOAD) {
      const isUploaded = type === TOP_OF_UPLOAD;
      context.rights.record(context.caller, { action: 'made', item: folder, isUploaded });
    }
    return dirItem(context, folder);
  },

  DiskDirAttrModify(context, request) {
    const folder = requireFolder(context, 'change', request.dir_key);
    const name = request.dst_dir_name ?? '';
    checkName(name);
    // A top folder has no parent in which to look for the name, so this must come before the
    // lookup below.
    if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
    const taken = context.store.folders.inFolder(folder.parent, name);
    if (taken && taken.id !== folder.id) throw new Refusal(resultCodes.folderNameTaken);
    // Asking for the current name gets this far because the folder found is itself, and then ends
    // without a write or a record.
    if (name === folder.name) return {};
    context.store.folders.rename(folder.id, name);
    context.rights.record(context.caller, { action: 'renamed', item: folder, newName: name });
    return {};
  },

  DiskDirQuery(context, request) {
    const folder = requireFolder(withoutToken(context), 'read', request.dir_key);
    const size = sizeOf(withoutToken(context), folder);
    return {
      total_dir_count: size.folders,
      total_file_count: size.files,
      total_file_size: size.bytes,
    };
  },

  LibDirPathGet(context, request) {
    const folder = requireFolder(context, 'read', request.dir_key);
    return { items: knownPath(context, folder).map((each) => dirItem(context, each)) };
  },

  *LibGetDirDetail(context, request) {
    const { folders } = context.store;
    // One sizer serves the whole batch instead of being set up again for each key.
    const sizeBelow = sizer(withoutToken(context));
    return {
      dir_info_list: yield* mapInSteps(request.dir_list, (key) => {
        const folder = findFolder(withoutToken(context), 'read', key);
        if (!folder) return undefined;
        // With get_all the total comes from the sizer; without it, only the folder's own bytes are
        // read from the store.
        const bytes = request.get_all ? sizeBelow(folder).bytes : folders.ownBytes(folder.id);
        return { dir_key: key, total_file_size: bytes };
      }),
    };
  },
};

/** Refuses to put `levels` levels of folders into the parent when that goes too deep. */
export function checkDepth({ store }: Actor, parent: Folder, levels: number): void {
  // The path includes the top folder, which counts as depth 0. A parent with a path of three
  // folders is at depth 2, so adding one level gives 3, which is refused only if it exceeds
  // DEEPEST_FOLDER.
  const depth = store.folders.path(parent).length - 1;
  if (depth + levels > DEEPEST_FOLDER) throw new Refusal(resultCodes.tooDeep);
}

/** Refuses a folder that can't go into the target: a top folder, one above it, or one too high. */
export function checkPlace(actor: Actor, folder: Folder, target: Folder): void {
  if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
  checkIsOutside(actor, folder, target);
  // Passes the height of the whole subtree, so that its deepest folder must fit under the target,
  // not just the folder being placed.
  checkDepth(actor, target, actor.store.folders.height(folder.id));
}

/** Refuses a target that is the folder itself or lies in it. */
export function checkIsOutside({ store }: Actor, folder: Folder, target: Folder): void {
  // The target's path ends with the target itself, so one search covers both the same folder and
  // any folder above.
  const isAbove = store.folders.path(target).some(({ id }) => id === folder.id);
  if (isAbove) throw new Refusal(resultCodes.folderIntoItself);
}
