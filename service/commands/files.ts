/*
 * Answers requests about files: looking them up in batches, renaming one, and moving, copying or
 * deleting files and folders together. Moves and copies go straight to their own helpers, while
 * deletion hands changeItems one callback for folders and one for files. A broken rule is reported
 * by throwing a Refusal with a result code. The generator handlers pass on the steps of their
 * batch helper through yield*.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Item } from '../rights';
import { checkName } from '../store/names';
import { findFile, requireFile, requireInPlace } from './access';
import { changeItems } from './changes';
import type { Commands } from './command';
import { copyItems } from './copyItems';
import { mapInSteps } from './inSteps';
import { fileItem, withUploader } from './items';
import { moveItems } from './moveItems';
import { freeAfterwards } from './recycleBin';

export const fileCommands = {
  *DiskFileBatchQuery(context, request) {
    return {
      file_list: yield* mapInSteps(request.file_list, ({ file_id }) => {
        // A file that isn't found gives undefined here instead of a refusal, so the other ids in
        // the batch still get their answers.
        const file = findFile(context, 'read', file_id);
        if (!file) return undefined;
        return {
          ...withUploader(context, file, fileItem(context, file)),
          may_replace: context.rights.allowsReplacing(context.caller, file),
        };
      }),
    };
  },

  DiskFileRename(context, request) {
    const file = requireFile(context, 'change', request.file_id);
    const name = request.filename ?? '';
    checkName(name);
    const taken = context.store.files.inFolder(file.folder!, name);
    // The lookup can return the very file being renamed, so ids are compared and only a different
    // file with that name blocks the change.
    if (taken && taken.id !== file.id) throw new Refusal(resultCodes.fileNameTaken);
    // An unchanged name succeeds without a write or an entry in the record.
    if (name === file.name) return {};
    context.store.files.rename(file, name);
    context.rights.record(context.caller, { action: 'renamed', item: file, newName: name });
    return {};
  },

  DiskDirFileBatchMove: (context, request) =>
    moveItems(context, request, request.dst_pdir_key, 'same space'),

  DiskDirFileBatchCopy: (context, request) =>
    copyItems(context, request, request.dst_pdir_key, 'copied'),

  *DiskDirFileBatchDelete(context, request) {
    const { store, rights, caller } = context;
    // Collects the spaces in which a deleted item is kept for zero time. Deleting three such files
    // from space 7 leaves the single entry 7.
    const withoutBin = new Set<number>();
    const keptFor = (item: Item) => {
      const time = rights.keepsDeletedFor(item);
      if (time === 0) withoutBin.add(item.space);
      return time;
    };
    const results = yield* changeItems(
      context,
      'remove',
      request,
      (folder, { pdir_key }) => {
        if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
        requireInPlace(context, folder, pdir_key);
        rights.record(caller, { action: 'deleted', item: folder });
        return store.recycleBin.putFolder(folder, keptFor(folder));
      },
      (file, { pdir_key }) => {
        requireInPlace(context, file, pdir_key);
        rights.record(caller, { action: 'deleted', item: file });
        store.recycleBin.putFile(file, keptFor(file));
      },
    );
    // Has to follow the yield* above, because the set is filled by the callbacks while the batch
    // runs.
    freeAfterwards(context, withoutBin);
    return results;
  },
} satisfies Commands;
