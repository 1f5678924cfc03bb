import { compareNames } from '@base/compareNames';
import type { FileNode } from './fileNode';

/** The order of a list, as the user has chosen it. */
export interface ListOrder {
  field: string;
  order: string;
}

type Compare = (first: FileNode, second: FileNode) => number;

const fields: Partial<Record<string, Compare>> = {
  name: (first, second) => compareNames(first.getName(), second.getName()),
  // Of what has just been made the time may not be known yet.
  time: (first, second) => (first.getModifyTime() || NOW) - (second.getModifyTime() || NOW),
  size: (first, second) => first.getSize() - second.getSize(),
};
const NOW = Number.MAX_SAFE_INTEGER;

/** As the service and the lists of this computer order items; nothing for an order that names don't tell. */
export function comparisonFor({ field, order }: ListOrder): Compare | undefined {
  const compare = fields[field];
  return compare && order === 'desc' ? (first, second) => compare(second, first) : compare;
}
