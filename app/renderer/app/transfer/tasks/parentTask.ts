import { PARENT_GRAPH } from './stateGraph';
import { TaskAction, TaskQueueState, TaskState } from './vocabulary';
import { zvTask, type TaskOptions } from './zvTask';
import { zvTaskQueue } from './zvTaskQueue';

export interface ParentOptions extends Omit<TaskOptions, 'type'> {
  /** A child was taken out before it was done. */
  hasLostSubTask?: boolean;
  isPartial?: boolean;
  isRetried?: boolean;
}

/** A folder or a group: its children run in a queue of its own, whose state and figures are its. */
export abstract class ParentTask extends zvTask {
  hasLostSubTask_: boolean;
  /** Something in it was skipped or taken out, however deep. */
  isPartial_: boolean;
  /** The user has tried it, or items in it, again since it failed. Each kind says for how long that counts. */
  isRetried_: boolean;
  readonly taskQueue_ = new zvTaskQueue();
  private childTasks_: zvTask[] = [];

  constructor(options: ParentOptions) {
    super(PARENT_GRAPH, { ...options, type: 'dir' });
    this.hasLostSubTask_ = options.hasLostSubTask ?? false;
    this.isPartial_ = options.isPartial ?? this.hasLostSubTask_;
    this.isRetried_ = options.isRetried ?? false;
    this.taskQueue_.$on('statechange', (state) => this.followQueue_(state));
    this.taskQueue_.$on('refresh', () => this.reportProgress_());
    this.taskQueue_.$on('taskChange', (child) => this.reportSubTask_(child));
  }

  /** The child doesn't run before it is queued. */
  addSubTask(child: zvTask): void {
    if (child.getParent() === this) return;
    child.setParent(this);
    this.childTasks_.push(child);
    if (child instanceof ParentTask && child.isPartial_) this.leaveOut_();
  }

  addSubTasks(children: readonly zvTask[]): void {
    for (const child of children) this.addSubTask(child);
  }

  removeSubTask(child: zvTask): void {
    this.removeSubTasks([child]);
  }

  /** Cancels those that aren't done. The task's state then follows from the rest. */
  removeSubTasks(children: readonly zvTask[]): void {
    if (children.some((child) => child.getParent() === this && !child.isWhole())) {
      this.hasLostSubTask_ = true;
      this.leaveOut_();
    }
    this.detach_(children);
  }

  protected detach_(children: readonly zvTask[]): void {
    this.taskQueue_.finishAdding();
    const leaving = new Set(children.filter((child) => child.getParent() === this));
    this.childTasks_ = this.childTasks_.filter((child) => !leaving.has(child));
    for (const child of leaving) {
      if (this.taskQueue_.hasTask(child)) this.taskQueue_.removeTask(child);
      else this.reportSubTask_(child);
      child.setParent(undefined);
      if (!child.isDone()) child.destroy();
    }
  }

  override destroy(): void {
    this.dropChildren_();
    super.destroy();
  }

  override isWhole(): boolean {
    return this.isDone() && this.hasAllSubTasks_();
  }

  override getSubTasks(): readonly zvTask[] {
    return this.childTasks_;
  }

  getSubExecuteTasks(): zvTask[] {
    return this.childTasks_.filter((child) => child.isExecute());
  }

  getSubErrorTask(): zvTask[] {
    return this.childTasks_.filter((child) => child.isFail());
  }

  getSubPauseTask(): zvTask[] {
    return this.childTasks_.filter((child) => child.isPause());
  }

  getSubDoneTask(): zvTask[] {
    return this.childTasks_.filter((child) => child.isFinish());
  }

  getSubTotalTaskCount(): number {
    return this.taskQueue_.getTotal();
  }

  getDoneTaskCount(): number {
    return this.taskQueue_.getDoneCount();
  }

  getSubErrTaskCount(): number {
    return this.taskQueue_.getErrorCount();
  }

  override getFailedFileCount(): number {
    return this.taskQueue_.getFailedFileCount();
  }

  override getFailedFolderCount(): number {
    const isOwnFailure = this.isFail() && this.getSubErrTaskCount() === 0;
    return isOwnFailure ? 1 : this.taskQueue_.getFailedFolderCount();
  }

