import type { TransferEvent } from '@bridge';
import {
  LARGEST_ENCLOSED_CONTENT,
  resultCodes,
  type FileItem,
  type NoteUploadRsp,
  type UploadRsp,
} from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import { FILE_GRAPH, FolderTask, TaskState, toErrorInfo, zvTask, type TaskOptions } from '../tasks';
import { checkNotGone, noteGone, remakeDestination } from './cloudFolders';
import { FileHash, throwReadable, type Digests } from './fileHash';
import type { LocalFileNode } from './localFileNode';
import { readMediaDetails } from './mediaDetails';
import { place, type Placement } from './placement';
import { preUploadItem } from './preUploadItem';
import { forgetReading, readAhead, takeReading } from './readAhead';
import { recordFileTask } from './records';
import type { PreUploadItem, UploadEngine } from './uploadEngine';
import { fromNoteAnswer, toUploadInfo, type FileUploadInfo } from './uploadInfo';
import type { UploadProcessor } from './uploadRegistry';

const REPLACE_EXISTING = 3;
const KEEP_BOTH = 6;
const FILE_CHANGED = [-8006, -89004];
const NEVER_FITS: unknown[] = [
  resultCodes.noSpaceLeft,
  resultCodes.ownerSpaceFull,
  resultCodes.teamSpaceFull,
  resultCodes.serviceDiskFull,
  resultCodes.fileTooLarge,
];
/** The service goes by the SHA-1. The MD5 takes three times as long, and a larger file goes without. */
const LARGEST_WITH_MD5 = 64 << 20;
/** Milliseconds. The service forgets in a day what was announced and doesn't come. */
const SURELY_KEPT = 60 * 60 * 1000;
/** So many of the next tasks are looked at for small files. */
const TASKS_AHEAD = 64;

export interface FileTaskOptions extends Placement {
  restored?: Partial<TaskOptions> & {
    tmpFileId?: string;
    isRetried?: boolean;
    isSnapshot?: boolean;
  };
}

/** Uploads one file: hashes it, asks the service whether and where to send it, and sends it. */
export class FileTask extends zvTask {
  readonly file_exist_option: number;
  private readonly fileNode_: LocalFileNode;
  private fileSha1_: Digests | undefined;
  private fileMd5Promise_: Promise<string | undefined> | undefined;
  private encrypt_: FileHash | undefined;
  private wasRead_ = false;
  private uploadInfo_: FileUploadInfo | undefined;
  private upload_: string | undefined;
  private tmpFileId_: string | undefined;
  /** The pre-upload that was sent last, until it has ended either way. */
  private asked_: Promise<unknown> | undefined;
  private deletion_: Promise<unknown> | undefined;
  /** Counts the states that were left: work begun in an earlier one has no say any more. */
  private turn_ = 0;
  private fileDelete_: boolean;
  /** When the user has tried it, at first or again. Nothing once it has failed or found its place. */
  private retried_: number | undefined;

  constructor(
    private readonly engine_: UploadEngine,
    private readonly placement_: FileTaskOptions,
  ) {
    super(FILE_GRAPH, { ...place(placement_), type: 'file' });
    const { fileNode, restored } = placement_;
    this.fileNode_ = fileNode;
    this.file_exist_option = fileNode._choice === 'replace' ? REPLACE_EXISTING : KEEP_BOTH;
    this.tmpFileId_ = restored?.tmpFileId;
    this.fileDelete_ = restored?.isSnapshot ?? false;
    if (restored?.isRetried ?? true) this.retried_ = performance.now();
  }

  getFileNode(): LocalFileNode {
    return this.fileNode_;
  }

  /** Once it has arrived, the folder of the file that it has followed. */
  getDestDirNode(): FileNode {
    return this.placement_.destDir;
  }

  override getScanProcessed(): number {
    return this.encrypt_?.processed ?? 0;
  }

  /** The service's name for the unfinished file, and the key of the one that has arrived. */
  getCloudId(): string | undefined {
    return this.tmpFileId_;
  }

  replacesExisting(): boolean {
    return this.file_exist_option === REPLACE_EXISTING;
  }

  isRetried(): boolean {
    return this.retried_ !== undefined;
  }

  getFileSha1(): string[] | undefined {
    return this.fileSha1_?.list;
  }

  getPreUploadInfo(): { common_upload_rsp: FileItem } | null {
    if (!this.uploadInfo_) return null;
    const { filename, file_id, file_ctime, file_mtime, file_version } = this.uploadInfo_;
    const file = { filename, file_id, file_ctime, file_mtime, file_version, file_size: this.size_ };
    return { common_upload_rsp: file };
  }

