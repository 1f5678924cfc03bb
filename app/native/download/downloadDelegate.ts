/*
 * Stores one callback per event name, handed in through a setter of the same name. The engine
 * looks into `callbacks` when something happens, so a later registration replaces the earlier one
 * and a callback never set is simply absent.
 */
import type { DownloadDelegate } from '../api/download';

type Callbacks = { [Name in keyof DownloadDelegate]: Parameters<DownloadDelegate[Name]>[0] };

/** Keeps the callbacks that the engine calls. */
export class DownloadDelegateV8 implements DownloadDelegate {
  readonly callbacks: Partial<Callbacks> = {};
  readonly getAPN = this.keeperOf('getAPN');
  readonly traceLog = this.keeperOf('traceLog');
  readonly downloadFinish = this.keeperOf('downloadFinish');
  readonly downloadProgress = this.keeperOf('downloadProgress');
  readonly downloadCancelled = this.keeperOf('downloadCancelled');

  private keeperOf<Name extends keyof Callbacks>(name: Name) {
    return (callback: Callbacks[Name]): void => void (this.callbacks[name] = callback);
  }
}
