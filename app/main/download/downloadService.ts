import { mkdirSync } from 'node:fs';
import { hostname } from 'node:os';
import type {
  DownloadBridge,
  DownloadInfo,
  HttpProxy,
  Served,
  TransferBatchItem,
  TransferCallback,
} from '@bridge';
import { withoutPath } from '@base/log/withoutPath';
import { serverAnswers, ServerAwayError } from '@base/mounts';
import { loadDownloadEngine, type DownloadEngine, type DownloadTask } from '@native/sdk/download';
import { enviroment, loggerService, path2norm } from '../common';
import { CloudNameError } from '../files/cloudPath';
import { ProgressBatch, systemFacts } from '../upload';
import { findArrived } from './findArrived';
import { TargetNames, type NameWish } from './targetNames';

interface Created {
  fileId: string;
  filename: string;
}

interface Download {
  handle: string;
  taskId: string;
  /** None for a file that can't be kept: it fails as soon as it is started. */
  task?: DownloadTask;
  failure: readonly [code: number, message: string];
  callback: TransferCallback;
}

const BAD_NAME = [30122, '文件名异常'] as const;
const NO_ANSWER = [ServerAwayError.code, ServerAwayError.text] as const;
const logger = loggerService.getLogger('uploaddownload');

/** Fetches files for the windows: finds each its name, and tells how it goes. */
export class DownloadService implements Served<DownloadBridge> {
  private uin_ = 0;
  private readonly downloads_ = new Map<string, Download>();
  /** Those whose folder lies on a server that has not answered yet. */
  private readonly coming_ = new Map<string, Promise<unknown>>();
  private readonly names_: TargetNames;
  private isDestroyed_ = false;

  constructor(
    private readonly engine_: DownloadEngine = new (loadDownloadEngine().DownloadSDKV8)(),
    private readonly batch_ = new ProgressBatch(),
    private readonly platform_: NodeJS.Platform = process.platform,
  ) {
    this.names_ = new TargetNames(platform_);
    const { tempPath, relqAppVersion, relqKua } = enviroment;
    const { type, system } = systemFacts();
    const delegate = this.createDelegate_();
    engine_.initSDK(tempPath, type, system, relqAppVersion, hostname(), relqKua, delegate);
    engine_.setNetType(1);
    engine_.speedUp();
  }

  setContext({ uin }: { uin: string | number }): void {
    this.uin_ = Number(uin);
  }

  /**
   * A later receiver is a window that was loaded anew: what the old one had begun ends, and its data
   * waits for whoever asks for the same content.
   */
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void {
    if (this.batch_.hasReceiver) {
      for (const handle of this.downloads_.keys()) this.stop_(handle, false);
      for (const handle of this.coming_.keys()) this.stopDownload(handle);
    }
    this.batch_.setTotalCallback(callback);
  }

  /** With `overwrite`, an older file of the name stays until the new one is complete. */
  createDownload(
    taskId: string,
    folder: string,
    info: DownloadInfo,
    overwrite: boolean,
    callback: TransferCallback,
    isFirstTry = false,
  ): Created | Promise<Created> {
    const place = path2norm(folder);
    const handle = JSON.stringify({ taskId });
    logger.trace('[download] create', this.uin_, taskId, info.fileSize);
    const create = () => this.create_(taskId, place, info, overwrite, callback, isFirstTry);
    const answers = serverAnswers(place);
    if (!answers) return create();
    const coming = answers.then((isThere) => {
      this.coming_.delete(handle);
      if (isThere) return create();
      this.downloads_.set(handle, { handle, taskId, failure: NO_ANSWER, callback });
      return { fileId: handle, filename: info.filename };
    });
    this.coming_.set(handle, coming);
    return coming;
  }

  private create_(
    taskId: string,
    place: string,
    info: DownloadInfo,
    overwrite: boolean,
    callback: TransferCallback,
    isFirstTry: boolean,
  ): Created {
    const handle = JSON.stringify({ taskId });
    if (!this.isDestroyed_) createFolder(place);
    const filename = this.chooseName_({ taskId, folder: place, overwrite, isFirstTry }, info);
    if (this.isDestroyed_) {
      logger.trace('[download] create task after destroy');
      return { fileId: handle, filename: filename ?? info.filename };
    }
    const task =
      filename === undefined ? undefined : this.createTask_(place, filename, handle, info);
    this.downloads_.set(handle, { handle, taskId, task, failure: BAD_NAME, callback });
    return { fileId: handle, filename: filename ?? info.filename };
  }