  /** Of a file that has arrived: the one that it was to replace had been changed or deleted elsewhere. */
  hasMissedReplaced(): boolean {
    const replaced = this.replacesExisting() ? this.fileNode_.getReplaced() : undefined;
    if (!replaced?.file_id || replaced.beside !== undefined) return false;
    return this.uploadInfo_?.file_id !== replaced.file_id;
  }

  /** Both are there. Where the other is gone it has its own name. */
  hasKeptBoth(): boolean {
    return this.hasMissedReplaced() && this.uploadInfo_?.filename !== this.getName();
  }

  /**
   * The local file is a snapshot, to be removed when the task is done or destroyed. What was edited on this
   * computer finds another place by itself.
   */
  setFileDelete(isSnapshot: boolean): void {
    this.fileDelete_ = isSnapshot;
    if (isSnapshot) this.retried_ = undefined;
  }

  deletesFile(): boolean {
    return this.fileDelete_;
  }

  /** Resolves when a cancelled task can change nothing in the cloud any more. */
  async whenSettled(): Promise<void> {
    await this.asked_;
    await this.deletion_;
  }

  toRecord(): ReturnType<typeof recordFileTask> {
    return recordFileTask(this);
  }

  override destroy(): void {
    super.destroy();
    if (!this.isDone()) this.deleteTempFile_();
    this.deleteLocalFile_();
  }

  protected override leaveState(): void {
    this.turn_ += 1;
    this.speed_ = 0;
    this.isCutOff_ = false;
    this.encrypt_?.stop();
    if (this.upload_) this.engine_.jobs.stopUpload(this.upload_);
    this.upload_ = undefined;
  }

  protected override enterState(state: TaskState, oldState: TaskState): void {
    if (state === TaskState.FAIL) this.retried_ = undefined;
    else if (oldState === TaskState.FAIL) this.retried_ = performance.now();
    const isGivenUp = state === TaskState.PAUSE || state === TaskState.STOP;
    if (isGivenUp) this.withdraw_(oldState);
    if (state === TaskState.PENDING) void this.handlePending_();
    else if (state === TaskState.RUNNING) this.handleRunning_();
    else if (state === TaskState.DONE) this.handleDone_(oldState);
    else if (state === TaskState.STOP) this.deleteTempFile_();
    else if (state === TaskState.FAIL) this.getProcessor_().handleUploadError?.(this);
  }

  private async handlePending_(): Promise<void> {
    const turn = this.turn_;
    const isOver = () => turn !== this.turn_;
    this.setErrorInfo({});
    try {
      await this.asked_;
      await this.prepare_(isOver).catch((failure: unknown) => {
        if (isOver() || !hasChanged(failure)) throw failure;
        // Between its reading and its turn. What is changed all the time fails.
        this.forgetContent_();
        return this.prepare_(isOver);
      });
    } catch (failure) {
      if (isOver()) return;
      this.fail_(typeof failure === 'string' ? `预先上传失败: ${failure}` : failure);
    }
  }

  private async prepare_(isOver: () => boolean): Promise<void> {
    // A folder that was deleted elsewhere may have been made again.
    this.fileNode_.placeIn(this.placement_.destDir);
    checkNotGone(this.placement_.destDir, this.retried_);
    if (!isOver()) await this.lookAtFileAgain_();
    if (!isOver() && !this.uploadInfo_) await this.examine_(isOver);
    await this.fileMd5Promise_;
    if (!isOver()) await this.preUpload_(isOver);
  }

  /**
   * A file that was read before, or has waited since it was listed, may be another one by now. The reading
   * of a small one tells its date, too.
   */
  private async lookAtFileAgain_(): Promise<void> {
    const known = this.fileNode_.getRawFile()?.lastModified;
    const isFresh = this.size_ <= LARGEST_ENCLOSED_CONTENT && !this.wasRead_;
    if (known !== undefined && isFresh) return;
    const now = await this.engine_.lookUpFile(this.getFilePath_()).catch(throwReadable);
    if (now.lastModified === known && now.size === this.size_) return;
    this.fileNode_.setModified(now.lastModified);
    this.forgetContent_();
  }

  private forgetContent_(): void {
    if (this.uploadInfo_) this.deleteTempFile_();
    this.fileSha1_ = this.fileMd5Promise_ = this.uploadInfo_ = undefined;
    this.processed_ = 0;
  }

