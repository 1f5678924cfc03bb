import type { Steps } from '../store/commits';

/**
 * The results for all items that have one, each in a step of its own. A list of a request may be as
 * long as a whole selection, and others must not wait for it.
 */
export function* mapInSteps<Item, Result>(
  items: Iterable<Item> | undefined,
  map: (item: Item) => Result | undefined,
): Steps<Result[]> {
  const results: Result[] = [];
  for (const item of items ?? []) {
    const result = map(item);
    if (result !== undefined) results.push(result);
    yield;
  }
  return results;
}
