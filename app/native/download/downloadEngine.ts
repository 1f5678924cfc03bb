/*
 * Turns the calls of the download API into orders for worker tasks, and what the tasks report back
 * into delegate callbacks. Three kinds of order share one `TransferTasks`; only a download has a
 * `url`, by which the handlers tell it from the others. Creating a task merely builds its order;
 * starting it is a separate call. `initSDK` has to come before the first download, since the
 * handlers use the delegate without checking for it.
 */
import { join } from 'node:path';
import { serverOf } from '@base/mounts';
import type { DownloadEngine, TargetFacts } from '../api/download';
import { TransferTasks } from '../transfer';
import { downloadFailures } from './codes';
import type { DownloadDelegateV8 } from './downloadDelegate';
import type { DiscardOrder, DownloadOrder, DownloadProgress, LookOrder } from './messages';
import { isFileName } from './partialFile';
import { lookAtTarget } from './temporaryFiles';

/** The download engine: its work is done in worker threads, and this side never waits for it. */
export class DownloadSDKV8 implements DownloadEngine {
  private delegate!: DownloadDelegateV8;
  /**
   * Open looks, keyed by the order object itself: `finished` must get the very object that was
   * started.
   */
  private readonly looks = new Map<object, (code: number, text: string) => void>();
  private readonly tasks = new TransferTasks<
    DownloadOrder | DiscardOrder | LookOrder,
    DownloadProgress
  >(
    'download',
    {
      progress: (order, { processed, speed, isCutOff }) => {
        if (!('url' in order)) return;
        const { downloadProgress } = this.delegate.callbacks;
        downloadProgress?.(order, order.size, processed, speed, 0, 0, Number(isCutOff));
      },
      finished: (order, code, message) => {
        // The answer of a look travels as JSON in `message`. Other orders have no entry here.
        this.looks.get(order)?.(code, message);
        if (!('url' in order)) return;
        const path = join(order.folder, order.name);
        this.delegate.callbacks.downloadFinish?.(code, message, path, order);
      },
      trace: (text) => this.delegate.callbacks.traceLog?.(text),
    },
    downloadFailures.unexpected,
  );

  initSDK(
    _temporaryFolder: string,
    _systemType: string,
    _system: string,
    _appVersion: string,
    _hostName: string,
    _kua: string,
    delegate: DownloadDelegateV8,
  ): void {
    this.delegate = delegate;
  }

  setNetType(): void {
    // Every kind of net is used alike.
  }

  speedUp(): void {
    // Downloads are never slowed down, so there is no limit to lift.
  }

  createDownloadTask(
    _uin: number,
    size: number,
    name: string,
    folder: string,
    _handle: string,
    url: string,
    ip: string,
    fileSha1: string,
    _speedLimit: number,
    _highPriority: boolean,
    channels: number,
    _blockSize: number,
    { Cookie: cookie }: { Cookie: string },
    modified?: number,
    replaces = false,
  ): DownloadOrder {
    // Lower case, because the digest found is lower-case hex and is compared exactly.
    const sha1 = (fileSha1 ?? '').toLowerCase();
    return { folder, name, size, sha1, url, ip, channels, cookie, modified, replaces };
  }

  startTask(order: DownloadOrder): void {
    this.tasks.start(order, order.folder);
  }

  stopTask(order: DownloadOrder): void {
    if (this.tasks.stop(order)) this.delegate.callbacks.downloadCancelled?.();
  }

  discardData(folder: string, name: string): void {
    // With a name like `../x`, `join` would lead out of the folder; such a call does nothing.
    if (isFileName(name)) this.tasks.start({ discard: join(folder, name) }, folder);
  }

  setProxy(address: string, port: number, user: string, password: string): void {
    this.tasks.setProxy(address, port, user, password);
  }

  lookAt(
    folder: string,
    name: string,
    fileSha1: string,
    fileSize: number,
  ): TargetFacts | Promise<TargetFacts> {
    const order = { target: join(folder, name), sha1: fileSha1.toLowerCase(), size: fileSize };
    // Without a server behind the folder the answer comes synchronously. Otherwise a worker looks,
    // so that a slow server doesn't hold up this thread.
    if (!serverOf(folder)) return lookAtTarget(order);
    return new Promise((resolve, reject) => {
      // Registered before the start, so that the answer finds it. Any code but 0 rejects, with the
      // code on the error.
      this.looks.set(order, (code, text) => {
        this.looks.delete(order);
        if (code === 0) resolve(JSON.parse(text) as TargetFacts);
        else reject(Object.assign(new Error(text), { code }));
      });
      this.tasks.start(order, folder);
    });
  }

  forceQuit(): void {
    this.fini();
  }

  fini(): void {
    this.tasks.close();
  }
}
