import { TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

/** Sums over tasks. Stopped and failed tasks add to `size` and `subTasks` only. */
export interface Sums {
  size: number;
  speed: number;
  countedSize: number;
  processed: number;
  scanProcessed: number;
  subTasks: number;
  /** With what folders hold. A folder counts only when it failed as one. */
  failedFiles: number;
  failedFolders: number;
  /** Those that wait for a service that is away. */
  cutOff: number;
}

/** What one task has added; its holder keeps it, to take it away again. */
export type Share = Sums & { state: TaskState };

export type Counts = Record<TaskState, number>;

/** Counts and sums of many tasks, kept up to date task by task: none of it walks them all. */
export class Tally {
  readonly counts = Object.fromEntries(
    Object.values(TaskState).map((state) => [state, 0]),
  ) as Counts;
  readonly sums: Sums = {
    size: 0,
    speed: 0,
    countedSize: 0,
    processed: 0,
    scanProcessed: 0,
    subTasks: 0,
    failedFiles: 0,
    failedFolders: 0,
    cutOff: 0,
  };

  /** Takes the task in, or puts what it says now in place of what it said before. */
  measure(task: zvTask, before: Share | undefined): Share {
    this.forget(before);
    const share = shareOf(task);
    this.add_(share, 1);
    return share;
  }

  forget(share: Share | undefined): void {
    if (share) this.add_(share, -1);
  }

  private add_(share: Share, sign: 1 | -1): void {
    const { counts, sums } = this;
    counts[share.state] += sign;
    sums.size += sign * share.size;
    sums.speed += sign * share.speed;
    sums.countedSize += sign * share.countedSize;
    sums.processed += sign * share.processed;
    sums.scanProcessed += sign * share.scanProcessed;
    sums.subTasks += sign * share.subTasks;
    sums.failedFiles += sign * share.failedFiles;
    sums.failedFolders += sign * share.failedFolders;
    sums.cutOff += sign * share.cutOff;
  }
}

/** Whole numbers only, so that taking a share away leaves nothing behind. */
function shareOf(task: zvTask): Share {
  const isCounted = !task.isStop() && !task.isFail();
  const size = whole(task.getSize());
  return {
    state: task.getState(),
    size,
    speed: task.isAlive() ? whole(task.getSpeed()) : 0,
    countedSize: isCounted ? size : 0,
    processed: isCounted ? whole(task.getProcessed()) : 0,
    scanProcessed: isCounted ? whole(task.getScanProcessed()) : 0,
    subTasks: 1 + task.getTotalSubTaskCnt(),
    failedFiles: task.getFailedFileCount(),
    failedFolders: task.getFailedFolderCount(),
    cutOff: task.isCutOff() ? 1 : 0,
  };
}

function whole(value: number): number {
  return Number.isFinite(value) ? Math.round(value) : 0;
}
