import { storage } from '@shared/base/storage';
import { account } from '@shared/requests/account';
import type { Space } from '@shared/spaces';
import type { FileState } from './fileState';

/** A cloud file that was fetched to be edited, and what became of its saves. */
export interface EditedCopy {
  path: string;
  file: { file_id: string; filename: string; pdir_key: string; ppdir_key: string };
  space: Pick<Space, 'uploadContext' | 'downloadContext'> & { alias: string };
  /** The copy's state in which the cloud had the same content, and that content's SHA-1. */
  stored: FileState;
  sha1: string;
  /** The latest save that was to be uploaded, and the file in which it lies for that. */
  saved?: FileState & { snapshot: string };
}

const MOST = 200;

/** The user's edited copies on this computer. They outlive the window: a save may have no upload yet. */
export const editedCopies = {
  all: read,

  find: (path: string): EditedCopy | undefined => read().find((copy) => copy.path === path),

  latestOf: (fileId: string): EditedCopy | undefined =>
    read().findLast(({ file }) => file.file_id === fileId),

  keep(copy: EditedCopy): void {
    write([...read().filter(({ path }) => path !== copy.path), copy].slice(-MOST));
  },

  change(path: string, change: Partial<EditedCopy>): void {
    write(read().map((copy) => (copy.path === path ? { ...copy, ...change } : copy)));
  },

  forget(path: string): void {
    write(read().filter((copy) => copy.path !== path));
  },
};

const key = () => `local_edits_${account.getUin()}`;

function write(copies: EditedCopy[]): void {
  storage.set(key(), JSON.stringify(copies));
}

function read(): EditedCopy[] {
  try {
    const copies: unknown = JSON.parse(storage.get(key()) ?? '[]');
    return Array.isArray(copies) ? copies.filter(isWhole) : [];
  } catch {
    return [];
  }
}

function isWhole(entry: unknown): entry is EditedCopy {
  const { path, file, space, stored } = Object(entry) as Partial<EditedCopy>;
  const contexts = [space?.uploadContext?.category, space?.downloadContext];
  return Boolean(path && file?.file_id && file.filename && stored) && contexts.every(Boolean);
}
