/**
 * `ZyvoJSBridge`: a window's only road to the main process. Implemented by the main process, used
 * by every window and by the fakes of tests.
 *
 * In `sdk`, `relq`, `fs`, `upload`, `download`, `preferences` and `app`, a call that answers a promise
 * or nothing does not block the page. Its failure rejects the promise; where there is none, it is the
 * window's unhandled rejection, unless the member says otherwise. Every other call, and reading a
 * field of a live member, blocks for some milliseconds: read a fact once, never ask in a loop.
 * All calls reach the main process in their order. Callbacks are called later, by message.
 */
import type {
  ClipboardPasteValue,
  DownloadCopy,
  DownloadInfo,
  HttpProxy,
  JsApiCall,
  LocalFileRecord,
  LoginInfo,
  ModalOptions,
  PreviewRequest,
  SmallFileFacts,
  TransferBatchItem,
  TransferCallback,
  UploadInfo,
  VideoInfo,
  VideoPlayRequest,
} from './records';
import type { RemoteModules } from './modules';
import type { RelqBridge, SdkBridge } from './sdk';

export type * from './modules';
export * from './records';
export type * from './sdk';
export { unsavedTexts } from './unsavedTexts';

export interface ZyvoJSBridge {
  readonly sdk: SdkBridge;
  readonly relq: RelqBridge;
  readonly ui: UiBridge;
  readonly fs: FileServiceBridge;
  readonly enc: { encrypt(publicKey: string, uin: number | string, password: string): string };
  readonly upload: UploadBridge;
  readonly download: DownloadBridge;
  readonly preferences: PreferencesBridge;
  readonly autoLauncherService: AutoLauncherBridge;
  readonly shellUploadService: ShellUploadBridge;
  readonly preloadService: PreloadBridge;
  readonly clipboard: FileClipboardBridge | undefined;
  /** Empty where the system has no event monitor. */
  readonly nativeMonitor: Partial<NativeMonitorBridge>;
  readonly app: ApplicationBridge;
  readonly env: EnvironmentBridge;
  readonly loginInfo: LoginInfo;
  readonly commandLine: { content: string[] };
  /** What the promotion window shows. */
  readonly promlyData: { pic: string | null; url: string | null };
  readonly platform: string;
  readonly sentryVer: string;
  readonly mainStartTime: number;
  readonly mainInitTime: number;
  readonly mainIpcTime: number;
  readonly mainBaseTime: number;
  close(): void;
  minimize(): void;
  maximize(): void;
  logout(): void;
  quit(): void;
  on<Channel extends string>(channel: Channel, listener: ListenerOf<Channel>): void;
  off(channel: string, listener: BridgeListener): void;
  emit(channel: string, ...args: unknown[]): void;
}

/** The first argument is the event and carries nothing. */
export type BridgeListener = (event: unknown, ...args: never[]) => void;

/**
 * A callback for what is wanted from outside the window, by a link or the file manager. `whenIn` makes it:
 * nothing is done for someone who hasn't signed in.
 */
export type WhenIn<Callback> = Callback & { readonly waitsForSignIn: true };

type ListenerOf<Channel> = Channel extends 'EXTERNAL_REQUEST'
  ? WhenIn<BridgeListener>
  : BridgeListener;

export interface WindowController {
  on(event: string, callback: (...args: never[]) => void): void;
  once(event: string, callback: (...args: never[]) => void): void;
  close(): Promise<void>;
}

export interface FocusableController extends WindowController {
  focus(): void;
}

export interface PlayerController extends WindowController {
  play(request: VideoPlayRequest): Promise<unknown>;
}

export interface ConsoleController {
  process(entries: { level: string; message: string }[]): void;
}

export interface UiBridge {
  console(): ConsoleController;
  preview(request: PreviewRequest): WindowController;
  player(): PlayerController;
  settings(): FocusableController;
  promly(): WindowController;
  update(): FocusableController;
  /** The main window has saved what must outlive it; the quit goes on. */
  setRenderFinish(): void;
}

/** A member as the main process serves it: what a window gets as a promise may be answered at once. */
export type Served<Member> = {
  [Name in keyof Member]: Member[Name] extends (...args: infer Args) => Promise<infer Result>
    ? (...args: Args) => Result | Promise<Result>
    : Member[Name];
};

