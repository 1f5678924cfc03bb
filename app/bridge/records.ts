/** Records that cross the bridge. Fields of the service keep their names. */
import type {
  CommandName,
  CommandRequest,
  DirItem,
  ExtReqHead,
  FileItem,
  ItemExtInfo,
  UploadRsp,
} from '@protocol';

export type { SmallFileFacts } from '@protocol/enclosedContent';
export type { VideoPlayRequest } from '@protocol/frames/playerRecords';

/** The failure of every call that reaches the core SDK or the network service. */
export interface SdkError {
  /** The service's or engine's code; -1 when the request could not be built or sent. */
  ret: number;
  /** What the user is shown. */
  msg: string;
  /** The operation or command; absent when the request could not be built. */
  from?: string;
}

/** A large value sent as JSON text, parsed once in the window. */
export interface JsonEnvelope<Value = unknown> {
  str: string;
  needParse: true;
  /** Never there: it tells the compiler what the text holds. */
  readonly holds?: Value;
}

/**
 * The result of a listing: the local database's answer first, then the server's, in the order in
 * which they came. `failed` gets a failure, also one that came before `then` was called.
 */
export interface SdkReadbale<Value> {
  then(received: (value: Value) => void, failed?: (error: SdkError) => void): unknown;
}

export const SortField = { none: 0, time: 1, name: 2, timeTaken: 3, size: 4 } as const;

export interface LoadParams {
  start: number;
  count: number;
  /** One of `SortField`. */
  sortField: number;
  sortReverse: boolean;
  localVersion?: string;
}

/** Without `count`: all folders, in the order of their keys, and no files. */
export type FolderLoadParams = Partial<LoadParams>;

/** One command of the service. */
export interface RelqRequestRecord<Name extends CommandName = CommandName> {
  name: Name;
  data: CommandRequest<Name>;
  extReqHead?: ExtReqHead;
  language?: string;
}

export interface LoginInfo {
  loginType: 'kesh' | 'tolli';
  loginState?: string;
  uin: string;
  uid?: string;
  code?: string;
  openid?: string;
  refreshToken?: string;
  refreshTokenGenDate?: string;
  refreshTokenExpDate?: string;
  isRegister?: string;
  extra?: string;
  st?: string;
  stkey?: string;
  b2?: string;
  b2key?: string;
  accessToken?: string;
  accessTokenExpDate?: string;
  bizCode?: string;
  bizDesc?: string;
  web_st?: string;
  /** The name under which the user signs in. */
  account?: string;
}

/** Callers compare the JSON texts of two such records, so the order of the fields matters. */
export interface HttpProxy {
  proxyUrl: string | null;
  proxyPort: string | number | null;
  proxyUser: string | null;
  proxyPassword: string | null;
  netType: 'http' | 'none';
}

export type TransferEvent =
  | {
      type: 'process';
      data: {
        processed: number;
        speed?: number;
        ex_speed?: number;
        ad_speed?: number;
        /** 1 while the service can't be reached. */
        flow_state?: number;
      };
    }
  /** A hash ends with digests and size, an upload with the service's record of the file. */
  | { type: 'done'; data: { file_sha?: string[]; file_size?: number; file?: UploadRsp } }
  | { type: 'fail'; error: { ret: number; msg: string } };

export type TransferCallback = (event: TransferEvent) => void;

export interface TransferBatchItem {
  callback: TransferCallback;
  event: TransferEvent;
}

export interface UploadInfo {
  checkKey: string;
  fileSha1: string[];
  serverName?: string;
  serverIp: string;
  serverPort: number;
  channelCount: number;
  extChannelCount: number;
  blockSize: number;
  uploadEx?: unknown;
  [field: string]: unknown;
}

/** Empty for a file that is no film. */
export type VideoInfo = Pick<
  ItemExtInfo,
  'take_time' | 'width' | 'height' | 'long_time' | 'latitude' | 'longitude'
>;

/** One copy of a cloud item, which is to lie in a folder. */
export interface DownloadCopy {
  /** For good: the id of what the user has asked for, a slash, and the key of the cloud item. */
  id: string;
  folder: string;
  /** The cloud's. */
  name: string;
  /** The local name that an older client has given it. */
  formerName?: string;
}

export interface DownloadInfo {
  filename: string;
  fileSize: number;
  /** The date that the local file gets, Unix milliseconds. */
  fileMtime?: number;
  fileSha1: string;
  downloadUrl: string;
  downloadIp: string;
  speedLimit: number;
  highPrority: boolean;
  channelCount: number;
  blockSize: number;
  cookie: { Cookie: string };
}

/** What a paste would bring. */
export type ClipboardPasteValue =
  | { type: 'none'; context?: undefined }
  | { type: 'file'; context: string[] }
  | { type: 'placeHolder' | 'cutPlaceHolder'; context: number };

export interface LocalFileRecord {
  lastModified: number;
  lastModifiedDate: Date | string;
  size: number;
  name: string;
  type: string;
  path: string;
  relativePath: string;
}

/** A share of what lies below a folder. Paths begin with its name, and have "/" between names. */
export interface FolderPart {
  files: LocalFileRecord[];
  folders: string[];
  /** Folders that could not be listed. */
  unreadable: string[];
  /** How many links lead out of the folder. They are not followed. */
  linksOut: number;
}

export interface PreviewRequest {
  fileItem: FileItem & DirItem;
  currentIndex: number;
  /** The picture to show first. It holds over the index, which depends on the caller's order. */
  currentId?: string;
  /** The team space in which the item lies. */
  teamUin?: number;
  /** Written all over the pictures. */
  watermarkText?: string;
}

export interface ModalOptions {
  width?: number;
  height?: number;
  backgroundColor?: string;
  modal?: boolean;
  closable?: boolean;
  showImmediately?: boolean;
}

export interface JsApiCall {
  scheme?: 'zyvo';
  namespace?: string;
  method?: string;
  params?: Record<string, string | string[]>;
}
