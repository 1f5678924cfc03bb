/*
 * Carries hashing and upload jobs between the windows and the native upload engine. Creating a job
 * registers its callback under a handle made of task id and normalised path, and a separate start
 * call sets the engine to work. The engine's reports are matched back to the job: hashing progress
 * goes straight to its callback, upload progress through the shared batch. A job leaves its map
 * when it finishes or is stopped, so a late report finds no callback to call. After destroy,
 * starting, stopping and creating uploads no longer reach the engine.
 */
import type {
  HttpProxy,
  TransferBatchItem,
  TransferCallback,
  UploadBridge,
  UploadInfo,
} from '@bridge';
import type { UploadRsp } from '@protocol';
import { ServerAwayError } from '@base/mounts';
import { loadUploadEngine, type UploadEngine, type UploadTask } from '@native/api/upload';
import { enviroment, loggerService, path2norm } from '../common';
import { ProgressBatch } from './progressBatch';
import { systemFacts } from './systemFacts';

interface Upload {
  handle: string;
  task: UploadTask;
  callback: TransferCallback;
}

const logger = loggerService.getLogger('uploaddownload');

/** Hashes and sends local files for the windows, and tells them how it goes. */
export class UploadService implements UploadBridge {
  private uin_ = 0;
  private readonly uploads_ = new Map<string, Upload>();
  private readonly encrypts_ = new Map<string, TransferCallback>();
  private isDestroyed_ = false;
  private isVipSpeed_ = false;

  constructor(
    private readonly engine_: UploadEngine = new (loadUploadEngine().xpUploadSDKJS)(),
    private readonly batch_ = new ProgressBatch(),
  ) {
    const { localPath, relqAppVersion, relqKua, devMode, reqDebugEnv } = enviroment;
    const { type, system } = systemFacts();
    engine_.init(localPath, type, system, relqAppVersion, relqKua, false, 30235);
    engine_.setTestUploadEnv(devMode || reqDebugEnv !== null);
    engine_.setCallBack(
      (code, task, message) => this.uploadFinished_(code, task, message),
      () => logger.trace('[upload] task cancelled'),
      (task, _total, processed, speed, ex_speed, ad_speed, flow_state) => {
        // Without this check a late report on a stopped upload would put progress back into the
        // batch after its handle was forgotten.
        const upload = this.find_(task);
        if (!upload) return;
        const data = { processed, speed, ex_speed, ad_speed, flow_state };
        this.batch_.add(upload.handle, upload.callback, { type: 'process', data });
      },
      (text) => logger.trace(`[upload] ${text}`),
      (handle, _total, processed) =>
        this.encrypts_.get(handle)?.({ type: 'process', data: { processed } }),
      (handle, digests, code, fileSize) => this.encryptFinished_(handle, digests, code, fileSize),
    );
    engine_.setNetType(1);
    engine_.vipSpeedup();
  }

  setContext({ uin }: { uin: string | number }): void {
    // The number is read when an upload is created, so a change leaves tasks that already exist as
    // they were.
    this.uin_ = Number(uin);
  }

  /** A later receiver is a window that was loaded anew: what the old one had begun ends. */
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void {
    if (this.batch_.hasReceiver) {
      // Each stop deletes the entry being visited; a Map's iteration allows that and skips none of
      // the others.
      for (const handle of this.encrypts_.keys()) this.stopEncrypt(handle);
      for (const handle of this.uploads_.keys()) this.stopUpload(handle);
    }
    this.batch_.setTotalCallback(callback);
  }

  /**
   * Only registers the callback; the engine hears of the file in startEncrypt. Creating the same
   * job again replaces the earlier callback.
   */
  createEncrypt(taskId: string, path: string, callback: TransferCallback): string {
    const handle = handleOf(taskId, path);
    this.encrypts_.set(handle, callback);
    return handle;
  }

  startEncrypt(handle: string, blockSize: number): void {
    if (this.isDestroyed_) return logger.trace('[encrypt] start after destroy');
    // The engine must get the normalised handle, because its reports are looked up in the map by
    // the exact string it passes back.
    this.engine_.startCalcSHA(normalHandle(handle), blockSize);
  }

  stopEncrypt(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[encrypt] stop after destroy');
    this.engine_.stopCalcSHA(normalHandle(handle));
    this.encrypts_.delete(normalHandle(handle));
  }

  readSmallFiles(paths: string[]) {
    return this.engine_.readSmallFiles(paths.map(path2norm));
  }

  withdrawSmallFile(path: string): void {
    this.engine_.withdrawSmallFile(path2norm(path));
  }

