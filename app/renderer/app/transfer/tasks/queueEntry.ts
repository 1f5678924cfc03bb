import { LinkedNode } from './linkedList';
import type { Share } from './tally';
import type { TaskHolder } from './task';
import type { zvTask } from './zvTask';

export interface EntryOwner {
  moved(entry: QueueEntry, isSilent: boolean): void;
  progressed(entry: QueueEntry): void;
  release(entry: QueueEntry): void;
  coming(): Iterable<zvTask>;
}

/** All that a queue keeps of one task, in one object: thirty thousand may be added at once. */
export class QueueEntry extends LinkedNode<zvTask> implements TaskHolder {
  share: Share | undefined;

  constructor(
    task: zvTask,
    private readonly owner_: EntryOwner,
  ) {
    super(task);
  }

  moved(isSilent: boolean): void {
    this.owner_.moved(this, isSilent);
  }

  progressed(): void {
    this.owner_.progressed(this);
  }

  release(): void {
    this.owner_.release(this);
  }

  coming(): Iterable<zvTask> {
    return this.owner_.coming();
  }
}