  private async examine_(isOver: () => boolean): Promise<void> {
    this.wasRead_ = true;
    readAhead(this.engine_, this.comingFiles_(), this.fileNode_.getCategory());
    const read = await takeReading(this.fileNode_);
    if (!read) {
      // Nobody has told the date of such a small one yet: an empty one, or one that has grown.
      if (this.size_ <= LARGEST_ENCLOSED_CONTENT) await this.lookAtFileAgain_();
      return this.examineAlone_(isOver);
    }
    const { sha1, size } = read;
    this.fileSha1_ = { list: [sha1, sha1], blockSize: this.engine_.lastUploadBlockSize, size };
    this.fileMd5Promise_ = Promise.resolve(read.md5);
    this.fileNode_._ext_info = read.details;
    this.learnSize_(size);
  }

  private *comingFiles_(): Generator<LocalFileNode> {
    yield this.fileNode_;
    let count = 0;
    for (const task of this.holder?.coming() ?? []) {
      if (task instanceof FileTask) yield task.fileNode_;
      if ((count += 1) === TASKS_AHEAD) return;
    }
  }

  private async examineAlone_(isOver: () => boolean): Promise<void> {
    if (this.size_ <= LARGEST_WITH_MD5) this.fileMd5Promise_ ??= this.calcMd5_();
    else await this.checkFits_();
    if (isOver()) return;
    const details = readMediaDetails(this.fileNode_, this.engine_);
    const { size } = await this.calcSHA_(this.engine_.lastUploadBlockSize);
    this.learnSize_(size);
    this.fileNode_._ext_info = await details;
  }

  /** Reading it would take minutes. One that was announced before has its place. */
  private async checkFits_(): Promise<void> {
    if (this.tmpFileId_) return;
    await this.askForPlace_(preUploadItem(this)).catch((failure: unknown) => {
      if (NEVER_FITS.includes(toErrorInfo(failure).ret)) throw failure;
    });
  }

  private learnSize_(size = this.size_): void {
    if (size === this.size_) return;
    this.size_ = size;
    this.fileNode_.setSize(size);
    this.reportProgress_();
  }

  private calcMd5_(): Promise<string | undefined> {
    return this.engine_.calcFileMd5(this.getFilePath_()).catch((error) => {
      console.warn('[upload] md5 calc failed: ', error);
      return undefined;
    });
  }

  private async calcSHA_(blockSize: number): Promise<Digests> {
    const job = { taskId: this.id_, path: this.getFilePath_(), blockSize };
    this.encrypt_ = new FileHash(this.engine_.jobs, job);
    return (this.fileSha1_ = await this.encrypt_.digests);
  }

  private async preUpload_(isOver: () => boolean): Promise<void> {
    const asking = this.outlast_(
      () => this.askInPlace_(isOver),
      () => !isOver(),
    );
    this.asked_ = asking.catch(() => undefined);
    const { info, note } = await asking;
    if (isOver() || (info.file_exist && !note)) return;
    if (info.blockSize !== this.fileSha1_!.blockSize) {
      info.fileSha1 = (await this.calcSHA_(info.blockSize)).list;
    }
    if (note) this.getProcessor_().handlePreUploadDone?.(this, note);
    this.resolve();
  }

  /** Its folder may be deleted elsewhere. An uploaded folder mends that itself. */
  private async askInPlace_(isOver: () => boolean): ReturnType<typeof this.ask_> {
    try {
      return await this.ask_();
    } catch (failure) {
      if (toErrorInfo(failure).ret !== resultCodes.folderGone || isOver()) throw failure;
      const isInFolder = this.getParent() instanceof FolderTask;
      if (isInFolder) noteGone(this, failure);
      if (isInFolder || !this.isRetried()) throw failure;
      await remakeDestination(this.engine_, this, failure);
      // A small one would arrive though it was cancelled.
      if (isOver()) throw failure;
      return this.ask_();
    }
  }

  /** What the service has done holds, whatever has become of the task meanwhile. */
  private async ask_(): Promise<{ info: FileUploadInfo; note?: NoteUploadRsp }> {
    const { list, blockSize } = this.fileSha1_!;
    const item = preUploadItem(this, list.at(-1), await this.fileMd5Promise_);
    const isNote = this.fileNode_.getCategory() === 'zvNote';
    const note = isNote ? await this.engine_.notePreUpload(item) : undefined;
    const answer = isNote ? fromNoteAnswer(note) : await this.askForPlace_(item);
    const info = toUploadInfo(answer, list, blockSize);
    this.uploadInfo_ = info;
    this.tmpFileId_ = info.file_id;
    this.retried_ = undefined;
    this.engine_.lastUploadBlockSize = info.blockSize;
    if (info.file_exist && !isNote) this.complete();
    else if (this.isStop()) this.deleteTempFile_();
    return { info, note };
  }

