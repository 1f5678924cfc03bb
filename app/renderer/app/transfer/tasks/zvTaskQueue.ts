import { TaskQueue } from './taskQueue';
import type { TaskQueueState } from './vocabulary';

/** A queue as its owners and the transfer list use it. Its figures are current and cost nothing. */
export class zvTaskQueue extends TaskQueue {
  getState(): TaskQueueState {
    return this.state_;
  }

  clear(): void {
    this.clearAllTask();
  }

  /** Failed and paused tasks wait for their turn again; those that wait keep theirs. */
  restart(): void {
    this.finishAdding();
    for (const task of this.tasks_.keys()) task.takeUp();
  }

  /** What the user has paused stays so. */
  retry(): void {
    this.finishAdding();
    for (const task of this.getErrorTasks()) task.restart();
  }

  pause(): void {
    this.finishAdding();
    for (const task of this.tasks_.keys()) if (!task.isFinish()) task.pause();
  }

  getTotal(): number {
    return this.size();
  }

  getProcessingCount(): number {
    return this.tally_.counts.process;
  }

  getErrorCount(): number {
    return this.tally_.counts.error;
  }

  getDoneCount(): number {
    return this.tally_.counts.done;
  }

  getExecuteCount(): number {
    return this.size() - this.tally_.counts.done - this.tally_.counts.stop;
  }

  getAliveTaskCount(): number {
    return this.countAlive_();
  }

  /** The tasks with all that their folders hold. */
  getTotalSubTaskCnt(): number {
    return this.tally_.sums.subTasks;
  }

  getFailedFileCount(): number {
    return this.tally_.sums.failedFiles;
  }

  getFailedFolderCount(): number {
    return this.tally_.sums.failedFolders;
  }

  getCutOffCount(): number {
    return this.tally_.sums.cutOff;
  }

  /** All bytes that have arrived, also by tasks that have left. */
  getArrived(): number {
    return this.tally_.speed.total;
  }

  getSize(): number {
    return this.tally_.sums.size;
  }

  getProcessed(): number {
    return this.tally_.sums.processed;
  }

  getScanProcessed(): number {
    return this.tally_.sums.scanProcessed;
  }

  getProcessedPercent(): number {
    const { processed, countedSize } = this.tally_.sums;
    return countedSize === 0 ? 0 : processed / countedSize;
  }

  getScanProcessedPercent(): number {
    const { scanProcessed, size } = this.tally_.sums;
    return size === 0 ? 0 : scanProcessed / size;
  }
}