export interface FileServiceBridge {
  selectFile(callback: (error: unknown, files: string) => void): void;
  /**
   * With `takePart` the contents come ahead of the callback, as JSON texts of `FolderPart`s with the
   * index of their folder, and the callback's lists are empty. One large text would hold the page.
   */
  selectDirectory(
    callback: (error: unknown, files: string, folders?: string) => void,
    beforeWalk: (paths: string[]) => void,
    takePart?: (part: string, index: number) => void,
  ): void;
  selectDndFile(paths: string[], callback: (error: unknown, files: string) => void): void;
  selectDndDirectory(
    path: string,
    callback: (error: unknown, files: string, folders: string) => void,
    takePart?: (part: string) => void,
  ): void;
  dirLookout(
    path: string,
    callback: (error: unknown, files: LocalFileRecord[], folders: string[]) => void,
  ): void;
  fileLookup_(paths: string[]): Promise<LocalFileRecord[]>;
  /** What each path leads to; one that can't be examined is missing. */
  pathKinds(paths: string[]): Promise<('folder' | 'file' | 'missing')[]>;
  /** Begins at the present folder. */
  selectSaveDirectory(present?: string): Promise<string>;
  createDirectory(path: string, callback: (error: unknown) => void): void;
  /** A free name for a cloud folder, which nobody else gets until `createDirectory` has made it. */
  checkFoldernameConflict(folder: string, name: string): Promise<string>;
  /** Writes a file into the client's temporary folder and answers its path. */
  writeTempFile(name: string, base64: string): Promise<string>;
  deleteFile(path: string): Promise<void>;
  deleteFolderRecursive(path: string): Promise<void>;
  calcSha1(path: string): Promise<string | undefined>;
  rawFs(): { existsSync(path: string): boolean; rmdirSync(path: string): void };
  /** Opens a file with its program; rejects when the system can't. */
  openFile(path: string, callback?: () => void): Promise<void>;
  /** Copies a file into a folder, which is made; replaces nothing. */
  copyFile(path: string, copy: string): Promise<void>;
  openSaveDirectory(path?: string | (() => void), callback?: () => void): void;
  watchFile(path: string, callback: () => void): void;
  unwatchFile(path: string): void;
  isRootDirectiry(path: string): boolean;
  getFolderSpace(path: string): Promise<number>;
  clearFolderSpace(folder: string, bytes: number): Promise<void>;
  /** All edited copies that the cloud has. `clearFolderSpace` deletes no others. */
  setUploadedCopies(paths: string[]): Promise<void>;
  /**
   * The paths of all documents in these folders, which end with a slash, and below; no locks, backups or
   * half-written files of programs.
   */
  documentsIn(folders: string[]): Promise<string[]>;
}

/**
 * Handles are made in the window, so a job is created and started without waiting. A job that the
 * main process can't create or start ends with a "fail" event (`ret` -2). An end that was on its way
 * when the job was stopped still arrives.
 */
export interface UploadBridge {
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void;
  createEncrypt(taskId: string, path: string, callback: TransferCallback): string;
  startEncrypt(handle: string, blockSize: number): void;
  stopEncrypt(handle: string): void;
  /**
   * Reads what will be uploaded next and whose content comes along with its announcement. Nothing for a
   * file that has to be hashed by itself.
   */
  readSmallFiles(paths: string[]): Promise<(SmallFileFacts | undefined)[]>;
  /** An announcement that still waits for the content fails as if the file had changed. */
  withdrawSmallFile(path: string): void;
  createUpload(taskId: string, path: string, info: UploadInfo, callback: TransferCallback): string;
  startUpload(handle: string): void;
  stopUpload(handle: string): void;
  /** Empty for what is no video. */
  getVideoInfo(path: string): Promise<VideoInfo>;
  vipSpeedup(): void;
  isVipSpeed(): boolean;
}

/** A download that can't be started ends with a "fail" event, as an upload does. */
export interface DownloadBridge {
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void;
  /**
   * The handle `fileId` is the JSON text of `{ taskId }`, and can be started at once. The same `taskId` means the
   * same copy, also in a later run: it goes on, or is done. An older client may have named it `formerName`.
   */
  createDownload(
    taskId: string,
    folder: string,
    info: DownloadInfo,
    overwrite: boolean,
    callback: TransferCallback,
    formerName?: string,
  ): Promise<{ fileId: string; filename: string }>;
  startDownload(handle: string): void;
  stopDownload(handle: string): void;
  /**
   * Makes the local folder of a cloud folder, the same one for the same copy, and answers its name. Where that
   * was moved away it fails, unless it is to be made anew.
   */
  makeFolder(copy: DownloadCopy, isAnew: boolean): Promise<string>;
  /** Deletes what has come of a stopped download. */
  discardDownload(copy: DownloadCopy): void;
  /** The local name of the file, if it has come. */
  findDownloaded(copy: DownloadCopy): Promise<string | undefined>;
  /** Nobody will ask again for these, or for what begins with one of them and a slash. */
  forgetDownloads(ids: string[]): void;
  /** Of what the page before had asked for, only these go on. */
  keepDownloads(ids: string[]): void;
}

export interface PreferencesBridge {
  getCommonField<Value>(key: string, fallback?: Value): Promise<Value | undefined>;
  setCommonField(key: string, value: unknown): Promise<unknown>;
  getDefaultDownloadPath(): Promise<string>;
  setDefaultDownloadPath(path: string): Promise<unknown>;
  getSkipDownloadPathSelection(): Promise<boolean>;
  setSkipDownloadPathSelection(skip: boolean): Promise<unknown>;
  getSkipCheckOutdatedVersion(): Promise<boolean>;
  setSkipCheckOutdatedVersion(skip: boolean): Promise<unknown>;
}

