/** One page over a list of folders followed by a list of files; without `count` only folders. */
export function pageOfBoth<Item>(
  dirs: readonly Item[],
  files: readonly Item[],
  start = 0,
  count = dirs.length - start,
): { dirs: Item[]; files: Item[] } {
  const end = start + count;
  return {
    dirs: dirs.slice(start, end),
    files: files.slice(Math.max(0, start - dirs.length), Math.max(0, end - dirs.length)),
  };
}

/**
 * The `start + count` items that come first in the comparator's order, in no particular order;
 * without a comparator the first ones of the list. Takes a time that grows with the list's length
 * alone, so the caller sorts only what it needs.
 */
export function selectFirst<Item>(
  start: number,
  count: number,
  list: readonly Item[],
  compare?: (left: Item, right: Item) => number,
): Item[] {
  const wanted = start + count;
  if (list.length <= wanted) return [...list];
  if (!compare) return list.slice(0, wanted);
  const items = [...list];
  let low = 0;
  let high = items.length - 1;
  while (low < high) {
    const boundary = partition(items, low, high, compare);
    if (boundary === wanted) break;
    if (boundary < wanted) low = boundary + 1;
    else high = boundary - 1;
  }
  return items.slice(0, wanted);
}

/** Puts the items below a random pivot before it and the others behind; answers its place. */
function partition<Item>(
  items: Item[],
  low: number,
  high: number,
  compare: (left: Item, right: Item) => number,
): number {
  swap(items, low + Math.floor(Math.random() * (high - low + 1)), high);
  const pivot = items[high];
  let boundary = low;
  for (let index = low; index < high; index += 1) {
    if (compare(items[index], pivot) < 0) swap(items, index, boundary++);
  }
  swap(items, boundary, high);
  return boundary;
}

function swap<Item>(items: Item[], left: number, right: number): void {
  [items[left], items[right]] = [items[right], items[left]];
}
