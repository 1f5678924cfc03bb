import { namespace as diskServices } from '@shared/requests/diskServices';
import { Observable } from '../tasks/observable';
import type { TaskQueueState, TaskState } from '../tasks';
import type { OfflineTask } from './offlineTask';

const POLL_INTERVAL = 10_000;
const REMOVAL_DELAY = 500;

interface Events {
  /** A task, or the state of the queue, is other than before. */
  refresh: [];
  /** The service has put a task's result into the drive. */
  arrived: [task: OfflineTask];
  /** Somebody has deleted them on another machine. */
  gone: [tasks: OfflineTask[]];
}

const service = () => diskServices('PERSON');

/** Follows the service's offline downloads by asking for their list from time to time. */
export class OfflineTaskQueue extends Observable<Events> {
  private _queue: OfflineTask[] = [];
  private readonly _task_map = new Map<string, OfflineTask>();
  private _updating_timer: ReturnType<typeof setInterval> | undefined;
  private _remove_task_ids: string[] = [];
  private lazyTimer: ReturnType<typeof setTimeout> | undefined;
  private _state: TaskQueueState = 'idle';
  private readonly removeNow = () => void this.lazyRemoveTask();

  head(task: OfflineTask): void {
    if (this.adopt(task)) this._queue.unshift(task);
  }

  tail(task: OfflineTask): void {
    if (this.adopt(task)) this._queue.push(task);
  }

  /** Also one that the service has still to forget. */
  hasTask(task: Pick<OfflineTask, 'getId'>): boolean {
    return this._task_map.has(task.getId()) || this._remove_task_ids.includes(task.getId());
  }

  getState(): TaskQueueState {
    return this._state;
  }
  changeState(state: TaskQueueState): void {
    this._state = state;
    this.$emit('refresh');
  }

  getAllTasks(): readonly OfflineTask[] {
    return this._queue;
  }
  getTotal(): number {
    return this._queue.length;
  }
  getExecuteTasks(): OfflineTask[] {
    return this._queue.filter((task) => !task.isDone());
  }
  getExecuteCount(): number {
    return this.getExecuteTasks().length;
  }
  getDoneTasks(): OfflineTask[] {
    return this._queue.filter((task) => task.isDone());
  }
  getDoneCount(): number {
    return this.getDoneTasks().length;
  }
  getErrorTasks(): OfflineTask[] {
    return this._queue.filter((task) => task.isFail());
  }
  getErrorCount(): number {
    return this.getErrorTasks().length;
  }
  getPauseTasks(): OfflineTask[] {
    return this._queue.filter((task) => task.isPause());
  }
  getProcessingTasks(): OfflineTask[] {
    return this._queue.filter((task) => !task.isFail() && !task.isDone());
  }
  getProcessingCount(): number {
    return this._queue.filter((task) => task.isAlive()).length;
  }

  isComplete(): boolean {
    return this.getExecuteCount() === 0;
  }
  isPause(): boolean {
    const unfinished = this.getExecuteTasks();
    return unfinished.length > 0 && unfinished.every((task) => task.isPause());
  }
  isError(): boolean {
    const unfinished = this.getExecuteTasks();
    const isAtRest = unfinished.every((task) => task.isFail() || task.isPause());
    return isAtRest && unfinished.some((task) => task.isFail());
  }
  isRunning(): boolean {
    return this._queue.some((task) => task.isRunning());
  }

  /** Follows the service until no task is unfinished. */
  start(): void {
    if (this._queue.length === 0) return;
    if (this.isComplete()) return this.changeState('complete');
    if (this.getExecuteTasks().every((task) => task.isFail())) return this.changeState('error');
    this.changeState('running');
    if (this._updating_timer) return;
    this._updating_timer = setInterval(() => void this.updateTaskStatus(), POLL_INTERVAL);
    for (const task of this.getExecuteTasks()) if (!task.isFail()) task.start();
  }