export interface AutoLauncherBridge {
  getAutoLaunchASync(): Promise<boolean>;
  getIsEnable(): boolean;
  setAutoLaunch(enabled: boolean): void;
  getHttpProxy(): HttpProxy;
  setHttpProxy(proxy: HttpProxy): void;
  getLastHttpProxy(): HttpProxy;
  setLastHttpProxy(proxy: HttpProxy): void;
  loadProxy(): Promise<HttpProxy>;
  /** Resolves when the login program has stored it. */
  saveCurrentProxy(): Promise<void>;
  setProxyToProcess(proxy: HttpProxy): void;
}

export interface ShellUploadBridge {
  on(event: 'upload', listener: (paths: string[]) => void): void;
  /** The window has recorded the list. Until then it would come again to the next page. */
  taken(paths: string[]): void;
  emitUpload(commandLine: string[]): void;
}

export interface PreloadBridge {
  /** The entry's JSON text. */
  getCacheData(key: string): string | undefined;
  clearCacheData(key: string): void;
  getCanUse(): boolean;
  setCanUse(usable: boolean): void;
}

type PastedOutside = WhenIn<(id: number, folder: string) => void>;

/** Files on the system's clipboard, among them placeholders of cloud items by the id of their copy. */
export interface FileClipboardBridge {
  copy(id: number, pasted: PastedOutside): void;
  cut(id: number, pasted: PastedOutside, abandoned: () => void): void;
  getPasteValue(): Promise<ClipboardPasteValue>;
  /** `done` is told how the paste ended: for files once a file with its path. */
  paste(): Promise<ClipboardPasteValue & { done: (result?: unknown) => void }>;
  /** The files that another program is dragging right now: of very many the page hears nothing itself. */
  draggedFiles(): Promise<string[]>;
}

export interface NativeMonitorBridge {
  hasApplicationFor(extension: string): Promise<boolean>;
  fileDefaultApplication(path: string): string;
  openFileWithApplication(path: string, application: string): boolean;
}

export interface ApplicationBridge {
  showModal(
    address: string,
    options?: ModalOptions,
    onJsApi?: (call: JsApiCall) => void,
    onEvent?: (name: string) => void,
  ): void;
  closeModal(): void;
  showModalIfExist(): boolean;
  focusOrReOpen(): void;
  /** Whether the system shows the client, in its tray, while its windows are hidden. */
  hasWayBack(): Promise<boolean>;
  /**
   * A notice of the desktop for somebody who is in another program. While one is there no other comes: the window
   * tells all.
   */
  notify(text: string): void;
  /** Tells the user how it ends, and settles then. */
  checkForUpdate(): Promise<void>;
  updateStore(slice: Record<string, Record<string, unknown>>): void;
  checkOutdatedVersion(): Promise<void>;
}

export interface EnvironmentBridge {
  readonly devMode: boolean;
  readonly localPath: string;
  readonly downloadPath: string;
  readonly editPath: string;
  readonly tempPath: string;
  readonly taskPath: string;
  readonly localEditPath: string;
  readonly localEditBackupPath: string;
  readonly appName: string;
  readonly version?: string;
  readonly reqDebugEnv: string | null;
  /** Address of the service, whose web pages the windows open. */
  readonly serviceAddress?: string;
  /** Ends the names of what is kept on this computer for the service alone. */
  readonly serviceMark?: string;
  readonly settings?: PageSettings;
  readonly screenPrimaryDisplay: { size: { width: number; height: number } };
}

/** The settings that windows read. */
export const pageSettingNames = [
  'antiForgeryValue',
  'diagramServer',
  'emoticonAddress',
  'feedbackSite',
  'imageGateway',
  'keshShareAddress',
  'keshnookShareAddress',
  'mailDomain',
  'newsArticleSite',
  'newsSite',
  'promotionAddress',
  'recordPassphrase',
  'staticImageHost',
  'usageReportAddress',
] as const;

export type PageSettings = Partial<Record<(typeof pageSettingNames)[number], string>>;

/** All that is put into a page before its first script. */
export interface PageGlobals {
  ZyvoJSBridge: ZyvoJSBridge;
  /** In small hexadecimal digits. */
  calcFileMd5: (path: string) => Promise<string>;
  remoteRequire: <Name extends keyof RemoteModules>(name: Name) => RemoteModules[Name];
}

declare global {
  interface Window {
    ZyvoJSBridge: PageGlobals['ZyvoJSBridge'];
    calcFileMd5: PageGlobals['calcFileMd5'];
    remoteRequire: PageGlobals['remoteRequire'];
  }
}
