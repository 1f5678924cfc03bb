import type { DownloadInfo, TransferEvent } from '@bridge';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { FILE_GRAPH, TaskState, zvTask, type ErrorInfo } from '../tasks';
import {
  categoryOf,
  taskOptionsOf,
  type DownloadOptions,
  type RecordedProgress,
} from './downloadOptions';
import { recordOf } from './downloadRecord';
import { fetchDownloadInfo } from './downloadRequests';
import type { TreeTask } from './treeTask';

const ADDRESS_EXPIRED = -403;
/** Milliseconds. An address holds for an hour. */
const SURELY_HOLDS = 30 * 60 * 1000;
/** The address names a content that the file no longer has. */
const CONTENT_GONE = -404;
/** Something has come to the file's place since it had its name. */
const NAME_TAKEN = -8005;
/** Arrives while it is being prepared: waiting for a place would take longer than its transfer. */
const SMALL_FILE = 1 << 20;

/** Milliseconds. File systems stamp their files by a coarser clock. */
const CLOCK_TOLERANCE = 20;

const failureTexts = new Map<number | undefined, string>([
  [30302, '文件写入失败，请检查文件路径'],
  [30122, '文件名异常，请修改后重试'],
  [-329215, '文件包含违规内容，无法下载'],
]);

/** Brings one cloud file into a local folder. */
export class FileTask extends zvTask {
  private downloadInfo_: DownloadInfo | null = null;
  private addressedAt_ = 0;
  /** The request for an address that the task is waiting for. */
  private request_: (() => Promise<DownloadInfo>) | undefined;
  /** The engine's task, while there is one. Reports of an earlier one are not heard. */
  private download_: { handle: string } | null = null;
  /** `name_` is the engine's: temporary files of that name are this task's. */
  private hasLocalName_: boolean;
  private creation_: Promise<void> | undefined;
  /** An engine task was stopped or lost, perhaps just as it put the file into its place. */
  private mayHaveArrived_: boolean;
  /** It was begun anew by itself, and that has brought nothing yet. */
  private isBegunAnew_ = false;

  constructor(
    private readonly options_: DownloadOptions,
    progress: RecordedProgress = {},
  ) {
    super(FILE_GRAPH, { ...taskOptionsOf(options_, progress), type: 'file' });
    this.hasLocalName_ = progress.localName !== undefined;
    this.mayHaveArrived_ = Boolean(options_.isResumed);
    if (this.isDone()) this.processed_ = this.size_;
  }

  getFileNode(): FileNode {
    return this.options_.fileNode;
  }

  getSavePath(): string {
    return this.options_.savePath;
  }

  getCategory(): ReturnType<typeof categoryOf> {
    return categoryOf(this.options_);
  }

  toRecord() {
    const record = recordOf(this, this.options_, this.hasLocalName_);
    return { ...record, downloadInfo_: this.isDone() ? {} : null };
  }

  override destroy(): void {
    if (!this.isDone()) this.deleteTempFile();
    super.destroy();
  }

  /** Ends the engine's task too; the files go when it has let go of them. */
  deleteTempFile(): void {
    this.stopDownloadNative_();
    if (!this.hasLocalName_) return;
    this.hasLocalName_ = false;
    bridge().download.discardDownload(this.id_, this.getSavePath(), this.name_);
  }

  /** The engine's task has its name before anybody ends it. */
  protected override leaveState(): void | Promise<void> {
    this.request_ = undefined;
    return this.creation_;
  }

  protected override enterState(state: TaskState): void | Promise<void> {
    this.isCutOff_ = false;
    // Whoever hears that it runs records its name, or its temporary files would be nobody's.
    if (state === TaskState.RUNNING) return this.fetch_();
    if (state === TaskState.PENDING) void this.handlePending_();
    else if (state === TaskState.PAUSE) this.stopDownloadNative_();
    else if (state === TaskState.STOP) this.deleteTempFile();
    else if (state === TaskState.DONE) this.handleDone_();
  }

  /** The task can be paused or cancelled while it waits for the answer. */
  private async handlePending_(hasItsTurn = false): Promise<void> {
    const isWanted = () => this.request_ === request;
    const folder = this.getParent() as TreeTask | undefined;
    const request = (this.request_ = () => fetchDownloadInfo(this.options_, folder?.addresses));
    this.setErrorInfo({});
    try {
      if (!this.downloadInfo_) this.addressedAt_ = Date.now();
      this.downloadInfo_ ??= await this.outlast_(request, isWanted);
      this.size_ = this.downloadInfo_.fileSize;
      if (!isWanted()) return;
      if (hasItsTurn || this.size_ <= SMALL_FILE) void this.fetch_();
      else this.resolve();
    } catch (failure) {
      if (isWanted()) this.fail_(failure);
    }
  }

