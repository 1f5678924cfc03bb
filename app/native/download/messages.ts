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
  /** Whether the file takes the place of an older one; any other one there stays. */
  replaces: boolean;
}

export interface DownloadProgress {
  processed: number;
  speed: number;
}
