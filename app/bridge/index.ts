/**
 * `ZyvoJSBridge`: a window's only road to the main process. Implemented by the main process, used
 * by every window and by the fakes of tests.
 *
 * A call of a member is synchronous and costs some milliseconds: read a fact once, send a list as
 * one JSON text, never call in a loop. Callbacks are called later, by message.
 */
import type {
  ClipboardPasteValue,
  DownloadInfo,
  HttpProxy,
  JsApiCall,
  JsonEnvelope,
  LoadParams,
  LocalFileRecord,
  LoginInfo,
  ModalOptions,
  PreviewRequest,
  RelqRequestRecord,
  SdkReadbale,
  ServiceRecord,
  TransferBatchItem,
  TransferCallback,
  UploadInfo,
  VideoPlayRequest,
} from './records';

export * from './records';

export interface ZyvoJSBridge {
  readonly sdk: {
    readonly user: UserBridge;
    readonly disk: DiskBridge;
    readonly team: TeamBridge;
    readonly note: NoteBridge;
  };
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
  on(channel: string, listener: BridgeListener): void;
  off(channel: string, listener: BridgeListener): void;
  emit(channel: string, ...args: unknown[]): void;
}

/** The first argument is the event and carries nothing. */
export type BridgeListener = (event: unknown, ...args: never[]) => void;

/** A request record in, the answer's record out. */
type Built = (request?: ServiceRecord) => Promise<ServiceRecord>;

export interface RelqBridge {
  /** Rejects with an `SdkError`. */
  invoke(request: RelqRequestRecord): Promise<ServiceRecord>;
  loadMainProto(): void;
}

export interface UserBridge {
  getUin(): number;
  getOpenid(): string;
  getLoginType(): string;
  fetchTlLoginTicket(): Promise<{ ticket: string; keyType: number }>;
  verifyPassword(password: string): Promise<ServiceRecord>;
  fetchUserConfig: Built;
}

