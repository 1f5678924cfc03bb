import type { DownloadInfo, UploadInfo } from '@bridge';

export interface HashWish {
  path: string;
  blockSize: number;
}

export interface UploadWish {
  path: string;
  info: UploadInfo;
}

export interface DownloadWish {
  folder: string;
  info: DownloadInfo;
}

/** What the benchmark asks of the client program. */
export type ClientTask = { uin: number } & (
  | { type: 'hash'; wishes: HashWish[] }
  | { type: 'upload'; wishes: UploadWish[] }
  | { type: 'download'; wishes: DownloadWish[] }
);

export interface TaskReport {
  /** Code and text of the failure that ended the task. */
  failure?: string;
  /** SHA-1 lists of hashed files. */
  results: string[][];
  milliseconds: number;
  /** Of the event loop, in milliseconds. */
  longestBlock: number;
  /** Most bytes that the process held. */
  memory: number;
}
