import type { ListedTask } from '@features/transfers';
import { TaskState } from '@transfer/tasks';

/** The top-level tasks as the page divides them. */
export interface TaskGroups {
  states: Set<TaskState>;
  /** In the list's order: those under way or paused, the failed ones, and both together. */
  underWay: ListedTask[];
  failed: ListedTask[];
  active: ListedTask[];
  /** The most recent first. */
  completed: ListedTask[];
}

/** With the groups from `before`, the completed tasks need not be sorted all over again. */
export function groupTasks(tasks: readonly ListedTask[], before?: TaskGroups): TaskGroups {
  const states = new Set<TaskState>();
  const done = new Set<ListedTask>();
  let lastState: TaskState | undefined;
  for (const task of tasks) {
    const state = task.getState();
    if (state !== lastState) states.add((lastState = state));
    if (state === TaskState.DONE) done.add(task);
  }
  const active = pick(tasks, (state) => state !== TaskState.DONE);
  const hasFailed = states.has(TaskState.FAIL);
  const failed = hasFailed ? pick(active, (state) => state === TaskState.FAIL) : [];
  const underWay = hasFailed ? pick(active, (state) => state !== TaskState.FAIL) : active;
  const sorted = (before?.completed ?? []).filter((task) => done.delete(task));
  const completed = done.size === 0 ? sorted : [...done, ...sorted].sort(newestFirst);
  return { states, underWay, failed, active, completed };
}

/** A filter that makes room once: a list that grows step by step takes three times as long. */
function pick(tasks: readonly ListedTask[], isWanted: (state: TaskState) => boolean): ListedTask[] {
  const picked = tasks.slice();
  let count = 0;
  for (const task of tasks) if (isWanted(task.getState())) picked[count++] = task;
  picked.length = count;
  return picked;
}

function newestFirst(one: ListedTask, other: ListedTask): number {
  return timeOf(other) - timeOf(one);
}

function timeOf({ completeTime_ }: ListedTask): number {
  return completeTime_ ? completeTime_.getTime() : 0;
}
