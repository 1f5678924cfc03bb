/** Which items of a list stand in which row. */
export interface RowLayout {
  rowCount: () => number;
  /** The place of a row's first item; behind the last row, the number of items or more. */
  startOf: (row: number) => number;
  rowOf: (place: number) => number;
}

export function fullRows(itemCount: () => number, columns: () => number): RowLayout {
  return {
    rowCount: () => Math.ceil(itemCount() / columns()),
    startOf: (row) => row * columns(),
    rowOf: (place) => Math.floor(place / columns()),
  };
}

/** The same column so many rows further down, or the end of that row when it is shorter. */
export function placeRowsAway(layout: RowLayout, from: number, rows: number): number {
  const fromRow = layout.rowOf(from);
  const row = fromRow + rows;
  if (row < 0) return 0;
  if (row >= layout.rowCount()) return Infinity;
  const column = from - layout.startOf(fromRow);
  return Math.min(layout.startOf(row) + column, layout.startOf(row + 1) - 1);
}

/**
 * Whether a key that walks begins at what the user sees: they have scrolled away from the place where the
 * keyboard is, or it is nowhere yet.
 */
export function beginsInView(
  key: string,
  place: number,
  [first, last]: readonly [number, number],
): boolean {
  return (place < first || place > last) && key !== 'Home' && key !== 'End';
}

/** How many rows down a key leads in a list of which that many are in view. */
export function rowsOfKey(key: string, rowsInView: number): number | undefined {
  const page = Math.max(1, rowsInView - 1);
  const rows: Record<string, number> = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: page,
    PageUp: -page,
    Home: -Infinity,
    End: Infinity,
  };
  return rows[key];
}
