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
}

export interface DownloadProgress {
  processed: number;
  speed: number;
}
