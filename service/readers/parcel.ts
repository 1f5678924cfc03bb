import { setImmediate as nextTurn } from 'node:timers/promises';

const PART_LENGTH = 1000;

/**
 * A long list on its way between a reader and the service. Texts cross at once, while so many
 * records would hold the service for as long as it takes to build them all.
 */
export type Parcel<Item> = string[] & { readonly items?: Item[] };

export function parcelOf<Item>(items: Item[]): Parcel<Item> {
  return Array.from({ length: Math.ceil(items.length / PART_LENGTH) }, (_, part) =>
    JSON.stringify(items.slice(part * PART_LENGTH, (part + 1) * PART_LENGTH)),
  );
}

/** Others have their turn between the parts. */
export async function openParcel<Item>(parcel: Parcel<Item>): Promise<Item[]> {
  const items: Item[] = [];
  for (const part of parcel) {
    items.push(...(JSON.parse(part) as Item[]));
    await nextTurn();
  }
  return items;
}
