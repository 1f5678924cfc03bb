import type { RunningTask } from '../tasks';
import type { Placed } from '../transfer/placedEntries';

export interface LinkOrder {
  kind: 'link';
  url: string;
}

export interface TorrentOrder {
  kind: 'torrent';
  /** Its key on the shelf. */
  torrent: string;
  name: string;
  size: number;
  /** The chosen files by their numbers in it. */
  files: number[];
  /** Without it, the folder for offline downloads. */
  folderKey?: string;
  /** Made to receive the files; without it they come into the folder itself. */
  newFolder?: string;
  batch: string;
}

export type Order = LinkOrder | TorrentOrder;

/** How far an order is. */
export interface Fetched extends Placed {
  /** Of a link: what its host says of the content. An answer of another version begins anew. */
  content?: { name: string; size?: number; version?: string };
  /** Where it lies, once all of it is there. */
  result?: { folderKey: string; fileKey?: string };
}

export type Fetching<Kind extends Order> = RunningTask<Kind, Fetched>;
