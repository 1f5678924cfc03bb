/*
 * Takes one file through its upload as a chain of states, with the overridden methods as what
 * happens in each. From `wait` the task goes to `readying`, where a worker hashes the file if
 * slices are sent, and on to `readydone`; `process` then hands over to the category's processor or
 * to the uploader, whose answers come in through the `handle...` methods. Failures are recorded
 * first and then lead to `error`. The scan result and the pre-upload answer stay on the task, so
 * that a later pass through `readying` or `process` can skip what they settle.
 */
import { format } from '@shared/base/format';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { toErrorInfo, type ErrorInfo } from '@transfer/tasks/vocabulary';
import { BaseTask, type BaseTaskOptions } from '@transfer/offline/baseTask';
import { support } from './support';
import { changeSoon } from './changeSoon';
import { reportFileEnd } from './fileReports';
import { openHashWorker, type HashWorker } from './hash/hashWorker';
import type { ScanMessage, ScanResult } from './hash/scan';
import { measureSpeed, Stopwatch } from './meters';
import { engineCodes } from './retMsgs';
import type { PieceAnswer, PreUploadAnswer } from './sliceMessages';
import { processorOf, uploadConfig, type Uploader, type UploadProcessor } from './uploadConfig';
import type { UploadFileNode } from './uploadFileNode';

const CHANNELS = 4;
const SMALL_FILE = 1024 * 1024;

export interface UploadTaskOptions extends BaseTaskOptions {
  fileNode: UploadFileNode;
  destDir: FileNode;
}

/** Uploads one file: scans it, has its uploader send it, and reports how that went. */
export class WebFileTask extends BaseTask {
  /**
   * Set by a pause and not cleared in this class, because speeds worked out from the times of an
   * interrupted task would be misleading.
   */
  _has_do_pause = false;
  /** Bytes a millisecond, of a scan that was never interrupted. */
  _scan_speed = 0;
  private readonly _file_node: UploadFileNode;
  private readonly _dest_dir: FileNode;
  private readonly _upload_mode = support.sliceUpload() ? 'slice' : 'form';
  /**
   * Also the mark that scanning is over: once it is set, `readying` skips the scan. It stays
   * undefined for form uploads and for files below one fragment, so `getSha` has nothing to give
   * for those.
   */
  private _scan: Partial<ScanResult> | undefined;
  private _scan_processed = 0;
  private _worker: HashWorker | undefined;
  private _pre_upload_info: PreUploadAnswer | undefined;
  private _has_do_auto_retry = false;
  private _upload_start_time = 0;
  /**
   * Ends the running measurement. Being set means that one is running, which keeps
   * `startCalcSpeed` from starting a second.
   */
  private _end_speed_timer: (() => void) | undefined;
  private readonly uploadClock = new Stopwatch();
  private readonly scanClock = new Stopwatch();
  private readonly uploader: Uploader;
  private readonly __LOG__: string[] = [];

  constructor({ fileNode, destDir, ...options }: UploadTaskOptions) {
    super({ ...options, type: 'file' });
    this._file_node = fileNode;
    this._dest_dir = destDir;
    this._size = fileNode.getSize() || 0;
    fileNode.setPdirKey(destDir.getId());
    fileNode.setPPdirKey(destDir.getPdirKey());
    // Made last, because its constructor receives this task, which by now has its node, size and
    // directory.
    this.uploader = new uploadConfig.uploadModeCls(this);
  }

  getFileNode(): UploadFileNode {
    return this._file_node;
  }
  getDestDirNode(): FileNode {
    return this._dest_dir;
  }
  override getName(): string {
    return `${this._file_node.getName()}_FileTask`;
  }
  getProcessor(): UploadProcessor {
    return processorOf(this._file_node);
  }
  setProcessed(processed: number): void {
    this._processed = processed;
    this.$emit('processedchange', processed);
  }
  getScanProcessed(): number {
    return this._scan_processed;
  }
  /**
   * A fraction, not a number out of 100: 512 of 2048 bytes give 0.25.
   */
  getScanProcessedPercent(): number {
    return this._scan_processed / this._size;
  }
  getUploadMode(): 'slice' | 'form' {
    return this._upload_mode;
  }
  getPreUploadInfo(): PreUploadAnswer {
    return this._pre_upload_info ?? {};
  }
  isFileExist(): boolean {
    return Boolean(this._pre_upload_info?.file_exist);
  }
  hasPreUploaded(): boolean {
    return Boolean(this._pre_upload_info);
  }
  override setErrorInfo(error: ErrorInfo): void {
    super.setErrorInfo(error);
    this._file_node.setErrorInfo(error);
  }
  setHasDoAuthTry(hasRetried: boolean): void {
    this._has_do_auto_retry = hasRetried;
  }
  override canPause(): boolean {
    return this._upload_mode === 'slice';
  }
  getSpendTime(): number {
    return this.uploadClock.total;
  }
  getScanSpendTime(): number {
    return this.scanClock.total;
  }
  getSha(): string | undefined {
    return this._scan?.sha;
  }

