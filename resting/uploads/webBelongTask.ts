import type { BaseTask } from '@transfer/offline/baseTask';
import { changeSoon } from './changeSoon';
import { CompositeTask } from './compositeTask';

export interface BelongInfo {
  name?: string;
}

/** A named group of uploads. */
export class WebBelongTask extends CompositeTask {
  private readonly _belong_info: BelongInfo;
  private _execute_size = 0;
  private _run_by_sub_task = false;

  constructor({ belongInfo = {} }: { belongInfo?: BelongInfo }) {
    super('belong', belongInfo.name || 'belong');
    this._belong_info = belongInfo;
    this._task_queue.$on('error', () => this.handleTaskQueueDone());
    this._task_queue.$on('statechange', (state) => {
      if (this._is_destroyed) return;
      if (state === 'idle') this.destroy();
      if (state === 'complete') this.changeState('done');
      if (state === 'pause') this.changeState('pause');
    });
  }

  getBelongInfo(): BelongInfo {
    return this._belong_info;
  }
  override getName(): string {
    return `${this._belong_info.name || 'belong'}_BelongTask`;
  }
  /** Of the sub-tasks that came since the group last ended. */
  getExecuteSize(): number {
    return this._execute_size;
  }
  getTotal(): number {
    return this._task_queue.getTotal();
  }

  addSubTask(task: BaseTask): void {
    this.adopt(task);
    this._size += task.getSize();
    this._execute_size += task.getSize();
    this.$emit('sizeadd', task.getSize());
  }

  removeSubExecuteTasks(): void {
    for (const task of this.getSubExecuteTasks()) this._task_queue.removeTask(task);
  }
  removeSubDoneTasks(): void {
    for (const task of this.getSubDoneTasks()) this._task_queue.removeTask(task);
  }

  /** One sub-task was resumed: it runs without waking its siblings. */
  tryRunBySubTask(): void {
    if (this._state === 'process') return this._task_queue.run();
    if (this._state !== 'pause' && this._state !== 'error') return;
    this._run_by_sub_task = true;
    this.changeState('wait');
  }

  override start(): void {
    if (!this._run_by_sub_task) this.wakeSubTasks();
    this.changeState('readying');
  }
  override readying(): void {
    changeSoon(this, 'readydone');
  }
  override process(): void {
    this._run_by_sub_task = false;
    this._task_queue.start();
  }
  override done(): void {
    this.closeRound();
  }
  override error(): void {
    this.closeRound();
  }

  private handleTaskQueueDone(): void {
    if (this._is_destroyed) return;
    this.setFailedCount(this._task_queue.getExecuteCount());
    this.changeState('error');
  }

  private closeRound(): void {
    for (const task of this.getSubDoneTasks()) task.setIgnoreCalcProcessed(true);
    this._execute_size = 0;
  }
}
