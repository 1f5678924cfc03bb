import { closeSync, fdatasync, fsync, fsyncSync, openSync } from 'node:fs';
import { promisify } from 'node:util';
import { isMainThread } from 'node:worker_threads';
import { Turns } from './turns';

/** So much may wait for the disk; the end of a large file need not flush it all at once. */
const STEP = 16 << 20;
/** For the environment of a process that writes many files at a time. */
export const manyFileThreads = { UV_THREADPOOL_SIZE: '16' };

const fileThreads = Number(process.env.UV_THREADPOOL_SIZE) || 4;
/**
 * The main thread and a worker thread share these threads for all their file work. So many may wait for the disk
 * that a quarter stays free when both flush.
 */
const turns = new Turns(Math.max(2, fileThreads / (isMainThread ? 4 : 2)));

/** Brings the content of an open file to the disk, in steps while it grows. */
export class DiskFlush {
  private waiting = 0;
  private step?: Promise<void>;
  /** The system tells of data that it could not write only once. */
  private failure: unknown;

  constructor(
    private readonly descriptor: number,
    private readonly flush: (descriptor: number) => Promise<void> = promisify(fdatasync),
  ) {}

  wrote(bytes: number): void {
    this.waiting += bytes;
    if (this.step || this.waiting < STEP) return;
    this.waiting = 0;
    this.step = turns
      .run(() => this.flush(this.descriptor))
      .catch((error: unknown) => void (this.failure ??= error))
      .finally(() => (this.step = undefined));
  }

  /** Resolves when all that was written lies on the disk. */
  async end(): Promise<void> {
    await this.step;
    await turns.run(() => this.flush(this.descriptor)).catch(unlessUnknown);
    unlessUnknown(this.failure);
  }
}

/** Brings the names in a folder to the disk. Windows can't be asked to. */
export function flushFolderNow(folder: string): void {
  if (process.platform === 'win32') return;
  const descriptor = openSync(folder, 'r');
  try {
    fsyncSync(descriptor);
  } catch (error) {
    unlessUnknown(error);
  } finally {
    closeSync(descriptor);
  }
}

/** The same, while others work on. */
export async function flushFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const descriptor = openSync(folder, 'r');
  try {
    await new DiskFlush(descriptor, promisify(fsync)).end();
  } finally {
    closeSync(descriptor);
  }
}

/** Some file systems, most of them on a net, know no flush. */
function unlessUnknown(error: unknown): void {
  const { code = '' } = (error ?? {}) as NodeJS.ErrnoException;
  if (error && !['EINVAL', 'ENOSYS', 'ENOTSUP'].includes(code)) throw error;
}
