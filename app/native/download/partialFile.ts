import {
  closeSync,
  existsSync,
  ftruncateSync,
  futimesSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { basename, dirname } from 'node:path';
import { inSeconds } from '@base/fileDate';
import { FolderFlushes } from '@base/folderFlushes';
import { openNew, openOwn } from '@base/openChosen';
import { ByteRanges, DiskFlush } from '../transfer';
import { downloadFailures } from './codes';
import type { DownloadOrder } from './messages';
import { dataPath, discardPartialFile, readState, statePaths } from './temporaryFiles';

const folders = new FolderFlushes();

/** How the complete file takes its place. */
type Ending = Pick<DownloadOrder, 'modified' | 'replaces'>;

/**
 * A download's data beside its target, and which of it is there. The state is saved to two files in
 * turn, so that one of them is whole whatever happens. Files that someone deletes stay deleted.
 */
export class PartialFile {
  readonly path: string;
  private generation = 0;
  private readonly flush: DiskFlush;

  private constructor(
    private readonly target: string,
    private readonly sha1: string,
    private readonly size: number,
    private readonly descriptor: number,
    readonly done: ByteRanges,
  ) {
    this.path = dataPath(target);
    this.flush = new DiskFlush(descriptor);
  }

  static open(target: string, sha1: string, size: number): PartialFile {
    return orCannotWrite(() => {
      const state = readState({ target, sha1, size });
      if (!state) {
        discardPartialFile(target);
        for (const path of statePaths(target)) writeFileSync(path, '', { flag: 'wx' });
      }
      const descriptor = (state ? openOwn : openNew)(dataPath(target));
      const file = new PartialFile(target, sha1, size, descriptor, new ByteRanges(state?.done));
      file.generation = state?.generation ?? 0;
      return file;
    });
  }

  write(bytes: Uint8Array, position: number): void {
    orCannotWrite(() => writeAll(this.descriptor, bytes, position));
    this.done.add(position, position + bytes.length);
    this.flush.wrote(bytes.length);
  }

  save(): void {
    this.generation += 1;
    const { sha1, size, generation, done } = this;
    const text = Buffer.from(`${JSON.stringify({ sha1, size, generation, done })}\n`);
    try {
      const descriptor = openOwn(statePaths(this.target)[generation % 2]);
      try {
        writeSync(descriptor, text, 0, text.length, 0);
        ftruncateSync(descriptor, text.length);
      } finally {
        closeSync(descriptor);
      }
    } catch {
      // Without its state the download still goes on; only a later one begins anew.
    }
  }

  close(): void {
    closeSync(this.descriptor);
  }

  /**
   * The file is complete: once it lies on the disk it takes its place, and with it that of an older
   * one if `replaces`.
   */
  async complete({ modified, replaces }: Ending, stopped: AbortSignal): Promise<void> {
    giveDate(this.descriptor, modified);
    await this.flush.end().catch((error: unknown) => {
      // Nobody knows which of the data the disk has lost.
      this.discard();
      throw writeFailure(error);
    });
    stopped.throwIfAborted();
    putInPlace(this.path, this.target, replaces);
    for (const path of statePaths(this.target)) rmSync(path, { force: true });
    await folders.flush(dirname(this.target));
  }

  discard(): void {
    discardPartialFile(this.target);
  }
}

/**
 * Writes a small file in one go; it appears complete or not at all. A stop takes its data away at once:
 * a moment later the name may be another download's.
 */
export async function writeWholeFile(
  target: string,
  content: Uint8Array,
  { modified, replaces }: Ending,
  stopped: AbortSignal,
): Promise<void> {
  const path = dataPath(target);
  const descriptor = orCannotWrite(() => createAnew(path));
  const discard = () => {
    try {
      rmSync(path, { force: true });
    } catch {
      // It is still the download's own.
    }
  };
  stopped.addEventListener('abort', discard);
  try {
    orCannotWrite(() => writeAll(descriptor, content, 0));
    giveDate(descriptor, modified);
    await new DiskFlush(descriptor)
      .end()
      .catch((error: unknown) => Promise.reject(writeFailure(error)));
    stopped.throwIfAborted();
    putInPlace(path, target, replaces);
    // Waiting would cost every small file a second flush; its record is written later than this.
    void folders.flush(dirname(target));
  } catch (error) {
    if (!stopped.aborted) discard();
    throw error;
  } finally {
    stopped.removeEventListener('abort', discard);
    closeSync(descriptor);
  }
}

/** What lies there goes: whoever writes to a link writes to the file that it leads to. */
function createAnew(path: string): number {
  rmSync(path, { force: true });
  return openNew(path);
}

function writeAll(descriptor: number, bytes: Uint8Array, position: number): void {
  for (let written = 0; written < bytes.length;) {
    const rest = bytes.length - written;
    written += writeSync(descriptor, bytes, written, rest, position + written);
  }
}

/** Before the file takes its place: nobody who watches that shall take the date for a change. */
function giveDate(descriptor: number, modified: number | undefined): void {
  if (!modified) return;
  try {
    futimesSync(descriptor, new Date(), inSeconds(modified));
  } catch {
    // Some file systems keep no dates of others' choice. The file is whole all the same.
  }
}

/** A file that came to the target's place while the download ran is not ours to replace. */
function putInPlace(path: string, target: string, replaces: boolean): void {
  if (!replaces && existsSync(target)) throw downloadFailures.nameTaken();
  orCannotWrite(() => renameSync(path, target));
}

function orCannotWrite<Result>(work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    throw writeFailure(error);
  }
}

function writeFailure(error: unknown): Error {
  switch ((error as NodeJS.ErrnoException).code) {
    case 'ENAMETOOLONG':
    case 'EINVAL':
      return downloadFailures.badName();
    case 'ENOSPC':
    case 'EDQUOT':
      return downloadFailures.diskFull();
    default:
      return downloadFailures.cannotWrite();
  }
}

/** Whether the name can stand in a folder at all. */
export function isFileName(name: string): boolean {
  return (
    name !== '' && name !== '.' && name !== '..' && !name.includes('\0') && basename(name) === name
  );
}
