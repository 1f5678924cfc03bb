/** How to sort items: by a key that is read once from each. */
export interface SortOrder<Item, Key> {
  key(item: Item): Key;
  /** Below 0 when the first goes first, 0 when both keep their order. */
  compare(first: Key, second: Key): number;
}

export function sortBy<Item, Key>(items: readonly Item[], order: SortOrder<Item, Key>): Item[] {
  return items
    .map((item) => ({ item, key: order.key(item) }))
    .sort((first, second) => order.compare(first.key, second.key))
    .map(({ item }) => item);
}

/** The same for lists of any length: works a few milliseconds at a time, so the page stays fluid. */
export async function sortInSteps<Item, Key>(
  items: readonly Item[],
  order: SortOrder<Item, Key>,
  pause: () => Promise<void> = nextTurn,
): Promise<Item[]> {
  const work = mergeSort(items, order);
  for (;;) {
    const stepEnd = performance.now() + stepMilliseconds;
    for (;;) {
      const { done, value } = work.next();
      if (done) return value;
      if (performance.now() >= stepEnd) break;
    }
    await pause();
  }
}

const stepMilliseconds = 8;
const runLength = 256;

interface Keyed<Item, Key> {
  item: Item;
  key: Key;
}

/** Stable. Yields after every small piece of work. */
function* mergeSort<Item, Key>(
  items: readonly Item[],
  { key, compare }: SortOrder<Item, Key>,
): Generator<void, Item[]> {
  let source: Keyed<Item, Key>[] = [];
  for (let start = 0; start < items.length; start += runLength) {
    const run = items.slice(start, start + runLength).map((item) => ({ item, key: key(item) }));
    source.push(...run.sort((first, second) => compare(first.key, second.key)));
    yield;
  }
  for (let width = runLength; width < source.length; width *= 2) {
    const target: Keyed<Item, Key>[] = [];
    for (let start = 0; start < source.length; start += 2 * width) {
      let left = start;
      let right = Math.min(start + width, source.length);
      const leftEnd = right;
      const rightEnd = Math.min(start + 2 * width, source.length);
      while (left < leftEnd || right < rightEnd) {
        const takeLeft =
          right >= rightEnd ||
          (left < leftEnd && compare(source[left]!.key, source[right]!.key) <= 0);
        target.push(source[takeLeft ? left++ : right++]!);
        if (target.length % runLength === 0) yield;
      }
    }
    source = target;
  }
  return source.map(({ item }) => item);
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