  private askForPlace_(item: PreUploadItem) {
    const teamUin = this.getExtraInfo()?.team_uin;
    const category = this.fileNode_.getCategory();
    return this.engine_.preUpload(item, category, teamUin, this.getFilePath_());
  }

  /** The content of a small file may wait to go ahead, or its announcement for the content. */
  private withdraw_(oldState: TaskState): void {
    const isAnnounced = oldState === TaskState.PENDING && this.size_ <= LARGEST_ENCLOSED_CONTENT;
    if (forgetReading(this.fileNode_) || isAnnounced) {
      this.engine_.jobs.withdrawSmallFile(this.getFilePath_());
    }
  }

  private handleRunning_(): void {
    const info = this.uploadInfo_!;
    if (info.file_exist) return this.resolve();
    const { jobs } = this.engine_;
    const turn = this.turn_;
    this.upload_ = jobs.createUpload(this.id_, this.getFilePath_(), info, (event) => {
      if (event.type === 'done') this.learnEnd_(event.data.file);
      if (turn === this.turn_) this.followUpload_(event);
      else if (event.type === 'done') this.complete();
    });
    jobs.startUpload(this.upload_);
  }

  private followUpload_(event: TransferEvent): void {
    if (event.type === 'process') {
      return this.followEngine_(event.data);
    }
    this.upload_ = undefined;
    if (event.type === 'done') return this.resolve();
    const { ret, msg } = event.error;
    if (ret === resultCodes.uploadGone && this.isAnnouncedLongAgo_()) return this.waitAgain_();
    const isOther = hasChanged(event.error);
    if (isOther || ret === resultCodes.uploadMismatch) this.forgetContent_();
    // Made again, the folder is another one, and the part would keep its space taken.
    else if (ret === resultCodes.folderGone) this.deleteTempFile_();
    this.fail_({ ret, msg: isOther ? '本地文件已变更' : msg });
  }

  /** Others were on their way for days before it had its turn, or the computer has slept as long. */
  private isAnnouncedLongAgo_(): boolean {
    return Math.abs(Date.now() - (this.uploadInfo_?.answered ?? 0)) > SURELY_KEPT;
  }

  /** Only at the end is it sure which file it has become. */
  private learnEnd_(file: UploadRsp | undefined): void {
    if (file?.file_id && this.uploadInfo_) Object.assign(this.uploadInfo_, file);
  }

  private handleDone_(oldState: TaskState): void {
    // A larger one that wasn't sent was there before.
    const wasSent = oldState === TaskState.RUNNING || this.size_ <= LARGEST_ENCLOSED_CONTENT;
    this.arrive_(this.size_, wasSent ? undefined : 0);
    this.completeTime_ ||= new Date();
    this.tmpFileId_ = this.uploadInfo_?.file_id ?? this.tmpFileId_;
    const dir_key = this.uploadInfo_?.pdir_key;
    if (dir_key) this.fileNode_.setPdirKey(dir_key);
    const isElsewhere = dir_key && dir_key !== this.placement_.destDir.getId();
    if (isElsewhere) this.placement_.destDir = new FileNode({ dir_key });
    this.getProcessor_().handleUploadDone(this);
    this.placement_.finished?.(this.fileNode_);
    this.deleteLocalFile_();
  }

  private deleteTempFile_(): void {
    if (!this.tmpFileId_) return;
    this.fileNode_.setId(this.tmpFileId_);
    this.tmpFileId_ = undefined;
    const teamUin = this.getExtraInfo()?.team_uin;
    const deletion = this.engine_.deleteTempFile(this.fileNode_, teamUin);
    this.deletion_ = deletion.catch((error) => console.warn(error));
  }

  private deleteLocalFile_(): void {
    if (!this.fileDelete_) return;
    this.fileDelete_ = false;
    this.engine_.deleteSnapshot(this.getFilePath_()).catch((error) => console.warn(error));
  }

  private getFilePath_(): string {
    return this.fileNode_.getRawPath() ?? '';
  }

  private getProcessor_(): UploadProcessor {
    return this.engine_.getProcessor(this.fileNode_.getCategory());
  }
}

function hasChanged(failure: unknown): boolean {
  return FILE_CHANGED.includes(toErrorInfo(failure).ret ?? 0);
}
