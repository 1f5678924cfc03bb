import {
  resultCodes,
  type DirItem,
  type DirResult,
  type FileItem,
  type FileResult,
} from '@protocol';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { CommandContext } from './command';
import { findFile, findFolder } from './access';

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
      ...once(`folder ${dir_key}`, () => {
        const folder = findFolder(context, dir_key);
        if (!folder) throw new Refusal(resultCodes.folderGone);
        changeFolder(folder);
      }),
    })),
    file_list: (batch.file_list ?? []).map(({ file_id, filename }) => ({
      file_id,
      filename,
      ...once(`file ${file_id}`, () => {
        const file = findFile(context, file_id);
        if (!file) throw new Refusal(resultCodes.fileGone);
        changeFile(file);
      }),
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