  override isCutOff(): boolean {
    return super.isCutOff() || (this.isAlive() && this.taskQueue_.getCutOffCount() > 0);
  }

  getProcessingCount(): number {
    return this.taskQueue_.getProcessingCount();
  }

  getExecuteCount(): number {
    return this.taskQueue_.getExecuteCount();
  }

  /** Until the children are queued: what was known beforehand. */
  override getSize(): number {
    return this.taskQueue_.size() === 0 ? this.size_ : this.taskQueue_.getSize();
  }

  override getProcessed(): number {
    if (this.taskQueue_.size() > 0) return this.taskQueue_.getProcessed();
    return this.isDone() ? this.size_ : 0;
  }

  override getProcessedPercent(): number {
    return this.isDone() ? 1 : this.taskQueue_.getProcessedPercent();
  }

  override getSpeed(): number {
    return this.taskQueue_.getSpeed();
  }

  override getArrived(): number {
    return this.taskQueue_.getArrived();
  }

  override getScanProcessed(): number {
    return this.taskQueue_.getScanProcessed();
  }

  protected override enterState(state: TaskState, oldState: TaskState): void {
    if (state === TaskState.PAUSE) this.taskQueue_.pauseTasks();
    else if (state === TaskState.STOP) this.dropChildren_();
    else if (state === TaskState.DONE) this.completeTime_ ||= new Date();
    else if (state === TaskState.IDLE && oldState === TaskState.PAUSE) this.resumeSubTasks_();
    else if (state === TaskState.IDLE) this.taskQueue_.retry();
    // Only now: restored items that had arrived before may have been told of.
    if (state === TaskState.FAIL) this.isRetried_ = false;
    else if (oldState === TaskState.FAIL) this.isRetried_ = true;
  }

  override takeUp(): void {
    if (this.isFail()) this.taskQueue_.restart();
    super.takeUp();
  }

  /** The user tries something in it again. */
  noteRetry(): void {
    if (this.isFail()) this.isRetried_ = true;
    this.getParent()?.noteRetry();
  }

  /** The user may have paused some that are still to be queued, too. */
  private resumeSubTasks_(): void {
    this.taskQueue_.resumeTasks();
    for (const child of this.childTasks_) {
      if (this.taskQueue_.hasTask(child)) continue;
      child.giveOnlyIn(TaskState.PAUSE, TaskAction.START, { silent: true });
    }
  }

  /** Those that wait begin to run; with none left to do, the task is done. */
  protected queueSubTasks_(): void {
    this.taskQueue_.addTasks(this.childTasks_);
  }

  protected leaveOut_(): void {
    this.isPartial_ = true;
    this.getParent()?.leaveOut_();
  }

  protected hasAllSubTasks_(): boolean {
    return !this.hasLostSubTask_ && this.childTasks_.every((child) => child.isWhole());
  }

  protected followQueue_(state: TaskQueueState): void {
    if (state === TaskQueueState.DONE) this.complete();
    else if (state === TaskQueueState.FAIL && !this.canGoOn_()) this.reject();
    else if (state === TaskQueueState.PAUSE) this.pauseNoAction();
    else if (state === TaskQueueState.RUNNING) this.followRunning_();
  }

  /** It is paused, and so is some of what it holds: what has failed is told once the rest has ended. */
  private canGoOn_(): boolean {
    return this.isPause() && this.childTasks_.some((child) => child.isPause());
  }

  /** A pause that is queued ahead is not undone by a report from before it. */
  private followRunning_(): void {
    if (this.taskQueue_.onlyPrepares || this.isRunning()) return;
    this.giveOnlyIn(this.getState(), TaskAction.RUN, { noAction: true });
  }

  private reportSubTask_(child: zvTask): void {
    this.follower?.changedWithin(this);
    this.$emit('subTaskChange', child);
    this.getParent()?.reportSubTask_(child);
  }

  protected dropChildren_(): void {
    this.taskQueue_.clear();
    for (const child of this.childTasks_.splice(0)) if (!child.isDone()) child.destroy();
  }
}
