/*
 * Runs downloads for the windows through the native engine. `createDownload` lets the claims
 * choose a local name, then files the download under a handle made from its task id; starting,
 * stopping and discarding wait until that name is settled. What the engine reports comes back
 * through the delegate, which finds the download by its task object: progress goes into the batch,
 * the end to the download's own callback. A download leaves the map once stopped or ended, so
 * later progress or a second end is dropped. Set the account first: claims are kept per account.
 */
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import type {
  DownloadBridge,
  DownloadCopy,
  DownloadInfo,
  HttpProxy,
  Served,
  TransferBatchItem,
  TransferCallback,
} from '@bridge';
import { loadDownloadEngine, type DownloadEngine, type DownloadTask } from '@native/api/download';
import { enviroment, loggerService, path2norm } from '../common';
import { CloudNameError } from '../files/localName';
import { ProgressBatch, systemFacts } from '../upload';
import { Claims, type Target } from './claims';

interface Created {
  fileId: string;
  filename: string;
}

interface Download {
  handle: string;
  taskId: string;
  /** None for a file that can't be kept, or has come already: its end is told as soon as it is started. */
  task?: DownloadTask;
  end: readonly [code: number, message: string];
  callback: TransferCallback;
}

const BAD_NAME = [30122, '文件名异常'] as const;
const ARRIVED = [0, ''] as const;
const logger = loggerService.getLogger('uploaddownload');

/** Fetches files for the windows: finds each its name, and tells how it goes. */
export class DownloadService implements Served<DownloadBridge> {
  private uin_ = 0;
  private readonly downloads_ = new Map<string, Download>();
  /** Those that have no name yet. */
  private readonly coming_ = new Map<string, Promise<unknown>>();
  private openClaims_: Claims | undefined;
  private isDestroyed_ = false;

  constructor(
    private readonly engine_: DownloadEngine = new (loadDownloadEngine().DownloadSDKV8)(),
    private readonly batch_ = new ProgressBatch(),
    private readonly platform_: NodeJS.Platform = process.platform,
  ) {
    const { tempPath, relqAppVersion, relqKua } = enviroment;
    const { type, system } = systemFacts();
    const delegate = this.createDelegate_();
    engine_.initSDK(tempPath, type, system, relqAppVersion, hostname(), relqKua, delegate);
    engine_.setNetType(1);
    engine_.speedUp();
  }

  /** The claims of the account before stay open: a slow folder may still keep one of its downloads waiting. */
  setContext({ uin }: { uin: string | number }): void {
    // Compared as numbers, "7" and 7 are the same account, and its open claims stay.
    if (Number(uin) === this.uin_) return;
    this.openClaims_ = undefined;
    this.uin_ = Number(uin);
  }

  /**
   * A later receiver is a window that was loaded anew: what the old one had begun ends, and goes on when
   * the new one asks for it again.
   */
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void {
    if (this.batch_.hasReceiver) {
      for (const handle of this.downloads_.keys()) this.stop_(handle);
      // These have no entry to stop yet; `stopDownload` waits for their name and stops them then.
      for (const handle of this.coming_.keys()) this.stopDownload(handle);
    }
    this.batch_.setTotalCallback(callback);
  }

  /**
   * With `overwrite`, an older file of the name stays until the new one is complete. By the same `taskId`, a
   * download goes on after whatever has ended it.
   */
  createDownload(
    taskId: string,
    folder: string,
    info: DownloadInfo,
    overwrite: boolean,
    callback: TransferCallback,
    formerName?: string,
  ): Promise<Created> {
    const handle = JSON.stringify({ taskId });
    if (this.isDestroyed_) {
      logger.trace('[download] create task after destroy');
      return Promise.resolve({ fileId: handle, filename: info.filename });
    }
    logger.trace('[download] create', this.uin_, taskId, info.fileSize);
    const wish = {
      ...{ id: taskId, folder: path2norm(folder), name: info.filename, overwrite, formerName },
      ...{ sha1: (info.fileSha1 ?? '').toLowerCase(), size: info.fileSize },
    };
    const add = (end: Download['end'], target?: Target) =>
      this.add_({ handle, taskId, callback, end }, wish.folder, info, target);
    // A refusal still resolves the creation: the download is filed without a task, and its code
    // reaches the callback only after the start. Any other error rejects.
    const refuse = (error: unknown) => {
      if (error instanceof CloudNameError) return add(BAD_NAME);
      if (isFailure(error)) return add([error.code, error.message]);
      throw error;
    };
    // One that is still stopping has its end first.
    const former = Promise.resolve(this.coming_.get(handle)).catch(() => {});
    // `refuse` stands beside `add`, not after it, so it hears of a failed choice but not of what
    // `add` itself throws. A second creation by the same id may have put its own promise in the
    // map meanwhile, hence the check before deleting.
    const coming = former
      .then(() => this.claims_().choose(wish))
      .then((target) => add(ARRIVED, target), refuse)
      .finally(() => this.coming_.get(handle) === coming && this.coming_.delete(handle));
    // Set before returning, so a start called right away, without awaiting the name, finds
    // something to wait for.
    this.coming_.set(handle, coming);
    return coming;
  }

  /**
   * Acts asked for while the name is pending run in the order they were asked, since they hang on
   * the same promise: a start followed by a stop stays so. Otherwise `act` runs before this
   * returns.
   */
  private afterCreation_(handle: string, act: () => void): void {
    const coming = this.coming_.get(handle);
    if (coming) void coming.then(act);
    else act();
  }

