/** What the pool asks of a digest worker, and what comes back. */
export type DigestRequest =
  | {
      type: 'file';
      id: number;
      path: string;
      blockSize: number;
      /** Also its MD5 and its content. */
      withContent?: boolean;
    }
  | {
      type: 'pass';
      id: number;
      path: string;
      algorithms: string[];
      /** Also one SHA-1 for every block of this size. */
      blockSize?: number;
      /** A file that is still being written: its size to be. `advance` tells what is there. */
      growsTo?: number;
    }
  | { type: 'advance'; id: number; available: number }
  | { type: 'drop'; id: number };

export interface FilePass {
  /** In the order of the algorithms asked for. */
  digests: string[];
  blocks: string[];
  size: number;
  /** Size and times of the file: another text means another content. */
  fingerprint: string;
  /** In milliseconds. */
  modified?: number;
  content?: Uint8Array<ArrayBuffer>;
}

export type DigestEvent =
  | { id: number; processed: number }
  | { id: number; done: FilePass }
  /** Too large for one go: to be asked for in passes. */
  | { id: number; isLarge: true }
  | { id: number; failed: DigestFailure };

export type DigestFailure = 'unreadable' | 'changed';
