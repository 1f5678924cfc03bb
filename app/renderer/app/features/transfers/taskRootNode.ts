import type { ListedTask } from './listedTask';

/** The top-level tasks in the order in which they are shown. */
export class TaskRootNode {
  private _kid_tasks: ListedTask[] = [];
  private readonly _kid_map = new Map<string, ListedTask>();

  addTasks(tasks: readonly ListedTask[]): void {
    for (const task of tasks) {
      this._kid_tasks.push(task);
      this._kid_map.set(task.getId(), task);
    }
  }

  unshiftTask(task: ListedTask): void {
    this._kid_tasks.unshift(task);
    this._kid_map.set(task.getId(), task);
  }

  removeTasks(tasks: readonly ListedTask[]): void {
    for (const task of tasks) this._kid_map.delete(task.getId());
    this._kid_tasks = this._kid_tasks.filter((task) => this._kid_map.has(task.getId()));
  }

  getTask(id: string): ListedTask | undefined {
    return this._kid_map.get(id);
  }

  getAllTasks(): readonly ListedTask[] {
    return this._kid_tasks;
  }
}
