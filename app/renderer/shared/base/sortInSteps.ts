import { inSteps } from './inSteps';

/** How to sort items: by a key that is read once from each. */
export interface SortOrder<Item, Key> {
  key(item: Item): Key;
  /** Below 0 when the first goes first, 0 when both keep their order. */
  compare(first: Key, second: Key): number;
}

export function sortBy<Item, Key>(items: readonly Item[], order: SortOrder<Item, Key>): Item[] {
  const keys = items.map((item) => order.key(item));
  const places = items.map((_item, place) => place);
  places.sort((first, second) => order.compare(keys[first]!, keys[second]!));
  return places.map((place) => items[place]!);
}

/** The same for lists of any length: works a few milliseconds at a time, so the page stays fluid. */
export function sortInSteps<Item, Key>(
  items: readonly Item[],
  order: SortOrder<Item, Key>,
  pause?: () => Promise<void>,
): Promise<Item[]> {
  return inSteps(mergeSort(items, order), pause);
}

/** Items between two looks at the clock. */
const PIECE_LENGTH = 256;

/** Stable. Sorts places, not items, so that it leaves no garbage behind. Yields after every piece. */
function* mergeSort<Item, Key>(
  items: readonly Item[],
  order: SortOrder<Item, Key>,
): Generator<void, Item[]> {
  const keys: Key[] = [];
  const compare = (first: number, second: number) => order.compare(keys[first]!, keys[second]!);
  let source = Uint32Array.from(items, (_item, place) => place);
  for (let start = 0; start < items.length; start += PIECE_LENGTH) {
    const end = Math.min(start + PIECE_LENGTH, items.length);
    for (let place = start; place < end; place += 1) keys.push(order.key(items[place]!));
    source.subarray(start, end).sort(compare);
    yield;
  }
  let target = new Uint32Array(items.length);
  for (let width = PIECE_LENGTH; width < items.length; width *= 2) {
    for (let start = 0; start < items.length; start += 2 * width) {
      yield* merge(source, target, start, width, compare);
    }
    [source, target] = [target, source];
  }
  const sorted: Item[] = [];
  for (const place of source) {
    sorted.push(items[place]!);
    if (sorted.length % (16 * PIECE_LENGTH) === 0) yield;
  }
  return sorted;
}

/** Merges two neighbouring sorted runs of the width. */
function* merge(
  source: Uint32Array,
  target: Uint32Array,
  start: number,
  width: number,
  compare: (first: number, second: number) => number,
): Generator<void, void> {
  const leftEnd = Math.min(start + width, source.length);
  const end = Math.min(start + 2 * width, source.length);
  let left = start;
  let right = leftEnd;
  for (let place = start; place < end; place += 1) {
    const takesLeft =
      right >= end || (left < leftEnd && compare(source[left]!, source[right]!) <= 0);
    target[place] = source[takesLeft ? left++ : right++]!;
    if (place % PIECE_LENGTH === 0) yield;
  }
}
