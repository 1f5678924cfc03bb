import { SpeedMeter } from '@base/speedMeter';
import { TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

/** Milliseconds. Nothing arrives while files are hashed, folders are made, or the user has paused all. */
const LONGEST_LULL = 10_000;

/** Sums over tasks. Stopped and failed tasks add to `size` and `subTasks` only. */
const NO_SUMS = {
  size: 0,
  countedSize: 0,
  processed: 0,
  scanProcessed: 0,
  subTasks: 0,
  /** With what folders hold. A folder counts only when it failed as one. */
  failedFiles: 0,
  failedFolders: 0,
  /** Those that wait for a service that is away. */
  cutOff: 0,
};
const NAMES = Object.keys(NO_SUMS) as (keyof Sums)[];

type Sums = typeof NO_SUMS;

/** What one task has added; its holder keeps it, to take it away again. */
export type Share = Sums & { state: TaskState; arrived: number };

/** Counts and sums of many tasks, kept up to date task by task: none of it walks them all. */
export class Tally {
  readonly counts = Object.fromEntries(
    Object.values(TaskState).map((state) => [state, 0]),
  ) as Record<TaskState, number>;
  readonly sums = { ...NO_SUMS };
  /** Small files end before they have a speed of their own: what has arrived by all of them tells it. */
  readonly speed = new SpeedMeter(undefined, LONGEST_LULL);

  /** Takes the task in, or puts what it says now in place of what it said before. */
  measure(task: zvTask, before: Share | undefined): Share {
    this.forget(before);
    const share = shareOf(task);
    this.add_(share, 1);
    if (before) this.speed.add(share.arrived - before.arrived);
    return share;
  }

  forget(share: Share | undefined): void {
    if (share) this.add_(share, -1);
  }

  private add_(share: Share, sign: 1 | -1): void {
    this.counts[share.state] += sign;
    for (const name of NAMES) this.sums[name] += sign * share[name];
  }
}

/** Whole numbers only, so that taking a share away leaves nothing behind. */
function shareOf(task: zvTask): Share {
  const isCounted = !task.isStop() && !task.isFail();
  const size = whole(task.getSize());
  return {
    state: task.getState(),
    size,
    arrived: task.getArrived(),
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
