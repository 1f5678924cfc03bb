export interface SortEntry {
  name: string;
  /** The sort field. */
  value: number;
  /** The field's direction, true for ascending; the menu offers directions when one entry has it. */
  reverse?: boolean;
}

export interface SortInfo {
  sortField?: number;
  items: SortEntry[];
}
