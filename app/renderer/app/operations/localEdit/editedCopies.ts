import { accountTable } from '@core/accountTable';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import type { FileState } from './fileState';

/** A cloud file that was fetched to be edited, and what became of its saves. */
export interface EditedCopy {
  path: string;
  opened: number;
  file: { file_id: string; filename: string; pdir_key: string; ppdir_key: string };
  space: Pick<Space, 'uploadContext' | 'downloadContext'> & { alias: string };
  /**
   * While the cloud has nothing of it, and `file_id` is only what this computer calls it: the document beside
   * which it comes, or '' where it comes to the top of its space.
   */
  beside?: string;
  /** What programs save beside it is followed. Earlier versions have left that alone. */
  seesOthers?: true;
  /** It was there before, and its user has still to say whether it comes into the cloud. */
  isOffered?: true;
  /** The copy's state in which the cloud had the same content, and that content's SHA-1. */
  stored: FileState;
  sha1: string;
  /** Digests of the saves that were sent since: the cloud may have any of them. */
  sent?: string[];
  /** The state whose upload the user has cancelled. */
  givenUp?: FileState;
  /** The file into which a save is being copied. */
  preparing?: string;
  /** The latest save that was to be uploaded, and the file in which it lies for that. */
  saved?: FileState & { snapshot: string };
}

export function recordOf(node: FileNode): EditedCopy['file'] {
  return {
    file_id: node.getId(),
    filename: node.getName(),
    pdir_key: node.getPdirKey(),
    ppdir_key: node.getPPdirKey(),
  };
}

const inCopies = accountTable<EditedCopy>('zyvoApp_localedit', 'copies', 'path');

/**
 * The user's edited copies on this computer. They outlive the window, for a save may not be among
 * the uploads yet when that ends. Without them editing goes on all the same, so no call fails.
 */
export const editedCopies = {
  all: async () => (await inCopies((table) => table.toArray())) ?? [],

  find: (path: string) => inCopies((table) => table.get(path)),

  async latestOf(fileId: string): Promise<EditedCopy | undefined> {
    const own = (await editedCopies.all()).filter(({ file }) => file.file_id === fileId);
    return own.sort((one, other) => one.opened - other.opened).at(-1);
  },

  keep: (copy: EditedCopy) => inCopies((table) => table.put(copy)),

  change: (path: string, change: Partial<EditedCopy>) =>
    inCopies((table) => table.update(path, change)),

  forget: (path: string) => inCopies((table) => table.delete(path)),
};
