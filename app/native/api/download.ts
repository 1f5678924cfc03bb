import { DownloadDelegateV8, DownloadSDKV8 } from '../download';

/** A download as the engine knows it; callers only hand it back. */
export type DownloadTask = object;

/** Takes the engine's callbacks; they come on the main thread. */
export interface DownloadDelegate {
  getAPN(callback: () => number): void;
  traceLog(callback: (text: string) => void): void;
  downloadFinish(
    callback: (code: number, message: string, path: string, task: DownloadTask) => void,
  ): void;
  downloadProgress(
    callback: (
      task: DownloadTask,
      total: number,
      processed: number,
      speed: number,
      extraSpeed: number,
      acceleratedSpeed: number,
      /** 1 while the service can't be reached. */
      flowState?: number,
    ) => void,
  ): void;
  downloadCancelled(callback: () => void): void;
}

export interface TargetFacts {
  /** Links count as files: they are replaced, not what they lead to. */
  existing?: 'file' | 'folder';
  /** Beside it lies a stopped download of this content, or something else under the names of one. */
  leftovers?: 'same' | 'other';
}

/**
 * Fetches files over several connections. Beside the target lie its data (".zvdl") and the state
 * (".zvcfg", "v1.zvcfg") from which a later task for the same content goes on. The target appears
 * complete and checked, or not at all; it replaces a file only when it is told so.
 */
export interface DownloadEngine {
  initSDK(
    temporaryFolder: string,
    systemType: string,
    system: string,
    appVersion: string,
    hostName: string,
    kua: string,
    delegate: DownloadDelegate,
  ): void;
  setNetType(type: number): void;
  /** Lifts the speed limits of all tasks. */
  speedUp(): void;
  createDownloadTask(
    uin: number,
    fileSize: number,
    name: string,
    folder: string,
    handle: string,
    url: string,
    ip: string,
    fileSha1: string,
    speedLimit: number,
    highPriority: boolean,
    channelCount: number,
    blockSize: number,
    cookie: { Cookie: string },
    modified?: number,
    /** Whether it takes the place of the file that is there; any other one there stays. */
    replaces?: boolean,
  ): DownloadTask;
  startTask(task: DownloadTask): void;
  stopTask(task: DownloadTask): void;
  /** Deletes what stopped tasks have left beside this target, also what one is just about to make. */
  discardData?(folder: string, name: string): void;
  /** An empty address switches the proxy off. */
  setProxy(address: string, port: number, user: string, password: string): void;
  /** What lies in the folder under this name; a promise where that is on a server. */
  lookAt(
    folder: string,
    name: string,
    fileSha1: string,
    fileSize: number,
  ): TargetFacts | Promise<TargetFacts>;
  forceQuit?(): void;
  fini?(): void;
}

export function loadDownloadEngine(): {
  DownloadSDKV8: new () => DownloadEngine;
  DownloadDelegateV8: new () => DownloadDelegate;
} {
  return { DownloadSDKV8, DownloadDelegateV8 };
}
