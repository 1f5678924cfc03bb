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
