import { Observable } from '@transfer/tasks/observable';
import type { TaskQueueState, TaskState } from '@transfer/tasks/vocabulary';
import type { BaseTask } from '@transfer/offline/baseTask';
import { uploadConfig } from './uploadConfig';
import type { WebBelongTask } from './webBelongTask';

const CALC_INTERVAL = 1000;

interface QueueEvents {
  statechange: [state: TaskQueueState, oldState: TaskQueueState];
  complete: [];
  error: [];
  pause: [];
  speedchange: [speed: number];
  processedchange: [processed: number];
}

/**
 * Moves tasks from waiting through readying to processing, within two limits. Every unfinished
 * task stands in one of the three lists, and the lists change before a task's state does.
 */
export class UploadTaskQueue extends Observable<QueueEvents> {
  private readonly _name: string;
  private _scan_thread = uploadConfig.scanThread;
  private _upload_thread = uploadConfig.uploadThread;
  private readonly _queue: BaseTask[] = [];
  private _waiting: BaseTask[] = [];
  private _readying: BaseTask[] = [];
  private _processing: BaseTask[] = [];
  private _state: TaskQueueState = 'idle';
  private _speed = 0;
  private _total_size = 0;
  private _processed = 0;
  private _last_calc_speed_time = 0;
  private _last_calc_processed_time = 0;

  constructor({ name = 'taskQueue' } = {}) {
    super();
    this._name = name;
    this.$on('statechange', (state) => this.handleQueueStateChange(state));
  }

  getName(): string {
    return this._name;
  }
  getProcessed(): number {
    return this._processed;
  }
  getTotalSize(): number {
    return this._total_size;
  }
  getProcessedPercent(): number {
    return this._processed / this._total_size;
  }
  changeThread(kind: 'scan' | 'upload', count: number): void {
    if (kind === 'scan') this._scan_thread = count;
    if (kind === 'upload') this._upload_thread = count;
  }

  tail(task: BaseTask): void {
    this._queue.push(task);
    this._waiting.push(task);
    this.bindEvent(task);
  }
  head(task: BaseTask): void {
    this._queue.unshift(task);
    this._waiting.unshift(task);
    this.bindEvent(task);
  }

  changeState(state: TaskQueueState): void {
    const oldState = this._state;
    this._state = state;
    if (state !== oldState) this.$emit('statechange', state, oldState);
  }
  getState(): TaskQueueState {
    return this._state;
  }

  removeTask(task: BaseTask): void {
    if (!takeOut(this._queue, task)) return;
    this.unlist(task);
    if (this._queue.length === 0) this.changeState('idle');
    else if (this.isComplete()) this.changeState('complete');
    else this.moveOn();
    this._total_size -= task.getSize();
    this._processed = Math.max(0, this._processed - task.getProcessed());
  }

  hasProcessingTask(): boolean {
    return this._processing.length > 0;
  }
  getExecuteTasks(): BaseTask[] {
    return this._queue.filter((task) => !task.isDone());
  }
  getDoneTasks(): BaseTask[] {
    return this._queue.filter((task) => task.isDone());
  }
  getAllTasks(): BaseTask[] {
    return this._queue;
  }
  getWaitingTasks(): BaseTask[] {
    return this._waiting;
  }
  getReadyingTasks(): BaseTask[] {
    return this._readying;
  }
  getProcessTasks(): BaseTask[] {
    return this._processing;
  }
  getErrorTasks(): BaseTask[] {
    return this._waiting.filter(hasFailed);
  }
  getTotal(): number {
    return this._queue.length;
  }
  getWaitingCount(): number {
    return this._waiting.length;
  }
  getReadyingCount(): number {
    return this._readying.length;
  }
  getProcessingCount(): number {
    return this._processing.length;
  }
  getDoneCount(): number {
    return this.getDoneTasks().length;
  }
  getErrorCount(): number {
    return this.getErrorTasks().length;
  }
  getExecuteCount(): number {
    const count = this.getExecuteTasks().length;
    console.log('getExecuteCount:', count);
    return count;
  }

  run(): void {
    const free = this._scan_thread - this._readying.length;
    if (free < 1) return;
    const tasks = this.getTasksFromWaiting(free);
    this._readying.push(...tasks);
    for (const task of tasks) task.start();
    this.changeState('running');
  }

  start(): void {
    this.changeState('running');
    this.run();
  }

  restart(): void {
    if (this._state === 'idle' || this._state === 'complete') return;
    if (this._state !== 'running') for (const task of this._waiting) task.changeState('wait', true);
    this.start();
  }

  pause(): void {
    if (this._state !== 'running' && this._state !== 'error') return;
    this._readying = [];
    this._processing = [];
    this._waiting = this.getExecuteTasks();
    this.changeState('pause');
    for (const task of this.getExecuteTasks()) task.changeState('pause', true);
    this.$emit('pause');
  }

