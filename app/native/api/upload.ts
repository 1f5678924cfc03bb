import type { SmallFileFacts } from '@protocol/enclosedContent';
import { xpUploadSDKJS } from '../upload';

/** A running upload as the engine knows it; callers only hand it back. */
export type UploadTask = object;

/** What a video file tells about itself; every field may be missing. */
export interface VideoInfo {
  /** When it was taken, Unix milliseconds. */
  take_time?: number;
  height?: number;
  width?: number;
  /** Length in milliseconds. */
  long_time?: number;
  latitude?: number;
  longitude?: number;
}

/**
 * Hashes local files and sends them. The handle of a job is JSON text with `fileID`, the local path,
 * and `taskId`. Callbacks come on the main thread, one end for every job that was not stopped.
 */
export interface UploadEngine {
  init(
    localFolder: string,
    systemType: string,
    system: string,
    appVersion: string,
    kua: string,
    flag: boolean,
    number: number,
  ): void;
  setTestUploadEnv(isTest: boolean): void;
  setCallBack(
    /** With the code 0 the message is the service's record of the file, as JSON text. */
    uploadFinished: (code: number, task: UploadTask, message: string) => void,
    uploadCancelled: () => void,
    uploadProgress: (
      task: UploadTask,
      total: number,
      processed: number,
      speed: number,
      extraSpeed: number,
      acceleratedSpeed: number,
      /** 1 while the service can't be reached. */
      flowState: number,
    ) => void,
    trace: (text: string) => void,
    hashProgress: (handle: string, total: number, processed: number) => void,
    hashFinished: (handle: string, digests: string[], code: number, fileSize: number) => void,
  ): void;
  setNetType(type: number): void;
  /** Opens the extra channels for every later upload. */
  vipSpeedup(): void;
  /** Empty for what is no video. */
  getVideoInfo(path: string): Promise<VideoInfo>;
  /** One SHA-1 for each block, then the whole file's. */
  startCalcSHA(handle: string, blockSize: number): void;
  stopCalcSHA(handle: string): void;
  /**
   * Reads files, and keeps their contents for a while, which will come along with their
   * announcements. Nothing for one that is too large, or can't be read.
   */
  readSmallFiles(paths: string[]): Promise<(SmallFileFacts | undefined)[]>;
  /** Nothing of it goes out any more, unless its announcement is on its way. */
  withdrawSmallFile(path: string): void;
  createXpUploadTask(
    uin: number,
    handle: string,
    checkKey: string,
    fileSha1: string[],
    serverName: string,
    serverIp: string,
    serverPort: number,
    channelCount: number,
    extraChannelCount: number,
    blockSize: number,
    uploadEx: unknown,
    reserved1: number,
    reserved2: number,
    reserved3: number,
  ): UploadTask;
  startTask(task: UploadTask): void;
  stopTask(task: UploadTask): void;
  /** An empty address switches the proxy off. */
  setHTTPProxy(address: string, port: number, user: string, password: string): void;
  fini(): void;
}

export function loadUploadEngine(): { xpUploadSDKJS: new () => UploadEngine } {
  return { xpUploadSDKJS };
}
