import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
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
import { callFor, serverOf } from '@base/mounts';
import { loadDownloadEngine, type DownloadEngine, type DownloadTask } from '@native/sdk/download';
import { enviroment, loggerService, path2norm } from '../common';
import { CloudNameError } from '../files/cloudPath';
import { ProgressBatch, systemFacts } from '../upload';
import { findArrived } from './findArrived';
import { TargetNames, type NameWish, type Target } from './targetNames';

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
const logger = loggerService.getLogger('uploaddownload');

/** Fetches files for the windows: finds each its name, and tells how it goes. */
export class DownloadService implements Served<DownloadBridge> {
  private uin_ = 0;
  private readonly downloads_ = new Map<string, Download>();
  /** Those whose folder lies on a server, until they have a name there. */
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
    const add = (target?: Target, failure: Download['failure'] = BAD_NAME) =>
      this.add_({ handle, taskId, failure, callback }, place, info, target);
    const refuse = (error: unknown) => {
      if (error instanceof CloudNameError) return add();
      if (!isFailure(error)) throw error;
      return add(undefined, [error.code, error.message]);
    };
    try {
      const wish = { taskId, folder: place, name: info.filename, overwrite, isFirstTry };
      const target = this.chooseTarget_(wish, info);
      if (!(target instanceof Promise)) return add(target);
      const coming = target
        .finally(() => this.coming_.delete(handle))
        .then((chosen) => add(chosen), refuse);
      this.coming_.set(handle, coming);
      return coming;
    } catch (error) {
      return refuse(error);
    }
  }

  private chooseTarget_(wish: NameWish, info: DownloadInfo): Target | Promise<Target> {
    const { folder } = wish;
    const lookAt = (name: string) =>
      this.engine_.lookAt(folder, name, info.fileSha1 ?? '', info.fileSize);
    const choose = () => this.names_.choose(wish, lookAt);
    // One that can't be made shows when the download can't write.
    const failed = (error: unknown) =>
      logger.trace(`[download] can't create the folder: ${withoutPath(error)}`);
    if (serverOf(folder) && !this.isDestroyed_) {
      const make = () => mkdir(folder, { recursive: true }).catch(failed);
      return callFor(folder, make).then(choose);
    }
    try {
      if (!this.isDestroyed_) mkdirSync(folder, { recursive: true });
    } catch (error) {
      failed(error);
    }
    return choose();
  }

  private add_(
    download: Download,
    folder: string,
    info: DownloadInfo,
    target: Target | undefined,
  ): Created {
    const { handle, taskId } = download;
    const created = { fileId: handle, filename: target?.name ?? info.filename };
    if (this.isDestroyed_) {
      logger.trace('[download] create task after destroy');
      return created;
    }
    if (!target) logger.error(`[download] ${taskId} can't be kept: ${download.failure[0]}`);
    const task = target && this.createTask_(folder, target, handle, info);
    this.downloads_.set(handle, { ...download, task });
    return created;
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

  findDownloaded(folder: string, info: DownloadInfo, since: number): Promise<string[]> {
    return findArrived(path2norm(folder), info, since, this.engine_);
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

  private createTask_(
    folder: string,
    { name, replaces }: Target,
    handle: string,
    info: DownloadInfo,
  ): DownloadTask {
    return this.engine_.createDownloadTask(
      this.uin_,
      info.fileSize,
      name,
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
      replaces,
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

/** Of the engine, or of a server that is away. */
function isFailure(error: unknown): error is Error & { code: number } {
  return typeof (error as { code?: unknown }).code === 'number';
}