  createUpload(taskId: string, path: string, info: UploadInfo, callback: TransferCallback): string {
    const handle = handleOf(taskId, path);
    logger.trace('[upload] create', this.uin_, taskId);
    // The caller still gets a handle, but nothing is stored under it and the engine isn't touched.
    if (this.isDestroyed_) {
      logger.trace('[upload] create task after destroy');
      return handle;
    }
    const task = this.engine_.createXpUploadTask(
      this.uin_,
      handle,
      info.checkKey,
      info.fileSha1,
      info.serverName || '',
      info.serverIp,
      info.serverPort,
      info.channelCount,
      info.extChannelCount,
      info.blockSize,
      info.uploadEx,
      0,
      0,
      0,
    );
    this.uploads_.set(handle, { handle, task, callback });
    return handle;
  }

  startUpload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[upload] start after destroy');
    const upload = this.uploads_.get(normalHandle(handle));
    // An upload that has finished or been stopped is gone from the map and can't be started again;
    // it has to be created anew. Stopping such an upload is merely logged.
    if (!upload) throw new Error(`There is no upload to start: ${handle}`);
    this.engine_.startTask(upload.task);
  }

  /**
   * The job's callback gets no event for a stop: the entry is removed here, so a later finish
   * report for the task is ignored.
   */
  stopUpload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[upload] stop after destroy');
    const upload = this.uploads_.get(normalHandle(handle));
    if (!upload) return logger.trace(`[upload] ${taskIdOf(handle)} has ended before`);
    this.engine_.stopTask(upload.task);
    this.forget_(upload.handle);
  }

  getVideoInfo(path: string) {
    return this.engine_.getVideoInfo(path2norm(path));
  }

  vipSpeedup(): void {
    this.engine_.vipSpeedup();
    this.isVipSpeed_ = true;
  }

  isVipSpeed(): boolean {
    return this.isVipSpeed_;
  }

  setProxy({ proxyUrl, proxyPort, proxyUser, proxyPassword }: HttpProxy): void {
    // Accepts a number or text: '8080' gives 8080, while a missing or empty port parses to NaN and
    // becomes 0.
    const port = parseInt(String(proxyPort), 10) || 0;
    this.engine_.setHTTPProxy(proxyUrl ?? '', port, proxyUser ?? '', proxyPassword ?? '');
  }

  destroy(): void {
    if (this.isDestroyed_) return;
    this.isDestroyed_ = true;
    this.engine_.fini();
  }

  private uploadFinished_(code: number, task: UploadTask, message: string): void {
    const upload = this.find_(task);
    if (!upload) return;
    // Forgetting comes before the callback, so a callback that creates the same job again at once
    // doesn't lose its new entry. It also makes a second finish report for this task a no-op.
    this.forget_(upload.handle);
    if (code === 0) {
      // On success the message is the server's answer as JSON; an empty one is read as an empty
      // object, since parsing '' would throw.
      upload.callback({ type: 'done', data: { file: JSON.parse(message || '{}') as UploadRsp } });
      return;
    }
    logger.error(`[upload] ${taskIdOf(upload.handle)} failed: ${code} ${message}`);
    upload.callback({ type: 'fail', error: { ret: code, msg: message } });
  }

  private encryptFinished_(
    handle: string,
    digests: string[],
    code: number,
    fileSize: number,
  ): void {
    const callback = this.encrypts_.get(handle);
    // Removed before the callback is called, so each registration hears of at most one end and may
    // be renewed from within the callback.
    this.encrypts_.delete(handle);
    if (code === 0) {
      callback?.({ type: 'done', data: { file_sha: digests, file_size: fileSize } });
      return;
    }
    logger.error(`[encrypt] ${taskIdOf(handle)} failed: ${code}`);
    // The engine gives only a code for a failed hash, so the text is chosen here: one for the
    // server-away code, one for all others.
    const msg = code === ServerAwayError.code ? ServerAwayError.text : '文件读取失败';
    callback?.({ type: 'fail', error: { ret: code, msg } });
  }

  /**
   * The engine reports with the task object, not the handle, so the running uploads are searched
   * for that very object.
   */
  private find_(task: UploadTask): Upload | undefined {
    for (const upload of this.uploads_.values()) if (upload.task === task) return upload;
    return undefined;
  }

  private forget_(handle: string): void {
    this.uploads_.delete(handle);
    this.batch_.forget(handle);
  }
}

/** Handle, engine's file id and key of the job in one; the engine finds the file by it. */
function handleOf(taskId: string, path: string): string {
  // Handles are compared as text, so the order of the two keys is part of the format. Task '1_2'
  // with '/a/../b' gives {"fileID":"/b","taskId":"1_2"}.
  return JSON.stringify({ fileID: path2norm(path), taskId });
}

/** For the log, which names no files. */
function taskIdOf(handle: string): string {
  return (JSON.parse(handle) as { taskId: string }).taskId;
}

/** A window makes its handles itself, with the path as it has it. */
function normalHandle(handle: string): string {
  // Parsing and building again gives one spelling whatever the key order or path form, so the
  // result matches the map's key. Text that isn't JSON throws.
  const { fileID, taskId } = JSON.parse(handle) as { fileID: string; taskId: string };
  return handleOf(taskId, fileID);
}
