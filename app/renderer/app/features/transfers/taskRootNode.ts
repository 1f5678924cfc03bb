import type { ListedTask } from './listedTask';

/** The top-level tasks in the order in which they are shown. */
export class TaskRootNode {
  private _kid_tasks: ListedTask[] = [];

  addTasks(tasks: readonly ListedTask[]): void {
    this._kid_tasks = this._kid_tasks.concat(tasks);
  }

  unshiftTask(task: ListedTask): void {
    this._kid_tasks.unshift(task);
  }

  removeTasks(tasks: readonly ListedTask[]): void {
    const gone = new Set(tasks);
    this._kid_tasks = this._kid_tasks.filter((task) => !gone.has(task));
  }

  getAllTasks(): readonly ListedTask[] {
    return this._kid_tasks;
  }
}
