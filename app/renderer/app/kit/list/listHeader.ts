import type { FileNode } from '@shared/model/fileNode';

/** A column of the list; built by the view's store, which also applies what the header raises. */
export interface ListColumn {
  text: string;
  /** Also the style class by which `ZvListHeader` sets the width: `name`, `time`, `size`, `uploader`, ... */
  name: string;
  /** What stands in it beside a file or folder. Without it the rows draw their own. */
  cell?: (node: FileNode) => string;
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
