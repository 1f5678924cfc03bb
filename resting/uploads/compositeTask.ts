/*
 * Lets a group of tasks appear as a single one. `adopt` ties a sub-task to this task and puts it
 * into the inner queue; from then on its progress and speed events make the sums here anew and
 * pass them upwards. Pausing goes to the queue alone, so a subclass has to follow the queue's
 * events to change its own state.
 */
import { BaseTask } from '@transfer/offline/baseTask';
import { support } from './support';
import { engineCodes } from './retMsgs';
import { UploadTaskQueue } from './uploadTaskQueue';

/** Runs its sub-tasks in a queue of its own, and stands as one task in its parent's. */
export abstract class CompositeTask extends BaseTask {
  protected readonly _task_queue: UploadTaskQueue;
  /** The sub-queue empties meanwhile, which is no success. */
  protected _is_destroyed = false;

  constructor(type: string, name: string) {
    super({ type });
    this._task_queue = new UploadTaskQueue({ name: `${name} taskQueue` });
  }

  override hasSubTask(): boolean {
    return true;
  }
  override canPause(): boolean {
    return support.sliceUpload();
  }
  getSubTasks(): BaseTask[] {
    return this._task_queue.getAllTasks();
  }
  getSubExecuteTasks(): BaseTask[] {
    return this._task_queue.getExecuteTasks();
  }
  getSubDoneTasks(): BaseTask[] {
    return this._task_queue.getDoneTasks();
  }

  calcProcessed(): void {
    // Summed afresh at each event, so nothing drifts. A failed task counts as nothing: 100 and 60
    // beside a failed 40 give 160.
    this._processed = this.getSubTasks().reduce(
      (sum, task) => (task.getState() === 'error' ? sum : sum + task.getProcessed()),
      0,
    );
    this.$emit('processedchange', this._processed);
  }

  calcSpeed(): void {
    this._speed = this._task_queue
      .getProcessTasks()
      .reduce((sum, task) => sum + task.getSpeed(), 0);
    this.$emit('speedchange');
  }

  override pause(): void {
    this._task_queue.pause();
  }

  override destroy(): void {
    if (this._is_destroyed) return;
    // Set before the sub-tasks go, as their end stirs the queue and its listeners check this flag.
    this._is_destroyed = true;
    // Asked before the change to 'stop', after which `isDone()` could no longer choose the list.
    const tasks = this.isDone() ? this.getSubDoneTasks() : this.getSubExecuteTasks();
    for (const task of tasks) task.destroy();
    this.changeState('stop');
  }

  protected adopt(task: BaseTask): void {
    // Parent and listeners come first, so the queue can't set off a task whose events go unheard.
    task.setParent(this);
    task.$on('processedchange', () => this.calcProcessed());
    task.$on('speedchange', () => this.calcSpeed());
    this._task_queue.tail(task);
  }

  /** Those that still run are left alone. */
  protected wakeSubTasks(): void {
    for (const task of this._task_queue.getWaitingTasks()) task.changeState('wait', true);
  }

  protected setFailedCount(count: number): void {
    // Sets the message only; the caller still has to change the state.
    this.setErrorInfo({ ret: engineCodes.subTasksFailed, msg: `${count}个文件（夹）上传失败` });
  }
}
