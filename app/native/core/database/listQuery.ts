import type { PageOrder } from './entryTable';

export interface PageRequest {
  start: number;
  count: number;
  /** 0 none, 1 modification time, 2 name, 3 time taken, 4 size. */
  sortField: number;
  sortReverse: boolean;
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
}

export const FOLDER = 'folder:';
export const LIBRARY = 'library:';

export const folderList = (key: string) => FOLDER + key;
export const libraryList = (number: number) => LIBRARY + number;

/** Nothing: the list stays as it came. */
export function orderOf({ list, request }: ListQuery): PageOrder | undefined {
  const { sortField = 0, sortReverse = false } = request ?? {};
  const isLibrary = list.startsWith(LIBRARY);
  if (sortField === 0) return undefined;
  if (sortField === 1) return { column: 'changed', ascending: !sortReverse };
  if (sortField === 2) return { column: 'names', ascending: sortReverse };
  if (isLibrary && sortField === 3) return { column: 'taken', ascending: sortReverse };
  if (isLibrary && sortField === 4) return { column: 'sizes', ascending: !sortReverse };
  return { column: 'keys', ascending: true };
}
