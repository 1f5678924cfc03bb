import type { DownloadDelegate } from '../api/download';

type Callback<Name extends keyof DownloadDelegate> = Parameters<DownloadDelegate[Name]>[0];

/** Keeps the callbacks that the engine calls. */
export class DownloadDelegateV8 implements DownloadDelegate {
  readonly callbacks: { [Name in keyof DownloadDelegate]?: Callback<Name> } = {};

  getAPN(callback: Callback<'getAPN'>): void {
    this.callbacks.getAPN = callback;
  }

  traceLog(callback: Callback<'traceLog'>): void {
    this.callbacks.traceLog = callback;
  }

  downloadFinish(callback: Callback<'downloadFinish'>): void {
    this.callbacks.downloadFinish = callback;
  }

  downloadProgress(callback: Callback<'downloadProgress'>): void {
    this.callbacks.downloadProgress = callback;
  }

  downloadCancelled(callback: Callback<'downloadCancelled'>): void {
    this.callbacks.downloadCancelled = callback;
  }
}
