import { SortField } from '@bridge';

/**
 * The flag `sortReverse` of a page request for the order that the user sees. Folder and library
 * lists take it for ascending names, but for descending times and sizes.
 */
export function sortReverseFor(sortField: number, ascending: boolean): boolean {
  const meansDescending = sortField === SortField.time || sortField === SortField.size;
  return ascending !== meansDescending;
}
