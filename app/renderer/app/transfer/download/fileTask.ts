import type { DownloadCopy, DownloadInfo, TransferEvent } from '@bridge';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { FILE_GRAPH, TaskState, zvTask, type ErrorInfo } from '../tasks';
import { tellsGone } from './addressBatches';
import {
  copyOf,
  taskOptionsOf,
  type DownloadOptions,
  type RecordedProgress,
} from './downloadOptions';
import { recordOf } from './downloadRecord';
import { fetchAddress } from './downloadRequests';
import type { TreeTask } from './treeTask';

const ADDRESS_EXPIRED = -403;
/** Milliseconds. An address holds for an hour. */
const SURELY_HOLDS = 30 * 60 * 1000;
/** The address names a content that the file no longer has. */
const CONTENT_GONE = -404;
/** Something has come to the file's place since it had its name, perhaps the file itself. */
const NAME_TAKEN = -8005;
/** Arrives while it is being prepared: waiting for a place would take longer than its transfer. */
const SMALL_FILE = 1 << 20;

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
  private request_: (() => ReturnType<typeof fetchAddress>) | undefined;
  /** The engine's task, while there is one. Reports of an earlier one are not heard. */
  private download_: { handle: string } | null = null;
  /** Something of it may lie on the disk. */
  private hasBegun_: boolean;
  /** It was begun anew by itself, and that has brought nothing yet. */
  private isBegunAnew_ = false;

  constructor(
    private readonly options_: DownloadOptions,
    progress: RecordedProgress = {},
  ) {
    super(FILE_GRAPH, { ...taskOptionsOf(options_, progress), type: 'file' });
    this.hasBegun_ = progress.uniqueId !== undefined;
  }

  getFileNode(): FileNode {
    return this.options_.fileNode;
  }

  toRecord() {
    const record = recordOf(this, this.options_);
    return { ...record, downloadInfo_: this.isDone() ? {} : null };
  }

  override destroy(): void {
    if (!this.isDone()) this.deleteTempFile();
    super.destroy();
  }

  /** Ends the engine's task too; the files go when it has let go of them. */
  deleteTempFile(): void {
    this.stopDownloadNative_();
    if (this.hasBegun_) bridge().download.discardDownload(this.copy_());
    this.hasBegun_ = false;
  }

  private copy_(): DownloadCopy {
    return copyOf(this.options_, this.uniqueId_);
  }

  protected override leaveState(): void {
    this.request_ = undefined;
  }

  protected override enterState(state: TaskState): void {
    this.isCutOff_ = false;
    if (state === TaskState.RUNNING) void this.fetch_();
    else if (state === TaskState.PENDING) void this.handlePending_();
    else if (state === TaskState.PAUSE) this.stopDownloadNative_();
    else if (state === TaskState.STOP) this.deleteTempFile();
    else if (state === TaskState.DONE) this.handleDone_();
  }

  /** The task can be paused or cancelled while it waits for the answer. */
  private async handlePending_(hasItsTurn = false): Promise<void> {
    const isWanted = () => this.request_ === request;
    const folder = this.getParent() as TreeTask | undefined;
    const request = (this.request_ = () => fetchAddress(this.options_, folder?.addresses));
    this.setErrorInfo({});
    try {
      if (!this.downloadInfo_) this.addressedAt_ = Date.now();
      this.downloadInfo_ ??= (await this.outlast_(request, isWanted)).downloadInfo;
      this.size_ = this.downloadInfo_.fileSize;
      if (!isWanted()) return;
      const isSmall = this.size_ <= SMALL_FILE;
      if (hasItsTurn || isSmall) void this.fetch_();
      else this.resolve();
      if (isSmall) this.holder?.arrives(this);
    } catch (failure) {
      // It may have come before the cloud's file was deleted.
      const mayBeThere = this.hasBegun_ && tellsGone(failure, this.getCategory());
      const found = mayBeThere && (await bridge().download.findDownloaded(this.copy_()));
      if (!isWanted()) return;
      if (found) this.complete();
      else this.fail_(failure);
    }
  }

  private async fetch_(): Promise<void> {
    const { download } = bridge();
    const { overwrite = false } = this.options_;
    const { id, folder, formerName } = this.copy_();
    const own = (this.download_ = { handle: JSON.stringify({ taskId: id }) });
    const hear = (event: TransferEvent) => {
      if (this.download_ === own) return this.handleEvent_(event);
      // It has come just as it was paused.
      if (event.type !== 'done') return;
      this.stopDownloadNative_();
      this.complete();
    };
    const info = this.downloadInfo_!;
    this.hasBegun_ = true;
    try {
      const created = download.createDownload(id, folder, info, overwrite, hear, formerName);
      // The start travels along: for a small file, one more way there and back is a quarter of its time.
      download.startDownload(own.handle);
      const { filename } = await created;
      this.options_.formerName = undefined;
      if (filename === this.name_) return;
      this.name_ = filename;
      this.follower?.changed(this);
    } catch (error) {
      this.fail_(error);
    }
  }

  private handleEvent_(event: TransferEvent): void {
    if (event.type === 'process') {
      if (event.data.processed > this.processed_) this.isBegunAnew_ = false;
      return this.followEngine_(event.data);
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
    if (Math.abs(Date.now() - this.addressedAt_) > SURELY_HOLDS) this.isBegunAnew_ = false;
    this.isBegunAnew_ = (hasExpired || ret === NAME_TAKEN) && !this.isBegunAnew_;
    if (!this.isBegunAnew_) return this.fail_({ ret, msg: failureTexts.get(ret) ?? msg });
    // It keeps its turn, or of many long downloads none would end before all have had an hour each.
    this.reportProgress_();
    void this.handlePending_(true);
  }

  private handleDone_(): void {
    const content = this.downloadInfo_?.fileSha1 ?? '';
    this.downloadInfo_ = null;
    this.arrive_(this.size_);
    this.completeTime_ ||= new Date();
    this.options_.finished?.(this.getFileNode(), content);
  }

  private stopDownloadNative_(): void {
    if (this.download_) bridge().download.stopDownload(this.download_.handle);
    this.download_ = null;
    this.speed_ = 0;
  }
}