/** Large lists come as `JsonEnvelope` through a `SdkReadbale`; promises are already parsed. */
export interface DiskBridge {
  fetchDirFileList(dirKey: string, params: LoadParams): SdkReadbale<ServiceRecord>;
  fetchDirFileBatchList(dirKey: string, params: LoadParams): SdkReadbale<JsonEnvelope>;
  fetchDirList(dirKey: string): SdkReadbale<JsonEnvelope>;
  fetchFileList(dirKey: string): SdkReadbale<ServiceRecord>;
  fetchDirFileListAll(dirKey: string): Promise<ServiceRecord>;
  fetchDir(dirKey: string): Promise<ServiceRecord>;
  fetchDirPath(dirKey: string): Promise<{ items: ServiceRecord[] }>;
  fetchLibFileList(
    libId: number,
    groupId: number,
    options: { suffixList?: string[] },
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope>;
  fetchSafeBoxList(
    dirKey: string,
    safeToken: string,
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope>;
  fetchRecentShareList(params: LoadParams): Promise<ServiceRecord>;
  fetchDirFileListRecursively(dirKey: string): Promise<void>;
  fetchSafeBoxListRecursively(dirKey: string, safeToken: string): Promise<void>;
  checkUploadFile(file: ServiceRecord): Promise<ServiceRecord>;
  checkDownloadFile(type: number, file: ServiceRecord): Promise<ServiceRecord | undefined>;
  checkDownloadFileList(
    type: number,
    files: ServiceRecord[],
  ): Promise<{ file_list: ServiceRecord[][] }>;
  checkPreviewFile(file: ServiceRecord): Promise<ServiceRecord | undefined>;
  checkCloudPlayFile(file: ServiceRecord, owner?: ServiceRecord): Promise<ServiceRecord>;
  createSafeBoxDir(pdirKey: string, name: string, safeToken: string): Promise<ServiceRecord>;
  deleteDirFile(dirs: ServiceRecord[], files: ServiceRecord[]): Promise<ServiceRecord>;
  moveDirFile(
    dirs: ServiceRecord[],
    files: ServiceRecord[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<ServiceRecord>;
  copyDirFile(
    dirs: ServiceRecord[],
    files: ServiceRecord[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<ServiceRecord>;
  modifyDir(before: ServiceRecord, after: ServiceRecord): Promise<ServiceRecord>;
  modifyFile(before: ServiceRecord, after: ServiceRecord): Promise<ServiceRecord>;
  fetchFileInfo(files: ServiceRecord[]): Promise<unknown[]>;
  fileSearchbyKeyWord(
    keyword: string,
    localContext: string,
    type: number,
    suffix: string,
    location: string,
  ): Promise<ServiceRecord>;
  checkPackageDownloadFiles: Built;
  createDirReqRsp: Built;
  fetchRecycleList: Built;
  restoreRecycleItem: Built;
  clearRecycleItem: Built;
  addShareLink: Built;
  deleteShareLink: Built;
  fetchShareLinkList: Built;
  addSharePassword: Built;
  modifySharePassword: Built;
  deleteSharePassword: Built;
  searchTips: Built;
  verifySafeBoxPassword: Built;
}

export interface NoteBridge {
  fetchNoteList(
    groupId: number | string,
    start: number,
    count: number,
    orderType?: number,
  ): Promise<{ items: ServiceRecord[]; total_count: number; finish_flag: boolean }>;
  fetchNoteDetail(noteId: string, fromRecycle?: boolean): Promise<{ item: ServiceRecord }>;
  fetchNoteGroupList(): Promise<{ group_items: ServiceRecord[] }>;
  modifyNote(request: ServiceRecord, cached: ServiceRecord): Promise<ServiceRecord>;
  addNoteGroup(name: string): Promise<{ group_item: ServiceRecord }>;
  deleteNoteGroup(group: ServiceRecord): Promise<unknown[]>;
  modifyNoteGroup(group: ServiceRecord, name: string): Promise<{ group_item: ServiceRecord }>;
  moveNoteToGroup(
    noteIds: string[],
    groupId: number,
  ): Promise<{ ret_msg: ServiceRecord[]; dst_group_item: ServiceRecord }>;
  addNote: Built;
  deleteNote: Built;
}

export interface TeamBridge {
  setBuzzType(type: number): void;
  setTeamUin(uin: number | string): Promise<unknown>;
  getTeamList(greedy?: boolean): Promise<{ user_team_data_list: ServiceRecord[] }>;
  addTeamGroupMember: Built;
  deleteTeamGroupMember: Built;
  fetchTeamDirListBasicInfo: Built;
  fetchTeamUserAndGroupList: Built;
  addTeamUser: Built;
  deleteTeamUser: Built;
  modifyTeamUser: Built;
  addTeamGroup: Built;
  modifyTeamGroup: Built;
  deleteTeamGroup: Built;
  operateTeamGroupMember: Built;
  fetchRecordList: Built;
  fetchDirRecordList: Built;
  fetchRecordDetailList: Built;
  addTeamUserInvitation: Built;
  modifyTeamUserInvitation: Built;
  fetchNoticeList: Built;
  fetchUnreadNoticeCount: Built;
  operateTeamDirUser: Built;
  fetchTeamDirUserList: Built;
  deleteNoticeItem: Built;
  processNoticeItem: Built;
  fetchTeamData: Built;
  modifyTeam: Built;
}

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

export interface FileServiceBridge {
  selectFile(callback: (error: unknown, files: string) => void): void;
  selectDirectory(
    callback: (error: unknown, files: string, folders?: string) => void,
    beforeWalk: (paths: string[]) => void,
  ): void;
  selectDndFile(paths: string[], callback: (error: unknown, files: string) => void): void;
  selectDndDirectory(
    path: string,
    callback: (error: unknown, files: string, folders: string) => void,
  ): void;
  dirLookout(
    path: string,
    callback: (error: unknown, files: LocalFileRecord[], folders: string[]) => void,
  ): void;
  fileLookup_(paths: string[]): Promise<LocalFileRecord[]>;
  selectSaveDirectory(): Promise<string>;
  createDirectory(path: string, callback: (error: unknown) => void): void;
  checkFoldernameConflict(folder: string, name: string): string;
  deleteFile(path: string): void;
  deleteFolderRecursive(path: string): void;
  calcSha1(path: string): Promise<string | undefined>;
  rawFs(): { existsSync(path: string): boolean; rmdirSync(path: string): void };
  openFile(path: string, callback?: () => void): void;
  openSaveDirectory(path?: string | (() => void), callback?: () => void): void;
  watchFile(path: string, callback: () => void): void;
  unwatchFile(path: string): void;
  isRootDirectiry(path: string): boolean;
  getFolderSpace(path: string): Promise<number>;
  clearFolderSpace(folder: string, bytes: number): Promise<void>;
}

export interface UploadBridge {
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void;
  createEncrypt(taskId: string, path: string, callback: TransferCallback): string;
  startEncrypt(handle: string, blockSize: number): void;
  stopEncrypt(handle: string): void;
  createUpload(taskId: string, path: string, info: UploadInfo, callback: TransferCallback): string;
  startUpload(handle: string): void;
  stopUpload(handle: string): void;
  getVideoInfo(path: string): ServiceRecord;
  vipSpeedup(): void;
  isVipSpeed(): boolean;
}

export interface DownloadBridge {
  setTotalCallback(callback: (items: TransferBatchItem[]) => void): void;
  createDownload(
    taskId: string,
    folder: string,
    info: DownloadInfo,
    overwrite: boolean,
    callback: TransferCallback,
  ): { fileId: string; filename: string };
  startDownload(handle: string): void;
  stopDownload(handle: string): void;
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
  saveCurrentProxy(): void;
  setProxyToProcess(proxy: HttpProxy): void;
}

export interface ShellUploadBridge {
  on(event: 'upload', listener: (paths: string[]) => void): void;
  emitUpload(commandLine: string[]): void;
}

export interface PreloadBridge {
  /** The entry's JSON text. */
  getCacheData(key: string): string | undefined;
  clearCacheData(key: string): void;
  getCanUse(): boolean;
  setCanUse(usable: boolean): void;
}

/** Files on the system's clipboard, among them placeholders of cloud items by the id of their copy. */
export interface FileClipboardBridge {
  copy(id: number, pasted: (id: number, folder: string) => void): void;
  cut(id: number, pasted: (id: number, folder: string) => void, abandoned: () => void): void;
  getPasteValue(): ClipboardPasteValue;
  /** `done` is told how the paste ended: for files once a file with its path. */
  paste(): Promise<ClipboardPasteValue & { done: (result?: unknown) => void }>;
}

export interface NativeMonitorBridge {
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
  updateStore(slice: ServiceRecord): void;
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
  readonly reqDebugEnv: string | null;
  /** Address of the service, whose web pages the windows open. */
  readonly serviceAddress?: string;
  readonly screenPrimaryDisplay: { size: { width: number; height: number } };
}

declare global {
  interface Window {
    ZyvoJSBridge: ZyvoJSBridge;
  }
}
