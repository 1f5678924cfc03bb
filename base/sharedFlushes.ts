import { setTimeout as delay } from 'node:timers/promises';

/** Flushes of files or folders: those who ask while one is under way share the next. */
export class SharedFlushes {
  /** By path: the flush that has not begun yet, and the end of the last one with its rest. */
  private readonly next = new Map<string, Promise<void>>();
  private readonly rested = new Map<string, Promise<void>>();

  /** `rest`: milliseconds after each, in which more may come to share the next one. */
  constructor(
    private readonly flushNow: (path: string) => Promise<void>,
    private readonly rest = 0,
  ) {}

  /** Ends with a flush that began after this call. */
  flush(path: string): Promise<void> {
    const waiting = this.next.get(path);
    if (waiting) return waiting;
    const flushed = this.flushInTurn(path);
    const rested = flushed
      .catch(() => {})
      .then(async () => {
        if (this.rest > 0) await delay(this.rest);
        if (this.rested.get(path) === rested) this.rested.delete(path);
      });
    this.next.set(path, flushed);
    this.rested.set(path, rested);
    return flushed;
  }

  private async flushInTurn(path: string): Promise<void> {
    await this.rested.get(path);
    this.next.delete(path);
    await this.flushNow(path);
  }
}
