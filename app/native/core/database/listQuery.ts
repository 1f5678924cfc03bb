import type { PageOrder } from './entryTable';

export interface PageRequest {
  start?: number;
  /** Without it: the folders to their end, and no files. */
  count?: number;
  /** 0 none, 1 modification time, 2 name, 3 time taken, 4 size; without it by key. */
  sortField?: number;
  sortReverse?: boolean;
}

/** Which part of a list is wanted; without a request all of it, as it came. */
export interface ListQuery {
  list: string;
  request?: PageRequest;
  /** Only files with one of these endings. */
  suffixes?: string[];
}

/** Records come as their JSON texts. */
export interface ListPage {
  dirs: string[];
  files: string[];
  totals: { dirs: number; files: number };
  /** Another one whenever the copy has changed; none of a page that the service has cut alone. */
  state?: string;
}

export const FOLDER = 'folder:';
const LIBRARY = 'library:';

/** Names of lists. `space` keeps what two spaces answer to the same question apart. */
export const folderList = (space: string, key = '') => `${FOLDER}${space}/${key}`;
export const libraryList = (space: string, id: number | '' = '') => `${LIBRARY}${space}/${id}`;

/** The key of the folder, or the number of the library. */
export const subjectOf = (list: string) => list.slice(list.indexOf('/') + 1);

/** Nothing: the list stays as it came. */
export function orderOf({ list, request }: ListQuery): PageOrder | undefined {
  if (!request) return undefined;
  const { sortField, sortReverse = false } = request;
  const isLibrary = list.startsWith(LIBRARY);
  if (sortField === 0) return undefined;
  if (sortField === 1) return { column: 'changed', ascending: !sortReverse };
  if (sortField === 2) return { column: 'names', ascending: sortReverse };
  if (isLibrary && sortField === 3) return { column: 'taken', ascending: sortReverse };
  if (isLibrary && sortField === 4) return { column: 'sizes', ascending: !sortReverse };
  return { column: 'keys', ascending: true };
}
