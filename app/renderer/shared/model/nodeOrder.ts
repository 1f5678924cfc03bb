/*
 * Turns a field and a direction into two functions, one that reads a node's sort key and one that
 * compares two keys. Another field or direction throws before either is built.
 */
import type { FileNode } from './fileNode';
import { compareNameKeys, nameKey, type NameKey } from '../base/natsort';
import type { SortOrder } from '../base/sortBy';

export interface NodeOrderOptions {
  field?: 'name' | 'time' | 'size';
  order?: 'asc' | 'desc';
  caseSensitive?: boolean;
}

export function nodeOrder({
  field = 'name',
  order = 'asc',
  caseSensitive = false,
}: NodeOrderOptions): SortOrder<FileNode, NameKey | number> {
  if (!['name', 'time', 'size'].includes(field)) {
    throw new Error('sort Field must be name or mtime or size');
  }
  if (!['asc', 'desc'].includes(order)) throw new Error('sort Order must be asc or desc');
  const direction = order === 'desc' ? -1 : 1;
  const byName: SortOrder<FileNode, NameKey> = {
    key: (node) => nameKey(node.getName(), caseSensitive),
    compare: (first, second) => compareNameKeys(first, second) * direction,
  };
  const byNumber: SortOrder<FileNode, number> = {
    key: (node) => (field === 'time' ? node.getModifyTime() : node.getSize()),
    // The factor turns the sign and leaves ties as ties: sizes 5 and 8 give -3 ascending and 3
    // descending.
    compare: (first, second) => (first - second) * direction,
  };
  return (field === 'name' ? byName : byNumber) as SortOrder<FileNode, NameKey | number>;
}
