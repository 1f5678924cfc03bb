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
  const active: ListedTask[] = [];
  const underWay: ListedTask[] = [];
  const failed: ListedTask[] = [];
  let lastState: TaskState | undefined;
  for (const task of tasks) {
    const state = task.getState();
    if (state !== lastState) states.add((lastState = state));
    if (state === TaskState.DONE) done.add(task);
    else {
      active.push(task);
      (state === TaskState.FAIL ? failed : underWay).push(task);
    }
  }
  const sorted = (before?.completed ?? []).filter((task) => done.delete(task));
  const completed = done.size === 0 ? sorted : [...done, ...sorted].sort(newestFirst);
  return { states, underWay, failed, active, completed };
}

function newestFirst(one: ListedTask, other: ListedTask): number {
  return timeOf(other) - timeOf(one);
}

function timeOf({ completeTime_ }: ListedTask): number {
  return completeTime_ ? completeTime_.getTime() : 0;
}
