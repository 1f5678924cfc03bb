import { TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

const SUMS = ['size', 'speed', 'countedSize', 'processed', 'scanProcessed', 'subTasks'] as const;

/** Sums over tasks. Stopped and failed tasks add to `size` and `subTasks` only. */
export type Sums = Record<(typeof SUMS)[number], number>;

export type Counts = Record<TaskState, number>;

/** Counts and sums of many tasks, kept up to date task by task: none of it walks them all. */
export class Tally {
  readonly counts = Object.fromEntries(
    Object.values(TaskState).map((state) => [state, 0]),
  ) as Counts;
  readonly sums = Object.fromEntries(SUMS.map((name) => [name, 0])) as Sums;
  private readonly shares_ = new Map<zvTask, Share>();

  /** Takes the task in, or puts what it says now in place of what it said before. */
  measure(task: zvTask): void {
    const before = this.shares_.get(task);
    if (before) this.add_(before, -1);
    const share = shareOf(task);
    this.shares_.set(task, share);
    this.add_(share, 1);
  }

  forget(task: zvTask): void {
    const share = this.shares_.get(task);
    if (share) this.add_(share, -1);
    this.shares_.delete(task);
  }

  private add_(share: Share, sign: 1 | -1): void {
    this.counts[share.state] += sign;
    for (const name of SUMS) this.sums[name] += sign * share[name];
  }
}

type Share = Sums & { state: TaskState };

/** Whole numbers only, so that taking a share away leaves nothing behind. */
function shareOf(task: zvTask): Share {
  const isCounted = !task.isStop() && !task.isFail();
  const size = whole(task.getSize());
  return {
    state: task.getState(),
    size,
    speed: task.isRunning() ? whole(task.getSpeed()) : 0,
    countedSize: isCounted ? size : 0,
    processed: isCounted ? whole(task.getProcessed()) : 0,
    scanProcessed: isCounted ? whole(task.getScanProcessed()) : 0,
    subTasks: 1 + task.getTotalSubTaskCnt(),
  };
}

function whole(value: number): number {
  return Number.isFinite(value) ? Math.round(value) : 0;
}