  /** A file of one piece travels with its announcement; a larger one is described by its blocks. */
  beforePreUpload() {
    const { reqData, extReqHead } = this.getProcessor().beforePreUpload?.(this) ?? {};
    // A file of exactly one fragment still travels whole. It has been scanned, though, since
    // `scan` skips only smaller ones, so it can carry `check_sha` but gets no block list.
    const blob = this._size <= uploadConfig.fragmentSize ? this._file_node.getRawFile() : undefined;
    const own = {
      channel_count: CHANNELS,
      check_sha: this._scan?.checkSha,
      check_data: this._scan?.checkData,
      block_info_list: blob ? undefined : this._scan?.hash,
    };
    // `own` is spread last, so its fields win over those of the processor, even where they are
    // undefined.
    return { req: { reqData: { ...reqData, ...own }, extReqHead }, blob };
  }

  override start(): void {
    // In any other state a call does nothing, so a running upload cannot be started over.
    if (this._state === 'wait') changeSoon(this, 'readying');
  }

  override readying(): void {
    this.failOnThrow(() => {
      const [processor, node] = [this.getProcessor(), this._file_node];
      // Forms are sent without a hash, and a scan finished on an earlier pass, perhaps during a
      // pause, is not repeated.
      if (this._upload_mode === 'form' || this._scan) return changeSoon(this, 'readydone');
      // Nothing to read, so the configured hash stands in for a scan. This comes before `verify`,
      // which is therefore not asked about empty files.
      if (this._size === 0) {
        this._scan = { sha: uploadConfig.emptyFileSHA };
        return changeSoon(this, 'readydone');
      }
      const refusal = processor.verify(node, this);
      if (refusal) return this.failSoon(refusal);
      if (!uploadConfig.extInfoEnable || !(node.isImage() || node.isVideo())) return this.scan();
      // The callback may come after the task has been paused or stopped, hence the look at the
      // state. It may also run when the outer `failOnThrow` has returned, so it needs one of its
      // own.
      node.extractExtInfo(() => this._state === 'readying' && this.failOnThrow(() => this.scan()));
    });
  }

  override process(): void {
    this._upload_start_time = performance.now();
    this.uploadClock.start();
    this.log('upload state: process');
    // A known answer from an earlier pass may already say that the file exists; then nothing is
    // sent.
    if (this.isFileExist()) return changeSoon(this, 'done');
    this.failOnThrow(() => {
      const processor = this.getProcessor();
      if (processor.doUpload) processor.doUpload(this);
      else this.uploader.upload();
    });
    // With an answer from an earlier pass, measuring need not wait for `handlePreUploadDone`. If
    // that is called as well, the running measurement is kept.
    if (this._pre_upload_info) this.startCalcSpeed();
  }

  handlePreUploadDone(answer: PreUploadAnswer): void {
    this._pre_upload_info = answer;
    // Progress jumps to what has already arrived: with 3 MB of 10 MB there, it goes on from 3 MB.
    if (answer.uploaded_data_len) this.setProcessed(answer.uploaded_data_len);
    this.tell((processor) => processor.handlePreUploadDone?.(this, answer));
    this.startCalcSpeed();
    this.log(`preUpload: file_exist:${answer.file_exist}`);
  }

  handleUploadPieceDone(answer: PieceAnswer): void {
    this.tell((processor) => processor.handleUploadPieceDone?.(this, answer));
  }

  override done(): void {
    this.setProcessed(this._size);
    // A small file can be through before any speed was measured, so it is worked out in bytes a
    // second: 500,000 bytes in 250 ms give 2,000,000. The minimum of 1 ms avoids dividing by zero.
    if (!this._speed && !this.isFileExist() && !this._has_do_pause && this._size < SMALL_FILE) {
      this.setSpeed(this._size / (Math.max(1, performance.now() - this._upload_start_time) / 1000));
    }
    this.uploadClock.stop();
    // Must come before `stopCalcSpeed`, which sets the speed to 0 and would leave none for the
    // report to read.
    reportFileEnd(this);
    this.stopCalcSpeed();
    this.tell((processor) => processor.handleUploadDone(this));
    this.log('upload state:done');
    if (this._has_do_auto_retry) report.hot('upload_has_do_auto_retry');
  }

