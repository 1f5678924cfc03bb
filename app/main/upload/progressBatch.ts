import type { TransferBatchItem, TransferCallback, TransferEvent } from '@bridge';

const FLUSH_INTERVAL = 1000;

/**
 * Gathers the progress of all running jobs into one delivery a second: every call of a window's
 * function is a message to that window. There is no timer: what is gathered waits for the next report.
 */
export class ProgressBatch {
  private readonly items_ = new Map<string, TransferBatchItem>();
  private deliver_?: (items: TransferBatchItem[]) => void;
  private lastFlush_ = -Infinity;

  constructor(private readonly now_: () => number = () => performance.now()) {}

  get hasReceiver(): boolean {
    return this.deliver_ !== undefined;
  }

  setTotalCallback(deliver: (items: TransferBatchItem[]) => void): void {
    this.deliver_ = deliver;
  }

  add(handle: string, callback: TransferCallback, event: TransferEvent): void {
    this.items_.set(handle, { callback, event });
    const now = this.now_();
    if (now - this.lastFlush_ < FLUSH_INTERVAL) return;
    const items = [...this.items_.values()];
    this.items_.clear();
    this.deliver_?.(items);
    this.lastFlush_ = now;
  }

  /** Drops what is gathered of a job, so that nothing old follows its end. */
  forget(handle: string): void {
    this.items_.delete(handle);
  }
}
