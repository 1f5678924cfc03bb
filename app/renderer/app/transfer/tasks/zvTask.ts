import { LONGEST_OUTAGE } from '@base/outage';
import type { TransferEvent } from '@bridge';
import type { ShareProtocol } from '@shared/requests/addressRequests';
import type { ParentTask } from './parentTask';
import type { StateGraph } from './stateGraph';
import { outlastOutage } from './outlastOutage';
import { Task } from './task';
import { ALIVE_STATES, TaskAction, TaskState, toErrorInfo, type ErrorInfo } from './vocabulary';

export interface BatchInfo {
  batchId?: string;
  batchTotal?: number;
  batchIndex?: number;
}

/** What a shared group or a team space needs to know of an upload. */
export interface ExtraInfo {
  owner?: { share_root_dir_uin: number; share_root_dir_key: string };
  nickName?: string;
  uploadUin?: number;
  team_uin?: number;
  /** The key of the wish that it came by: after a crash its other items are still to follow. */
  wish?: string;
  /** What the service knows the upload by, with all that a folder holds. Those of older clients have none. */
  upload_id?: string;
}

export interface TaskOptions extends BatchInfo {
  name: string;
  size?: number;
  type: 'file' | 'dir';
  bizType: 'upload' | 'download' | 'belong';
  /** The kind of space that it goes into or comes from; `link` for somebody else's. */
  category?: string;
  /** Of a download: that link. */
  link?: ShareProtocol;
  /** Of a download: the local folder. */
  destPath?: string;
  /** Of an upload: the names of the cloud folder and those above it. */
  destPathText?: string;
  /** A restored task brings these along. */
  state?: TaskState;
  uniqueId?: string;
  errorInfo?: ErrorInfo;
  completeTime?: Date;
}

type Progress = Extract<TransferEvent, { type: 'process' }>['data'];

/** Seconds between two reports of an engine, at most. */
const LONGEST_SILENCE = 2;

let taskCount = 0;

/** An id for this run of the window; the engines know a task by it. */
export function generateTaskID(): string {
  return `${Date.now()}_${++taskCount}`;
}

/** What every transfer has. Nothing of it is reactive: a list asks the tasks that it shows. */
export abstract class zvTask extends Task {
  readonly id_ = generateTaskID();
  /** The id in the run that made the task. It tells the order in which the user chose them. */
  firstId_ = this.id_;
  /** The user has told it to go on, which it does once the safebox is open. */
  isAwaited_ = false;
  completeTime_: Date | '';
  protected name_: string;
  protected size_: number;
  protected speed_ = 0;
  protected processed_: number;
  private arrived_ = 0;
  protected isCutOff_ = false;
  private recordKey_: string | undefined;
  private errorInfo_: ErrorInfo;
  private batchInfo_: BatchInfo;
  private extraInfo_: ExtraInfo | undefined;
  private parentTask_: ParentTask | undefined;

  constructor(
    graph: StateGraph,
    private readonly given_: TaskOptions,
  ) {
    super(graph, given_.state);
    this.recordKey_ = given_.uniqueId;
    this.name_ = given_.name;
    this.size_ = given_.size ?? 0;
    this.completeTime_ = given_.completeTime ?? '';
    this.errorInfo_ = given_.errorInfo ?? {};
    this.processed_ = this.isDone() ? this.size_ : 0;
    this.batchInfo_ = given_;
  }

  /** The key of the task's record. Most children of a large tree are never asked for theirs. */
  get uniqueId_(): string {
    return (this.recordKey_ ||= crypto.randomUUID());
  }

  /** Cancels the task. A kind releases what it holds here: a failed task takes no stop. */
  destroy(): void {
    this.stop();
  }

  /** Drives the task towards a state, as far as its graph lets it. */
  changeState(wanted: TaskState): void {
    console.log(`task ${this.uniqueId_} change state ${wanted}`);
    switch (wanted) {
      case TaskState.IDLE:
      case TaskState.PENDING:
      case TaskState.READY:
        return this.isFail() ? this.restart() : this.start();
      case TaskState.PAUSE:
        if (this.isFail()) this.restart();
        return this.pause();
      case TaskState.RUNNING:
        return this.run();
      case TaskState.STOP:
        return this.stop();
      case TaskState.DONE:
        return this.resolve();
      case TaskState.FAIL:
        return this.reject();
    }
  }

  /** The user tries it again. */
  override restart(): void {
    this.getParent()?.noteRetry();
    super.restart();
  }

  /** The user has all go on: what has failed, and what was paused. */
  takeUp(): void {
    if (this.isFail()) this.restart();
    else if (!this.isFinish()) this.giveOnlyIn(TaskState.PAUSE, TaskAction.START);
  }

  /** It tries again without the user. No hook runs: to them a failed task's new beginning is the user's. */
  goOn(): void {
    this.giveOnlyIn(TaskState.FAIL, TaskAction.RESTART, { noAction: true });
  }

  override pause(): void {
    this.setAwaited(false);
    super.pause();
  }

  setAwaited(isAwaited: boolean): void {
    if (isAwaited === this.isAwaited_) return;
    this.isAwaited_ = isAwaited;
    this.follower?.changed(this);
  }

  /** For its record: what is awaited, with all in it, goes on in the next run, too. */
  getLastingState(): TaskState {
    return this.isPause() && this.isToGoOn_() ? TaskState.IDLE : this.getState();
  }

  private isToGoOn_(): boolean {
    return this.isAwaited_ || Boolean(this.getParent()?.isToGoOn_());
  }

  isIdle(): boolean {
    return this.getState() === TaskState.IDLE;
  }

  isPending(): boolean {
    return this.getState() === TaskState.PENDING;
  }

