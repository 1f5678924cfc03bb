import {
  closeSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { DiskFlush } from '@base/diskFlush';
import { FolderFlushes } from '@base/folderFlushes';
import { withoutPath } from '@base/log/withoutPath';
import { logger } from '../common';

/** Entries that are only appended: a crash costs none but the one that is just being written. */
export class ClaimFile<Entry> {
  /** Resolves when all that was appended lies on the disk. Only a power cut can cost it before. */
  flushed = Promise.resolve();
  private descriptor: number;
  private readonly flushes = new FolderFlushes(() => new DiskFlush(this.descriptor).end());

  constructor(private readonly path: string) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    this.descriptor = openSync(path, 'a', 0o600);
  }

  read(): Entry[] {
    const lines = readFileSync(this.path, 'utf8').split('\n');
    return lines.flatMap((line) => {
      try {
        return [JSON.parse(line) as Entry];
      } catch {
        return [];
      }
    });
  }

  append(entry: Entry): void {
    orTrace(() => {
      // On a line of its own, whatever has become of the last one.
      writeSync(this.descriptor, lineOf(entry));
      this.flushed = this.flushes.flush(this.path);
    });
  }

  /** In place of all that it holds. */
  replace(entries: readonly Entry[]): void {
    orTrace(() => {
      const path = `${this.path}.new`;
      writeFileSync(path, entries.map(lineOf).join(''), { mode: 0o600, flush: true });
      renameSync(path, this.path);
      const former = this.descriptor;
      this.descriptor = openSync(this.path, 'a', 0o600);
      closeSync(former);
    });
  }

  empty(): void {
    ftruncateSync(this.descriptor);
  }
}

function lineOf(entry: unknown): string {
  return `\n${JSON.stringify(entry)}`;
}

/** This disk may be full, and that of a download not. */
function orTrace(write: () => void): void {
  try {
    write();
  } catch (error) {
    logger.error('[download] claims', withoutPath(error));
  }
}