  startDownload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[download] start after destroy');
    const coming = this.coming_.get(handle);
    if (coming) return void coming.then(() => this.startDownload(handle));
    const download = this.downloads_.get(handle);
    if (!download) throw new Error(`There is no download to start: ${handle}`);
    if (download.task) this.engine_.startTask(download.task);
    else setImmediate(() => this.finish_(download, ...download.failure));
  }

  stopDownload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[download] stop after destroy');
    const coming = this.coming_.get(handle);
    if (coming) void coming.then(() => this.stopDownload(handle));
    else this.stop_(handle, true);
  }

  discardDownload(taskId: string, folder: string, filename: string): void {
    if (this.isDestroyed_) return logger.trace('[download] discard after destroy');
    const place = path2norm(folder);
    if (this.names_.giveUp(taskId, place, filename)) this.engine_.discardData?.(place, filename);
  }

  async findDownloaded(
    folder: string,
    info: DownloadInfo,
    since: number,
  ): Promise<string | undefined> {
    const place = path2norm(folder);
    if ((await serverAnswers(place)) === false) return undefined;
    const name = await findArrived(place, info, since);
    // The files of its state go last, and may have outlived a crash.
    if (name) this.discardDownload('', place, name);
    return name;
  }

  setProxy({ proxyUrl, proxyPort, proxyUser, proxyPassword }: HttpProxy): void {
    const port = parseInt(String(proxyPort), 10) || 0;
    this.engine_.setProxy(proxyUrl ?? '', port, proxyUser ?? '', proxyPassword ?? '');
  }

  forceQuit(): void {
    if (this.platform_ === 'win32') this.engine_.forceQuit?.();
  }

  destroy(): void {
    if (this.isDestroyed_) return;
    this.isDestroyed_ = true;
    this.engine_.fini?.();
  }

  private createDelegate_() {
    const delegate = new (loadDownloadEngine().DownloadDelegateV8)();
    delegate.getAPN(() => 0);
    delegate.traceLog((text) => logger.trace(`[download] ${text}`));
    delegate.downloadFinish((code, message, _path, task) => {
      const download = this.find_(task);
      if (download) this.finish_(download, code, message);
    });
    delegate.downloadProgress((task, _total, processed, speed, ex_speed, ad_speed, flow_state) => {
      const download = this.find_(task);
      if (!download) return;
      const data = { processed, speed, ex_speed, ad_speed, flow_state };
      this.batch_.add(download.handle, download.callback, { type: 'process', data });
    });
    delegate.downloadCancelled(() => logger.trace('[download] task cancelled'));
    return delegate;
  }

  /** Nothing for a name that no file can have. */
  private chooseName_(
    wish: Omit<NameWish, 'name' | 'canContinue' | 'wouldHarmOthers'>,
    { filename, fileSha1, fileSize }: DownloadInfo,
  ): string | undefined {
    const canContinue = (name: string) =>
      this.engine_.canContinue?.(wish.folder, name, fileSha1 ?? '', fileSize) ?? false;
    const wouldHarmOthers = (name: string) =>
      this.engine_.wouldHarmOthers?.(wish.folder, name, fileSha1 ?? '', fileSize) ?? false;
    try {
      return this.names_.choose({ ...wish, name: filename, canContinue, wouldHarmOthers });
    } catch (error) {
      if (!(error instanceof CloudNameError)) throw error;
      logger.error(`[download] ${wish.taskId} has a name that no file can have`);
      return undefined;
    }
  }

  private createTask_(
    folder: string,
    filename: string,
    handle: string,
    info: DownloadInfo,
  ): DownloadTask {
    return this.engine_.createDownloadTask(
      this.uin_,
      info.fileSize,
      filename,
      folder,
      handle,
      info.downloadUrl,
      info.downloadIp,
      info.fileSha1,
      info.speedLimit,
      info.highPrority,
      info.channelCount,
      info.blockSize,
      info.cookie,
      info.fileMtime,
    );
  }

  private stop_(handle: string, comesBack: boolean): void {
    const download = this.downloads_.get(handle);
    if (download?.task) this.engine_.stopTask(download.task);
    this.forget_(handle, comesBack);
  }

  private finish_({ handle, callback }: Download, code: number, message: string): void {
    if (!this.downloads_.has(handle)) return;
    this.forget_(handle, code !== 0);
    if (code === 0) {
      callback({ type: 'done', data: {} });
      return;
    }
    logger.error(`[download] ${handle} failed: ${code} ${message}`);
    callback({ type: 'fail', error: { ret: code, msg: message } });
  }

  private find_(task: DownloadTask): Download | undefined {
    for (const download of this.downloads_.values()) if (download.task === task) return download;
    return undefined;
  }

  /** A task that may come back finds its name again. */
  private forget_(handle: string, comesBack: boolean): void {
    const download = this.downloads_.get(handle);
    if (download) this.names_.release(download.taskId, comesBack);
    this.downloads_.delete(handle);
    this.batch_.forget(handle);
  }
}

/** A folder that can't be made shows when the download can't write. */
function createFolder(path: string): void {
  try {
    mkdirSync(path, { recursive: true });
  } catch (error) {
    logger.trace(`[download] can't create the folder: ${withoutPath(error)}`);
  }
}
