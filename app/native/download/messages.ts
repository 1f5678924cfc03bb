export interface DownloadOrder {
  folder: string;
  name: string;
  size: number;
  sha1: string;
  url: string;
  /** Address of the server where its name need not be looked up. */
  ip: string;
  channels: number;
  cookie: string;
  /** The date that the file gets, Unix milliseconds; without one, that of its end. */
  modified?: number;
  /** Whether the file takes the place of an older one; any other one there stays. */
  replaces: boolean;
}

export interface DownloadProgress {
  processed: number;
  speed: number;
  isCutOff: boolean;
}

/** Looks at what lies at a target, and beside it. */
export interface LookOrder {
  target: string;
  sha1: string;
  size: number;
}

/** Deletes the unfinished data beside a target. It comes after the orders that were given before. */
export interface DiscardOrder {
  discard: string;
}
