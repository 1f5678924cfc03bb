/**
 * The core SDK and the network-service object: typed requests and raw commands go through them.
 *
 * Every operation takes its arguments and a callback, which gets a result code (0: done) and then
 * the operation's results. Listings call back several times: first from the local database, then
 * with the answer of the server (source `SERVER`).
 */
import type { RequestSpace } from '@protocol';
import * as engine from '../core';

// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type PlainRecord = Record<string, any>;

/** The source value of a listing's answer that came from the server. */
export const SERVER = 2;

/** A record of the engine. Its fields are read by their names; `toJsObject` gives a plain copy. */
export interface NativeRecord {
  readonly [field: string]: unknown;
  toJsObject(): PlainRecord;
  /** The plain copy as JSON text, at no cost for a record that is kept as text. */
  toJsonText(): string;
}

/** A request or item class of the engine, made from a plain record. */
export type NativeRecordClass = new (fields?: object) => NativeRecord;

/** Which part of a list is wanted, and in which order. */
export interface PageRequest {
  start: number;
  count: number;
  /** 0 none, 1 modification time, 2 name, 3 time taken, 4 size. */
  sortField: number;
  sortReverse: boolean;
}

/** What the operations give after the result code. Those not named here give one record. */
export interface CoreResults {
  fetchDirFileList: [
    dirs: NativeRecord[],
    files: NativeRecord[],
    finished: boolean,
    source: number,
  ];
  /** One page of a folder, sorted, with the counts of the whole folder. */
  fetchDirFilePage: [
    dirs: NativeRecord[],
    files: NativeRecord[],
    totals: { dirs: number; files: number },
    finished: boolean,
    source: number,
    state: string | undefined,
  ];
  fetchFileListRecursively: [files: NativeRecord[], complete: boolean, source: number];
  /** One page of a library, sorted, with the count of all files that have a wanted ending. */
  fetchLibraryPage: [
    files: NativeRecord[],
    total: number,
    complete: boolean,
    source: number,
    state: string | undefined,
  ];
  fetchGroupImage: [files: NativeRecord[]];
  /** The next files of a picture group, sorted. */
  fetchGroupPage: [files: NativeRecord[], version: string, complete: boolean, state: string];
  fetchSafeBoxList: [
    dirs: NativeRecord[],
    files: NativeRecord[],
    finished: boolean,
    source: number,
    safeToken: string,
    state: string | undefined,
  ];
  fetchRecentShareList: [shares: NativeRecord[], more: boolean, finished: boolean, source: number];
  fetchDir: [dir: NativeRecord | undefined];
  fetchDirFileListRecursively: [unknown, unknown, unknown, unknown, complete: boolean];
  fetchSafeBoxListRecursively: [unknown, unknown, unknown, unknown, complete: boolean];
  createSafeBoxDir: [dir: NativeRecord, safeToken: string];
  /** How many folders and files were done, and the result of every item in the order given. */
  deleteDirFile: [dirsDone: number, filesDone: number, results: ItemResults];
  moveDirFile: [dirsDone: number, filesDone: number, results: ItemResults];
  copyDirFile: [dirsDone: number, filesDone: number, results: ItemResults];
  modifyDir: [];
  modifyFile: [];
  fetchFileInfo: [files: NativeRecord[]];
  searchFileFromDB: [files: NativeRecord[]];
  searchDirFromDB: [dirs: NativeRecord[]];
  deleteRecentFeedList: [];
  fetchFeedDetail: [
    feed: NativeRecord,
    noUpdate: boolean,
    more: boolean,
    finished: boolean,
    source: number,
  ];
  fetchNoteList: [notes: NativeRecord[], complete: boolean, source: number];
  fetchNoteDetail: [note: NativeRecord, source: number];
  fetchNoteGroupList: [groups: NativeRecord[], source: number];
  addNoteGroup: [group: NativeRecord];
  deleteNoteGroup: [];
  modifyNoteGroup: [group: NativeRecord];
  moveNoteToGroup: [results: NativeRecord[], group: NativeRecord];
  getTeamList: [teams: NativeRecord[], complete: boolean, source: number];
  setTeamUin: [];
  fetchTlLoginTicket: [ticket: string, keyType: number];
  verifyPassword: [signature: string];
}