  private fetch_(): Promise<void> {
    return (this.creation_ = this.createDownload_().catch((error: unknown) => this.fail_(error)));
  }

  private async createDownload_(): Promise<void> {
    const { download } = bridge();
    const { savePath, overwrite = false } = this.options_;
    const info = { ...this.downloadInfo_!, filename: this.name_ };
    const found = this.mayHaveArrived_
      ? await download.findDownloaded(savePath, info, this.askedAt_())
      : [];
    const arrived = found.find((name) => !this.isOthers_(name));
    if (arrived !== undefined) {
      this.name_ = arrived;
      // The files of its state go last: they outlive a crash, or a server that went away.
      download.discardDownload(this.id_, savePath, arrived);
      return this.complete();
    }
    const own = (this.download_ = { handle: JSON.stringify({ taskId: this.id_ }) });
    const hear = (event: TransferEvent) => {
      if (this.download_ === own) this.handleEvent_(event);
    };
    const isNew = !this.mayHaveArrived_;
    const created = download.createDownload(this.id_, savePath, info, overwrite, hear, isNew);
    // The start travels along: for a small file, one more way there and back is a quarter of its time.
    download.startDownload(own.handle);
    const { filename } = await created;
    const former = this.hasLocalName_ ? this.name_ : filename;
    this.name_ = filename;
    this.hasLocalName_ = this.mayHaveArrived_ = true;
    if (filename === former) return;
    // Something has come to its place since: the data that it had there would be nobody's.
    download.discardDownload(this.id_, savePath, former);
    this.follower?.changed(this);
  }

  /** No file that has come for it bears an earlier time. */
  private askedAt_(): number {
    return this.options_.createTime - CLOCK_TOLERANCE;
  }

  /**
   * Another task has brought this file since the user asked for this one, too. Within a folder it is this one,
   * which another machine has made anew.
   */
  private isOthers_(localName: string): boolean {
    if (this.getParent()) return false;
    const askedAt = this.askedAt_();
    for (const task of this.holder?.tasks() ?? []) {
      if (!(task instanceof FileTask) || !task.isDone() || task.getName() !== localName) continue;
      if (task.getSavePath() !== this.getSavePath()) continue;
      if (Number(task.completeTime_) >= askedAt) return true;
    }
    return false;
  }

  private handleEvent_(event: TransferEvent): void {
    if (event.type === 'process') {
      if (event.data.processed > this.processed_) this.isBegunAnew_ = false;
      this.speed_ = event.data.speed ?? 0;
      this.processed_ = event.data.processed;
      this.isCutOff_ = Boolean(event.data.flow_state);
      return this.reportProgress_();
    }
    this.download_ = null;
    this.speed_ = 0;
    if (event.type === 'done') this.complete();
    else this.handleFail_(event.error);
  }

  private handleFail_({ ret, msg }: ErrorInfo): void {
    const hasExpired = ret === ADDRESS_EXPIRED || ret === CONTENT_GONE;
    if (hasExpired) this.downloadInfo_ = null;
    // No refusal: its time has ended, before the download had its turn or in the middle of it.
    if (Date.now() - this.addressedAt_ > SURELY_HOLDS) this.isBegunAnew_ = false;
    if (ret === NAME_TAKEN) {
      // Under another name, its data would be nobody's.
      this.deleteTempFile();
      this.name_ = this.getFileNode().getName();
    }
    this.isBegunAnew_ = (hasExpired || ret === NAME_TAKEN) && !this.isBegunAnew_;
    if (!this.isBegunAnew_) return this.fail_({ ret, msg: failureTexts.get(ret) ?? msg });
    // It keeps its turn, or of many long downloads none would end before all have had an hour each.
    if (hasExpired) {
      this.reportProgress_();
      return void this.handlePending_(true);
    }
    this.waitAgain_();
  }

  private handleDone_(): void {
    const content = this.downloadInfo_?.fileSha1 ?? '';
    this.downloadInfo_ = null;
    this.processed_ = this.size_;
    this.completeTime_ ||= new Date();
    this.options_.finished?.(this.getFileNode(), content);
  }

  private stopDownloadNative_(): void {
    if (this.download_) bridge().download.stopDownload(this.download_.handle);
    this.download_ = null;
    this.speed_ = 0;
  }
}
