import type { ListedTask } from '@features/transfers';
import type { TaskState } from '@transfer/tasks';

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
  const active = tasks.filter((task) => !task.isDone());
  const done = new Set(tasks.filter((task) => task.isDone()));
  const sorted = (before?.completed ?? []).filter((task) => done.delete(task));
  const completed = done.size === 0 ? sorted : [...done, ...sorted].sort(newestFirst);
  return {
    states: new Set(tasks.map((task) => task.getState())),
    underWay: active.filter((task) => !task.isFail()),
    failed: active.filter((task) => task.isFail()),
    active,
    completed,
  };
}

function newestFirst(one: ListedTask, other: ListedTask): number {
  return timeOf(other) - timeOf(one);
}

function timeOf({ completeTime_ }: ListedTask): number {
  return completeTime_ ? completeTime_.getTime() : 0;
}
