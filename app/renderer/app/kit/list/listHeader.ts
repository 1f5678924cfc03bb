/** A column of the list; built by the view's store, which also applies what the header raises. */
export interface ListColumn {
  text: string;
  /** Also the style class that sets the width: `name`, `time`, `size`, `uploader`, ... */
  name: string;
  sortable?: boolean;
  /** The column's direction: true is ascending and shows an arrow up. */
  reverse?: boolean;
  sortField?: number;
  filterable?: boolean;
  showFilter?: boolean;
  filterItems?: FilterItem[];
}

export interface FilterItem {
  text: string;
  /** The active choice. */
  act?: boolean;
  [key: string]: unknown;
}

export interface ListHeader {
  items: ListColumn[];
  sortField?: number;
}

export interface SortChoice {
  name?: string;
  sortField: number | undefined;
  reverse: boolean;
}