  isReady(): boolean {
    return this.getState() === TaskState.READY;
  }

  isRunning(): boolean {
    return this.getState() === TaskState.RUNNING;
  }

  isPause(): boolean {
    return this.getState() === TaskState.PAUSE;
  }

  isStop(): boolean {
    return this.getState() === TaskState.STOP;
  }

  isDone(): boolean {
    return this.getState() === TaskState.DONE;
  }

  isFail(): boolean {
    return this.getState() === TaskState.FAIL;
  }

  isFinish(): boolean {
    return this.isDone() || this.isStop();
  }

  /** Paused and failed tasks count too. */
  isExecute(): boolean {
    return !this.isFinish();
  }

  isAlive(): boolean {
    return ALIVE_STATES.includes(this.getState());
  }

  /** Done, and nothing of it was cancelled on the way. */
  isWhole(): boolean {
    return this.isDone();
  }

  getId(): string {
    return this.id_;
  }

  getUniqueId(): string {
    return this.uniqueId_;
  }

  getType(): TaskOptions['type'] {
    return this.given_.type;
  }

  getBizType(): TaskOptions['bizType'] {
    return this.given_.bizType;
  }

  getCategory(): string | undefined {
    return this.given_.category;
  }

  getLink(): ShareProtocol | undefined {
    return this.given_.link;
  }

  getDestPath(): string {
    return this.given_.destPath ?? '';
  }

  /** Of a download. */
  getSavePath(): string {
    return this.getDestPath();
  }

  getName(): string {
    return this.name_;
  }

  getSize(): number {
    return this.size_;
  }

  getSpeed(): number {
    return this.speed_;
  }

  getProcessed(): number {
    return this.processed_;
  }

  /** The bytes that have come since the window began. What had come before counts as processed only. */
  getArrived(): number {
    return this.arrived_;
  }

  getDestPathText(): string {
    return this.given_.destPathText || this.getDestPath();
  }

  /** A fraction between 0 and 1. */
  getProcessedPercent(): number {
    return this.size_ === 0 ? 1 : this.processed_ / this.size_;
  }

  /** The bytes that an upload has hashed. */
  getScanProcessed(): number {
    return 0;
  }

  getScanProcessedPercent(): number {
    return this.getSize() === 0 ? 0 : this.getScanProcessed() / this.getSize();
  }

  /** The files and folders below the task that count against the limit of tasks. */
  getTotalSubTaskCnt(): number {
    return 0;
  }

  getFailedFileCount(): number {
    return this.isFail() ? 1 : 0;
  }

  getFailedFolderCount(): number {
    return 0;
  }

  /** It waits for a service that is away. */
  isCutOff(): boolean {
    return this.isCutOff_ && this.isAlive();
  }

  getBatchInfo(): { batch_id?: string; batch_total?: number; current_index?: number } {
    const { batchId, batchTotal, batchIndex } = this.batchInfo_;
    return { batch_id: batchId, batch_total: batchTotal, current_index: batchIndex };
  }

  setBatchInfo(batchInfo: BatchInfo): void {
    this.batchInfo_ = batchInfo;
  }

  getExtraInfo(): ExtraInfo | undefined {
    return this.extraInfo_;
  }

  setExtraInfo(extraInfo: ExtraInfo | undefined): void {
    this.extraInfo_ = extraInfo;
  }

  getErrorInfo(): ErrorInfo {
    return this.errorInfo_;
  }

  setErrorInfo(errorInfo: ErrorInfo): void {
    this.errorInfo_ = errorInfo;
  }

  getParent(): ParentTask | undefined {
    return this.parentTask_;
  }

  setParent(parent: ParentTask | undefined): void {
    this.parentTask_ = parent;
  }

  getSubTasks(): readonly zvTask[] {
    return [];
  }

  hasSubTask(): boolean {
    return this.getSubTasks().length > 0;
  }

  /** An engine's report of a file on its way. Of one that goes on, the first tells of what was there, too. */
  protected followEngine_({ processed, speed = 0, flow_state }: Progress): void {
    this.arrive_(processed, speed * LONGEST_SILENCE);
    this.speed_ = speed;
    this.isCutOff_ = Boolean(flow_state);
    this.reportProgress_();
  }

  protected arrive_(processed: number, most = Infinity): void {
    this.arrived_ += Math.min(Math.max(0, processed - this.processed_), most);
    this.processed_ = processed;
  }

  /** A kind calls it when it has stored a new speed, progress or size. */
  protected reportProgress_(): void {
    this.holder?.progressed(this);
    this.$emit('speedUpdate');
  }

  /** Repeats a request while the service is away, and lets the list say so. */
  protected outlast_<Answer>(
    request: () => Promise<Answer>,
    isWanted: () => boolean,
  ): Promise<Answer> {
    const show = (isCutOff: boolean) => {
      if (isCutOff === this.isCutOff_) return;
      this.isCutOff_ = isCutOff;
      this.reportProgress_();
    };
    // Outside a queue its owner tries again, and saves the file from deletion before that.
    const longest = this.holder && LONGEST_OUTAGE;
    const outlasting = outlastOutage(request, isWanted, () => show(true), longest);
    return outlasting.finally(() => show(false));
  }

  /** For another turn. The way back to the beginning leads through a pause that nobody sees. */
  protected waitAgain_(): void {
    this.pauseSilent();
    this.giveOnlyIn(TaskState.PAUSE, TaskAction.START);
  }

  protected fail_(failure: unknown): void {
    this.setErrorInfo(toErrorInfo(failure));
    this.reject();
  }

  protected override hookFailed_(error: unknown): void {
    console.error(error);
    this.setErrorInfo(toErrorInfo(error));
  }
}