  /** Sets failed and paused tasks going again. */
  restart(): void {
    if (this._state === 'idle' || this._state === 'complete') return;
    for (const task of this.getExecuteTasks()) task.changeState(task.isFail() ? 'wait' : 'process');
    this.start();
  }

  /** Stops following; the service goes on. */
  pause(): void {
    this.stopPolling();
    const unfinished = this.getExecuteTasks();
    for (const task of unfinished) task.changeState('pause');
    if (unfinished.length > 0) this.changeState('pause');
  }

  /** A failed request is made good by the next one. */
  async updateTaskStatus(): Promise<void> {
    const followed = this.getExecuteTasks();
    const answer = await service()
      .fetchOfflineDownloadList()
      .catch(() => undefined);
    if (!answer) return;
    const records = new Map(answer.task_list?.map((record) => [record.task_id ?? '0', record]));
    for (const [id, record] of records) this._task_map.get(id)?.follow(record);
    const gone = followed.filter((task) => answer.task_list && !records.has(task.getId()));
    if (gone.length > 0) this.$emit('gone', gone);
    if (this.isComplete()) this.stopPolling();
    this.$emit('refresh');
  }

  /**
   * The service forgets the task, too, together with those that go at about the same time. It is asked
   * until it agrees, or what was cancelled would still arrive.
   */
  removeTask(task: OfflineTask): void {
    this._queue = this._queue.filter((each) => each !== task);
    this._task_map.delete(task.getId());
    this._remove_task_ids = [...this._remove_task_ids, task.getId()];
    this.removeSoon(REMOVAL_DELAY);
    if (this._queue.length === 0) this.changeState('idle');
    else this.settle();
  }

  async lazyRemoveTask(): Promise<void> {
    clearTimeout(this.lazyTimer);
    this.lazyTimer = undefined;
    const taskIds = this._remove_task_ids;
    if (taskIds.length === 0) return;
    try {
      await service().deleteOfflineDownloadTask({ taskIds });
      this._remove_task_ids = this._remove_task_ids.filter((id) => !taskIds.includes(id));
    } catch (error) {
      console.error(error);
      this.removeSoon(POLL_INTERVAL);
      // A service that is back goes on with it at once.
      window.addEventListener('online', this.removeNow, { once: true });
    }
  }

  private removeSoon(delay: number): void {
    this.lazyTimer ??= setTimeout(this.removeNow, delay);
  }

  private adopt(task: OfflineTask): boolean {
    if (this.hasTask(task)) return false;
    this._task_map.set(task.getId(), task);
    task.$on('statechange', (...change) => this.handleTaskStateChange(...change));
    return true;
  }

  private handleTaskStateChange(changed: unknown, state: TaskState, oldState: TaskState): void {
    const task = changed as OfflineTask;
    if (state === 'stop') this.removeTask(task);
    else if (state === 'wait') this.startTask(task, oldState);
    else if (state === 'done') this.handleTaskDone(task);
    else if (state === 'error' || state === 'pause') this.settle();
    // The service goes on with a paused one.
    else if (state === 'process' && this._state === 'pause') this.changeState('running');
    this.$emit('refresh');
  }

  /** A failed task goes on only once the service has agreed. */
  private startTask(task: OfflineTask, oldState: TaskState): void {
    if (oldState === 'error') void this.retry(task);
    this.changeState('running');
  }

  private async retry(task: OfflineTask): Promise<void> {
    try {
      await service().continueOfflineDownloadTask({ taskIds: [task.getId()] });
    } catch {
      return task.changeState('error');
    }
    task.changeState('wait');
    this.start();
  }

  private handleTaskDone(task: OfflineTask): void {
    this.$emit('arrived', task);
    this.settle();
  }

  /** Once nothing is under way any more, the queue says how it ended. */
  private settle(): void {
    if (this.isComplete()) this.changeState('complete');
    else if (this.isError()) this.changeState('error');
    else if (this.isPause()) this.changeState('pause');
  }

  private stopPolling(): void {
    clearInterval(this._updating_timer);
    this._updating_timer = undefined;
  }
}
