import type { TaskState } from '@transfer/tasks/vocabulary';
import type { BaseTask } from '@transfer/offline/baseTask';

/**
 * A hook runs before its state is announced, so it moves on only in the next turn. Whoever has
 * paused or stopped the task meanwhile wins.
 */
export function changeSoon(task: BaseTask, state: TaskState): void {
  const from = task.getState();
  setTimeout(() => task.getState() === from && task.changeState(state));
}