export interface ItemResult {
  retcode: number;
  retmsg: string;
}

export interface ItemResults {
  dirs: ItemResult[];
  files: ItemResult[];
}

export type ResultsOf<Operation extends string> = Operation extends keyof CoreResults
  ? CoreResults[Operation]
  : [answer: NativeRecord | undefined];

export type TraceCallback = (message: string, level: number) => void;

export interface CoreSdk {
  setUin(uin: number): void;
  /** The folder of the local database. */
  setCachePath(path: string): void;
  presetLocalServices(): void;
  /** Forgets what belongs to an earlier user or path and opens the local database. */
  reset(): void;
  /** The operations of one space; those of this object are the own drive's. */
  inSpace(space: RequestSpace): object;
  /** With `setTeamUin`: the space of this object's team operations. */
  setBuzzType(type: number): void;
  /** What the user reads for a result code. */
  getErrCodeInfo(code: number): string;
  destroy(): void;
}

export interface LoginError {
  GetSdkCode(): number;
  GetRelqCode(): number;
  GetBizCode(): number;
  GetSdkDesc(): string;
  GetRelqDesc(): string;
  GetBizDesc(): string;
}

/** Keyed by `RelqLoginInfoType`. */
export type LoginInfoMap = Record<number, string>;

export interface RelqLoginManager {
  /** None before the sign-in, and after it. */
  readonly session: { uin: string; ticket: string } | undefined;
  loginMap(
    info: LoginInfoMap,
    succeeded: (loginType: number, info: LoginInfoMap) => void,
    failed: (error: LoginError, info: LoginInfoMap) => void,
    relogin: (...args: unknown[]) => void,
    accessToken: (token: string, expires: string) => void,
  ): void;
  setLoginInfoByType(type: number, value: string): void;
  /** The commands that wait for fresh tickets fail. */
  stopAwaitingTickets(): void;
}

export interface RelqSdk {
  init(application: AppInfo): void;
  setDebugIP(address: string, port: number): void;
  setHttpProxy(address: string, port: number, user: string, password: string): void;
  clearConfigCookie(): void;
  setLoginType(type: number | undefined): void;
  getLoginManager(): RelqLoginManager;
  sendRequest(
    command: string,
    body: Uint8Array,
    done: (code: number, answer: Uint8Array, reason?: string) => void,
  ): void;
  /** Called when there are answers again after a request got none. */
  serviceBack: () => void;
  destroy(): void;
}

export interface AppInfo {
  SetAppId(id: number): void;
  SetAppName(name: string): void;
  SetAppType(type: number): void;
  SetAppVersion(version: string): void;
  SetKua(text: string): void;
  SetChannel(channel: string): void;
}

export interface CoreModule {
  RelqSDKJSObject: new () => RelqSdk;
  AppInfoObject: new () => AppInfo;
  ZyvoContextV8: new () => { SetRelqSDK(relq: RelqSdk): void };
  ZyvoGlobalContextV8: new (trace: TraceCallback) => object;
  ZyvoSDKV8: new () => CoreSdk & {
    registerContext(context: object): void;
    registerGlobalContext(context: object): void;
  };
  /** Request and item classes by their names (`DiskDirCreateMsgReq`, `FileItem`, …). */
  messages: Record<string, NativeRecordClass>;
  /** The order of names in every listing: numbers as numbers, letter case and accents ignored. */
  compareNames(left: string, right: string): number;
}

export function loadCoreSdk(): CoreModule {
  return engine as unknown as CoreModule;
}
