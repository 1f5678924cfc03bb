/**
 * What somebody may know of a space in which that differs from folder to folder: nothing at and below
 * the `hidden` ones, but again from the `shown` ones on.
 */
export interface Sight {
  hidden: number[];
  shown: number[];
}

export const wholeSight: Sight = { hidden: [], shown: [] };

/** Begins a query in which `isSeen` stands. */
export const unseen = `WITH RECURSIVE unseen (id) AS (
  SELECT value FROM json_each(@hidden)
  UNION SELECT folders.id FROM folders JOIN unseen ON folders.parent = unseen.id
    WHERE folders.id NOT IN (SELECT value FROM json_each(@shown)))`;

/** The condition that the folder in that column may be known. Costs nothing where all may be. */
export function isSeen(sight: Sight, column: 'id' | 'folder'): string {
  return sight.hidden.length > 0 ? `AND ${column} NOT IN unseen` : '';
}

export function sightParameters({ hidden, shown }: Sight) {
  return { hidden: JSON.stringify(hidden), shown: JSON.stringify(shown) };
}