  private add_(download: Download, folder: string, info: DownloadInfo, target?: Target): Created {
    const { handle, taskId, end } = download;
    if (!target) logger.error(`[download] ${taskId} can't be kept: ${end[0]}`);
    // Three cases: no target ends with the refusal's code, a file already there ends with code 0,
    // and only the rest gets an engine task.
    const isToCome = target && !target.isThere;
    const task = isToCome ? this.createTask_(folder, target, handle, info) : undefined;
    this.downloads_.set(handle, { ...download, task });
    return { fileId: handle, filename: target?.name ?? info.filename };
  }

  startDownload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[download] start after destroy');
    this.afterCreation_(handle, () => {
      const download = this.downloads_.get(handle);
      if (!download) throw new Error(`There is no download to start: ${handle}`);
      // Without a task there is nothing to run, so the stored end is told in a later turn, after
      // this call has returned. A stop in between removes the entry, and `finish_` then stays
      // silent.
      if (download.task) this.engine_.startTask(download.task);
      else setImmediate(() => void this.finish_(download, ...download.end));
    });
  }

  stopDownload(handle: string): void {
    if (this.isDestroyed_) return logger.trace('[download] stop after destroy');
    this.afterCreation_(handle, () => this.stop_(handle));
  }

  discardDownload(copy: DownloadCopy): void {
    if (this.isDestroyed_) return logger.trace('[download] discard after destroy');
    // Must match the handle of `createDownload`, or a pending name wouldn't be waited for.
    const handle = JSON.stringify({ taskId: copy.id });
    this.afterCreation_(handle, () => this.claims_().discard(copy));
  }

  makeFolder(copy: DownloadCopy, isAnew: boolean): Promise<string> {
    return this.claims_().makeFolder(copy, isAnew);
  }

  findDownloaded(copy: DownloadCopy): Promise<string | undefined> {
    return this.claims_().findArrived(copy);
  }

  /**
   * Takes ids, not handles; the walk test sends the part of a task id before its slash.
   */
  forgetDownloads(ids: string[]): void {
    this.claims_().drop(ids);
  }

  keepDownloads(ids: string[]): void {
    this.claims_().keep(ids);
  }

  setProxy({ proxyUrl, proxyPort, proxyUser, proxyPassword }: HttpProxy): void {
    // The port may come as text: "8080" gives 8080, while a missing or unreadable one gives NaN
    // and so 0.
    const port = parseInt(String(proxyPort), 10) || 0;
    this.engine_.setProxy(proxyUrl ?? '', port, proxyUser ?? '', proxyPassword ?? '');
  }

  forceQuit(): void {
    if (this.platform_ === 'win32') this.engine_.forceQuit?.();
  }

  /**
   * The flag goes up before the engine is shut down. From then on, new calls to create, start,
   * stop or discard only log and return, and a second `destroy` does nothing.
   */
  destroy(): void {
    if (this.isDestroyed_) return;
    this.isDestroyed_ = true;
    this.engine_.fini?.();
  }

  private createDelegate_() {
    const delegate = new (loadDownloadEngine().DownloadDelegateV8)();
    delegate.getAPN(() => 0);
    delegate.traceLog((text) => logger.trace(`[download] ${text}`));
    // The engine gives the file's path; on failure, `finish_` needs its folder to ask the claims
    // about it.
    delegate.downloadFinish((code, message, path, task) => {
      const download = this.find_(task);
      if (download) void this.finish_(download, code, message, dirname(path));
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

  /**
   * The callback isn't told of a stop, and since the entry goes, an end that the engine reports
   * later finds no download.
   */
  private stop_(handle: string): void {
    const download = this.downloads_.get(handle);
    if (download?.task) this.engine_.stopTask(download.task);
    this.forget_(handle);
  }

  private async finish_(
    { handle, taskId, callback }: Download,
    code: number,
    message: string,
    folder = '',
  ): Promise<void> {
    // Forgetting comes before the first await, so a second end for the same handle stops here.
    if (!this.downloads_.has(handle)) return;
    this.forget_(handle);
    if (code === 0) {
      this.claims_().arrived(taskId);
      callback({ type: 'done', data: {} });
      return;
    }
    logger.error(`[download] ${handle} failed: ${code} ${message}`);
    let error = { code, message };
    // That its folder was moved away says more than what came of that.
    const looking = this.claims_().hasMade(folder);
    // If the look resolves, the engine's error stands; a rejection puts its own code and message
    // in place of it. The callback waits for either.
    await looking.catch((reason: typeof error) => (error = reason));
    callback({ type: 'fail', error: { ret: error.code, msg: error.message } });
  }

  private find_(task: DownloadTask): Download | undefined {
    for (const download of this.downloads_.values()) if (download.task === task) return download;
    return undefined;
  }

  private forget_(handle: string): void {
    this.downloads_.delete(handle);
    this.batch_.forget(handle);
  }

  /**
   * The path follows the account, such as `downloads-1` for 1, but counts only when claims are
   * opened; those already open are answered as they are.
   */
  private claims_(): Claims {
    const path = join(enviroment.taskPath, `downloads-${this.uin_}`);
    return (this.openClaims_ ??= new Claims(path, this.engine_, this.platform_));
  }
}

/** Of the engine, or of a server that is away. */
function isFailure(error: unknown): error is Error & { code: number } {
  return typeof (error as { code?: unknown }).code === 'number';
}
