import { foldersAhead } from './foldersAhead';
import { ParentTask } from './parentTask';
import { TaskQueueState, TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

const WAITING_STATES: readonly TaskState[] = [TaskState.IDLE, TaskState.PENDING, TaskState.READY];

/**
 * The transfer of a folder, in either direction. It is done only when its preparation has ended and
 * every child that this found is done or was taken out.
 */
export abstract class FolderTask extends ParentTask {
  readonly treeTask_ = true;
  /** The folder exists at the destination, and the children are known. */
  hasPreload_ = false;
  private isPreparing_ = false;
  protected isDestroyed_ = false;

  /**
   * Gives a restored folder the children that its preparation had found. Those of a paused folder
   * must have been built paused. Without this call the folder is prepared when its turn comes.
   */
  restoreSubTasks(children: readonly zvTask[]): void {
    this.hasPreload_ = true;
    this.addSubTasks(children);
    if (children.length > 0) this.queueSubTasks_();
  }

  override destroy(): void {
    this.isDestroyed_ = true;
    super.destroy();
  }

  /** Makes the folder at the destination and a task for each item. Never runs twice at once. */
  protected abstract prepare_(): Promise<zvTask[]>;

  /** `isWhole`: every item arrived. */
  protected abstract handleDone_(isWhole: boolean): void;

  protected override enterState(state: TaskState, oldState: TaskState): void {
    this.updateAhead_(state);
    super.enterState(state, oldState);
    if (state === TaskState.PENDING) this.handlePending_();
    else if (state === TaskState.RUNNING) this.handleRunning_();
    else if (state === TaskState.DONE) this.handleDone_(this.hasAllSubTasks_());
  }

  protected override followQueue_(state: TaskQueueState): void {
    if (state === TaskQueueState.PAUSE) foldersAhead.leave(this);
    // The user has taken up a child of a paused folder.
    else if (state === TaskQueueState.RUNNING && this.isPause()) this.endAhead_();
    super.followQueue_(state);
  }

  /** The task can be paused or cancelled while the preparation runs; what it found is kept. */
  private handlePending_(): void {
    this.setErrorInfo({});
    if (this.hasPreload_) return this.resolve();
    if (this.isPreparing_) return;
    this.isPreparing_ = true;
    this.prepare_()
      .finally(() => (this.isPreparing_ = false))
      .then((children) => this.adopt_(children))
      .catch((failure: unknown) => {
        if (!this.isPause()) this.fail_(failure);
      });
  }

  private adopt_(children: zvTask[]): void {
    if (this.isDestroyed_) return children.forEach((child) => child.destroy());
    this.hasPreload_ = true;
    this.addSubTasks(children);
    if (!this.isPause()) foldersAhead.join(this);
    this.resolve();
  }

  /** A folder of small files may be done before its turn comes. */
  beginAhead(): void {
    this.taskQueue_.onlyPrepares = true;
    this.queueSubTasks_();
  }

  /** Resumed before it had its turn, it still waits for it. */
  private updateAhead_(state: TaskState): void {
    if (state === TaskState.PAUSE) foldersAhead.leave(this);
    else if (!WAITING_STATES.includes(state)) this.endAhead_();
    else if (this.taskQueue_.onlyPrepares) foldersAhead.rejoin(this);
  }

  private endAhead_(): void {
    foldersAhead.leave(this);
    this.taskQueue_.letRun();
  }

  private handleRunning_(): void {
    if (!this.hasPreload_) throw new Error('The folder was not prepared');
    this.queueSubTasks_();
  }
}
