import {
  resultCodes,
  type DirItem,
  type DirResult,
  type FileItem,
  type FileResult,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Need } from '../rights';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { CommandContext } from './command';
import { requireFile, requireFolder } from './access';

export interface ItemBatch {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

interface ItemResult {
  retcode: number;
  retmsg: string;
}

interface ItemResults {
  dir_list: DirResult[];
  file_list: FileResult[];
}

/**
 * Does the same to every item and answers one result for each, in the order sent. An item that is
 * refused, or is no longer there, leaves the others to be done. One that is named again is done once.
 */
export function changeItems(
  context: CommandContext,
  need: Need,
  batch: ItemBatch,
  changeFolder: (folder: Folder) => void,
  changeFile: (file: DriveFile) => void,
): ItemResults {
  const results = new Map<string, ItemResult>();
  const once = (item: string, change: () => void) => {
    const result = results.get(item) ?? resultOf(context, change);
    results.set(item, result);
    return result;
  };
  return {
    dir_list: (batch.dir_list ?? []).map(({ dir_key, dir_name }) => ({
      dir_key,
      dir_name,
      ...once(`folder ${dir_key}`, () => changeFolder(requireFolder(context, need, dir_key))),
    })),
    file_list: (batch.file_list ?? []).map(({ file_id, filename }) => ({
      file_id,
      filename,
      ...once(`file ${file_id}`, () => changeFile(requireFile(context, need, file_id))),
    })),
  };
}

/** The outcome of one item's change; a refused one takes back what it did, and only that. */
export function resultOf(context: CommandContext, change: () => void): ItemResult {
  try {
    context.store.transaction(change);
    return { retcode: resultCodes.done, retmsg: '' };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { retcode: error.code, retmsg: error.message };
  }
}