  override pause(): void {
    this.log('upload state:pause');
    // The worker is paused but kept, so that `scan` can post `start` to the same one later. `stop`
    // is what ends it.
    this._worker?.postMessage({ cmd: 'pause' });
    this.scanClock.stop();
    this.uploadClock.stop();
    this.stopCalcSpeed();
    this._has_do_pause = true;
  }

  override stop(): void {
    this.log('upload state:stop');
    this.uploadClock.stop();
    this.stopCalcSpeed();
    this.destroyForm();
    this.endWorker();
  }

  override error(): void {
    this.log('upload state:error');
    this.uploadClock.stop();
    reportFileEnd(this);
    this.stopCalcSpeed();
    this._file_node.setErrorInfo(this._error_info);
    this.tell((processor) => processor.handleUploadError(this));
    // Reset only after the report and the processor's hook, which can still read how far the
    // upload got. No `processedchange` is emitted for it.
    this._processed = 0;
  }

  override destroy(): void {
    this.changeState('stop');
    this.log('upload state:destroy');
  }

  log(text: string): void {
    const now = new Date();
    const time = `${format.date(now, 'yyyy-mm-dd HH:MM:ss')} ${now.getMilliseconds()}`;
    this.__LOG__.push(`[${time}] ${text}`);
  }
  getLog(): string[] {
    return this.__LOG__;
  }

  private scan(): void {
    // Smaller files go without a hash, because `beforePreUpload` sends their content along anyway.
    if (this._size < uploadConfig.fragmentSize) return changeSoon(this, 'readydone');
    this.scanClock.start();
    this._worker ??= this.initEncryptWorker();
    this._worker.postMessage({ cmd: 'start', data: { file: this._file_node.getRawFile()! } });
  }

  private initEncryptWorker(): HashWorker {
    this.log(`initEncryptWorker: ${support.blobWorker() ? 'blobWorker' : 'not worker'}`);
    // `endWorker` clears `_worker`, so messages still under way from an ended worker are dropped
    // by the check in the first callback.
    return openHashWorker(
      (message) => this._worker && this.takeScanMessage(message),
      (msg) => {
        // Ended first, so that a later `scan` opens a new worker instead of posting to the broken
        // one.
        this.endWorker();
        this.takeScanMessage({ cmd: 'encrypterror', error: { ret: engineCodes.scanFailed, msg } });
      },
    );
  }

  private takeScanMessage(message: ScanMessage): void {
    if (message.cmd === 'encryptprocess') {
      this._scan_processed = message.data.processed;
      return;
    }
    this.scanClock.stop();
    if (message.cmd === 'encrypterror') {
      this.log(message.error.msg);
      // If the task has left `readying`, say by a pause, the failure is only logged and does not
      // change its state.
      if (this._state === 'readying') this.failSoon(message.error);
      return;
    }
    // Kept in whatever state the task is, so a scan that finishes during a pause is not lost. Only
    // a task still in `readying` moves on below.
    this._scan = message.data;
    this.endWorker();
    if (support.blobWorker() && !this._has_do_pause) {
      this._scan_speed = this._size / Math.max(1, this.scanClock.total);
    }
    if (this._state === 'readying') this.changeState('readydone');
  }

  private endWorker(): void {
    this._worker?.terminate();
    this._worker = undefined;
  }

  private destroyForm(): void {
    this._file_node.getRawForm()?.remove();
    this._file_node.setRawForm(undefined);
  }

  /**
   * Catches only what is thrown while `work` runs, not the rejection of a promise it starts.
   */
  private failOnThrow(work: () => void): void {
    try {
      work();
    } catch (error) {
      this.failSoon(toErrorInfo(error));
    }
  }

  private failSoon(error: ErrorInfo): void {
    // Recorded before the state changes, because `error` passes the recorded information on to the
    // file node.
    this.setErrorInfo(error);
    changeSoon(this, 'error');
  }

  /** A processor that is missing or throws must not keep the queue from hearing of the task. */
  private tell(hook: (processor: UploadProcessor) => void): void {
    try {
      hook(this.getProcessor());
    } catch (error) {
      console.error(error);
    }
  }

  private setSpeed(speed: number): void {
    this._speed = speed;
    this.$emit('speedchange');
  }

  private startCalcSpeed(): void {
    this._end_speed_timer ??= measureSpeed(
      () => this._processed,
      (speed) => this.setSpeed(speed),
    );
  }

  /**
   * Can be called when nothing is being measured. The speed falls to 0 without a `speedchange`
   * event, unlike in `setSpeed`.
   */
  private stopCalcSpeed(): void {
    this._end_speed_timer?.();
    this._end_speed_timer = undefined;
    this._speed = 0;
  }
}
