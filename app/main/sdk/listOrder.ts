import { loadCoreSdk, type NativeRecord, type PageRequest } from '@native/api/core';

export type Comparator = (left: NativeRecord, right: NativeRecord) => number;

const { compareNames } = loadCoreSdk();

/**
 * The orders of lists that are sorted here, not in the local database. Items that are equal come in
 * the ascending order of their keys; shares keep the order in which they came. The safebox sorts times the
 * other way round than the drive does.
 */
export function safeBoxOrder(kind: 'dir' | 'file', params: Partial<PageRequest>): Comparator {
  const { sortField = 0, sortReverse = false } = params;
  const [name, time, key] =
    kind === 'dir'
      ? (['dir_name', 'dir_mtime', 'dir_key'] as const)
      : (['filename', 'file_mtime', 'file_id'] as const);
  const oldestFirst = sortReverse ? -1 : 1;
  const compare: Comparator | undefined = {
    1: byNumber((item) => Number(item[time]), oldestFirst),
    2: byName(name, sortReverse),
  }[sortField];
  return thenBy(compare, key);
}

/** Nothing: the shares stay as they came. */
export function shareOrder({ sortField, sortReverse }: PageRequest): Comparator | undefined {
  return {
    1: byNumber((share) => Number(share.share_time), sortReverse ? 1 : -1),
    2: byName('share_name', sortReverse),
  }[sortField];
}

/** The largest first with direction 1, the smallest first with -1. */
function byNumber(value: (item: NativeRecord) => number, direction: 1 | -1): Comparator {
  return (left, right) => ((value(right) || 0) - (value(left) || 0)) * direction;
}

function byName(field: string, ascending: boolean): Comparator {
  const direction = ascending ? 1 : -1;
  return (left, right) => compareNames(String(left[field]), String(right[field])) * direction;
}

function thenBy(compare: Comparator | undefined, keyField: string): Comparator {
  return (left, right) => {
    const order = compare?.(left, right);
    if (order) return order;
    const [leftKey, rightKey] = [String(left[keyField]), String(right[keyField])];
    return leftKey < rightKey ? -1 : leftKey > rightKey ? 1 : 0;
  };
}
