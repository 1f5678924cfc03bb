import { setTimeout as delay } from 'node:timers/promises';
import { flushFolder } from './diskFlush';

/** After a flush of a folder, the names that come within so many milliseconds share the next one. */
const REST = 40;

/** Brings new names in folders to the disk: until then a power cut may undo a rename. */
export class FolderFlushes {
  /** By folder: the flush that has not begun yet, and the end of the last one's rest. */
  private readonly next = new Map<string, Promise<void>>();
  private readonly rested = new Map<string, Promise<void>>();

  constructor(private readonly flushNow: (folder: string) => Promise<void> = flushFolder) {}

  /** Resolves when a flush that began after this call has ended. Never rejects. */
  flush(folder: string): Promise<void> {
    const waiting = this.next.get(folder);
    if (waiting) return waiting;
    const flushed = this.flushInTurn(folder);
    const rested = flushed.then(async () => {
      await delay(REST);
      if (this.rested.get(folder) === rested) this.rested.delete(folder);
    });
    this.next.set(folder, flushed);
    this.rested.set(folder, rested);
    return flushed;
  }

  private async flushInTurn(folder: string): Promise<void> {
    await this.rested.get(folder);
    this.next.delete(folder);
    // Some systems can't open a folder, and some file systems can't flush one.
    await this.flushNow(folder).catch(() => {});
  }
}