  clear(): void {
    for (const task of [...this._queue]) task.destroy();
  }

  isComplete(): boolean {
    return !this.isRunning() && this._waiting.length === 0;
  }
  isPause(): boolean {
    return !this.isRunning() && this._waiting.length > 0 && this._waiting.every(isPaused);
  }
  isError(): boolean {
    return !this.isRunning() && this._waiting.every(isResting) && this._waiting.some(hasFailed);
  }
  isRunning(): boolean {
    return this._readying.length + this._processing.length > 0;
  }
  getSpeed(): number {
    return this._speed;
  }

  private bindEvent(task: BaseTask): void {
    this._total_size += task.getSize();
    task.$on('statechange', (_, state, old) => this.handleTaskStateChange(task, state, old));
    task.$on('speedchange', () => this.calcSpeed());
    task.$on('processedchange', () => this.calcProcessed());
    task.$on('sizeadd', (_, added) => (this._total_size += added));
  }

  private handleTaskStateChange(task: BaseTask, state: TaskState, oldState: TaskState): void {
    // A hook may have moved the task on, and a removed task is none of the queue's business.
    if (state !== task.getState() || !this._queue.includes(task)) return;
    if (state === 'readydone') this.getReadyTaskToRun();
    else if (state === 'process') this.getWaitingTaskToReady();
    else if (state === 'pause' || state === 'error') this.handleOneTaskRest(task);
    else if (state === 'stop') this.removeTask(task);
    else if (state === 'done') this.handleOneTaskDone(task);
    else if (state === 'wait') this.startTask(task, oldState);
  }

  private handleOneTaskDone(task: BaseTask): void {
    this.unlist(task);
    if (this.isComplete()) this.settle('complete');
    else this.moveOn();
  }

  private handleOneTaskRest(task: BaseTask): void {
    if (!this._waiting.includes(task)) {
      this.unlist(task);
      this._waiting.push(task);
    }
    this.moveOn();
  }

  private startTask(task: BaseTask, oldState: TaskState): void {
    if (oldState === 'done') this._waiting.push(task);
    if (oldState !== 'error' && oldState !== 'pause') return;
    const parent = task.getParent();
    if (parent?.getType() === 'belong') (parent as WebBelongTask).tryRunBySubTask();
    else this.run();
  }

  /** A task has left its place: others fill it, unless none is left that can. */
  private moveOn(): void {
    if (this.isError()) return this.settle('error');
    if (this.isPause()) return this.settle('pause');
    this.getReadyTaskToRun();
    this.getWaitingTaskToReady();
  }

  private settle(state: 'complete' | 'error' | 'pause'): void {
    this.$emit(state);
    // A listener may have given the queue new work.
    if (!this.isRunning()) this.changeState(state);
  }

  private getWaitingTaskToReady(): void {
    if (this._state === 'running') this.run();
  }

  private getReadyTaskToRun(): void {
    if (this._processing.length >= this._upload_thread) return;
    const task = this._readying.find((each) => each.getState() === 'readydone');
    if (!task) return;
    takeOut(this._readying, task);
    this._processing.push(task);
    task.changeState('process');
  }

  private getTasksFromWaiting(count: number): BaseTask[] {
    const taken: BaseTask[] = [];
    while (taken.length < count) {
      const index = this._waiting.findIndex((task) => !isResting(task));
      if (index < 0) break;
      taken.push(...this._waiting.splice(index, 1));
    }
    return taken;
  }

  private unlist(task: BaseTask): void {
    [this._processing, this._readying, this._waiting].some((list) => takeOut(list, task));
  }

  private handleQueueStateChange(state: TaskQueueState): void {
    if (state !== 'running') this._speed = 0;
  }

  private calcSpeed(): void {
    if (performance.now() - this._last_calc_speed_time < CALC_INTERVAL) return;
    this._last_calc_speed_time = performance.now();
    this._speed = this._processing.reduce((sum, task) => sum + task.getSpeed(), 0);
    this.$emit('speedchange', this._speed);
  }

  private calcProcessed(): void {
    if (performance.now() - this._last_calc_processed_time < CALC_INTERVAL) return;
    this._last_calc_processed_time = performance.now();
    this._processed = this._queue.reduce((sum, task) => sum + task.getProcessed(), 0);
    this.$emit('processedchange', this._processed);
  }
}

const isPaused = (task: BaseTask) => task.getState() === 'pause';
const hasFailed = (task: BaseTask) => task.getState() === 'error';
const isResting = (task: BaseTask) => isPaused(task) || hasFailed(task);

function takeOut(list: BaseTask[], task: BaseTask): boolean {
  const index = list.indexOf(task);
  if (index >= 0) list.splice(index, 1);
  return index >= 0;
}
