/*
 * Turns the windows' drive requests into core SDK calls and the native answers back into plain
 * objects. Items become native records first, sdk_.invoke runs the operation, and toJsObject,
 * plain or withResults shapes the reply. Upload and download checks pass through a queue, and
 * download and preview addresses are returned after their cookie has been stored. Several reply
 * fields, such as the parent folder's modification time, are fixed at 0 and not taken from the
 * core.
 */
import type { MarkedItems, ResultMark, SdkError } from '@bridge';
import {
  LARGEST_ENCLOSED_CONTENT,
  resultCodes,
  type DirItem,
  type DiskFileCloudPlayMsgRsp,
  type DownloadItem,
  type FileDownloadRsp,
  type FileItem,
  type FileSearchbyKeyWordMsgRsp,
  type PreviewRsp,
  type RequestSpace,
  type ShareDirOwner,
  type UploadFileItem,
  type UploadRsp,
} from '@protocol';
import { diskCalls } from '@protocol/builtCalls';
import { loadCoreSdk, type ItemResult, type NativeRecord } from '@native/api/core';
import { logger } from '../common';
import { withBuilt } from './build';
import { DriveListings } from './driveListings';
import { plain } from './listingRecords';
import { PreCheckQueue } from './preCheckQueue';
import type { SDKRequest } from './sdkRequest';

const DEFAULT_COOKIE = 'Vantor5K';
const MERGE_INTO_EXISTING = 2;
/** Small files that are sent at a time: those that arrive together share the service's flushes. */
const SMALL_FILES = 8;

/** The cookies that all windows share. */
export interface CookieStore {
  set(cookie: {
    name: string;
    value: string;
    url: string;
    secure: boolean;
    sameSite: 'no_restriction' | 'lax';
  }): Promise<void>;
}

const { messages } = loadCoreSdk();

/**
 * withBuilt puts a method on this class for each operation in diskCalls. A method of the same name
 * in DiskInvoker goes before it, as it sits lower in the prototype chain.
 */
const DriveRequests = withBuilt(DriveListings, diskCalls);

/** The checks of one kind wait in the same queue, whatever their space. */
const checkQueues = () => ({
  upload: checkQueue('checkUploadFile'),
  /** These are no checks any more: with its content along, each is the whole upload. */
  smallUpload: checkQueue('checkUploadFile', SMALL_FILES, isRefusal),
  download: checkQueue('checkDownloadFile'),
});

/** The drive as the windows use it: its lists, the checks before transfers, and every change. */
export class DiskInvoker extends DriveRequests {
  constructor(
    sdk: SDKRequest,
    private readonly cookies_: CookieStore,
    private readonly checks_ = checkQueues(),
  ) {
    super(sdk);
  }

  inSpace(space: RequestSpace): DiskInvoker {
    const sdk = this.sdk_.inSpace(space);
    // Without checks_ here, the new invoker would open queues of its own, and each space would
    // have a separate limit.
    return new DiskInvoker(sdk, this.cookies_, this.checks_);
  }

  async checkUploadFile(file: UploadFileItem & { local_path?: string }): Promise<UploadRsp> {
    logger.trace(`[check upload file] into ${file.pdir_key}`);
    const item = new messages.FileItem(file);
    // A missing size becomes NaN, which compares false, so such a file takes the ordinary queue,
    // as does one without a local path.
    const isSmall = file.local_path && Number(file.file_size) <= LARGEST_ENCLOSED_CONTENT;
    const checks = isSmall ? this.checks_.smallUpload : this.checks_.upload;
    const [answer] = await checks.run(() => this.sdk_.invoke('checkUploadFile', item));
    return answer!.toJsObject();
  }

  /** Resolves with the file's address once its cookie is stored, with nothing when there is none. */
  async checkDownloadFile(type: number, file: FileItem): Promise<DownloadItem | undefined> {
    logger.trace(`[check download file] ${file.file_id}`);
    const item = new messages.FileItem(file);
    // The core is called inside the callback, so the request starts when the queue runs it and not
    // before.
    const [answer] = await this.checks_.download.run(() =>
      this.sdk_.invoke('checkDownloadFile', type, item),
    );
    const addresses: FileDownloadRsp | undefined = answer?.toJsObject();
    const address = addresses?.file_list?.[0];
    if (!address) return undefined;
    // Awaited, since a window could otherwise open the address before its cookie is there.
    await this.setCookie_(address, address.cookie_value, address.https_server_name);
    return address;
  }

  /**
   * Checks the files through the shared download queue and keeps their order in one inner list:
   * two files give [[first, second]]. A file without an address leaves undefined in its place, and
   * one rejected check rejects the whole list.
   */
  async checkDownloadFileList(
    type: number,
    files: FileItem[],
  ): Promise<{ file_list: (DownloadItem | undefined)[][] }> {
    const answers = await Promise.all(files.map((file) => this.checkDownloadFile(type, file)));
    return { file_list: [answers] };
  }

  /**
   * Goes to the core without a queue. When there is no answer it resolves with nothing and stores
   * no cookie.
   */
  async checkPreviewFile(file: FileItem): Promise<PreviewRsp | undefined> {
    logger.trace(`[check preview file] ${file.file_id}`);
    const [answer] = await this.sdk_.invoke('checkPreviewFile', new messages.FileItem(file));
    const preview: PreviewRsp | undefined = answer?.toJsObject();
    if (!preview) return undefined;
    await this.setCookie_(preview, preview.cookie, preview.https_downloaddns);
    return preview;
  }

  /** `owner` names the shared group that the file lies in. */
  async checkCloudPlayFile(
    file: FileItem,
    owner?: ShareDirOwner,
  ): Promise<DiskFileCloudPlayMsgRsp> {
    logger.trace(`[check cloud play file] ${file.file_id}`);
    // An owner whose uin is missing or 0 counts as none.
    const uin = owner?.share_root_dir_uin || this.sdk_.getUin();
    const item = new messages.FileItem(file);
    const [answer] = await this.sdk_.invoke('checkCloudPlayFile', item, uin);
    return answer!.toJsObject();
  }

  async createDir(parent: unknown, name: unknown) {
    const [dir] = await this.sdk_.invoke('createDir', parent, name);
    return newFolder(dir!);
  }

  /**
   * Hands back the token from the core's answer next to the folder, not the one passed in.
   */
  async createSafeBoxDir(
    parentKey: string,
    name: string,
    safeToken: string,
    existOption = MERGE_INTO_EXISTING,
  ) {
    const folder = [parentKey, name, safeToken, existOption];
    const [dir, token] = await this.sdk_.invoke('createSafeBoxDir', ...folder);
    return { safe_rsp: newFolder(dir), safe_token: token };
  }

  async deleteDirFile(dirs: DirItem[], files: FileItem[]) {
    const items = nativeItems(dirs, files);
    // The third part of the answer holds the results, which withResults matches to the items by
    // position. The records sent are used again for that, so their order must stay as it is.
    const [, , results] = await this.sdk_.invoke('deleteDirFile', items.dirs, items.files);
    return {
      dir_list: withResults(items.dirs, results.dirs),
      file_list: withResults(items.files, results.files),
      freed_space: 0,
      freed_index_cnt: 0,
    };
  }

  moveDirFile(
    dirs: DirItem[],
    files: FileItem[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<MarkedItems> {
    return this.transfer_('moveDirFile', nativeItems(dirs, files), sourceKey, destinationKey);
  }

  copyDirFile(
    dirs: DirItem[],
    files: FileItem[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<MarkedItems> {
    return this.transfer_('copyDirFile', nativeItems(dirs, files), sourceKey, destinationKey);
  }

  async modifyDir(before: DirItem, after: DirItem) {
    // The state before goes first and the state after second; swapped, the core would be asked for
    // the opposite change.
    await this.sdk_.invoke('modifyDir', new messages.DirItem(before), new messages.DirItem(after));
    return { dir_key: before.dir_key, pdir_mtime: 0, dup_item: null };
  }

  async modifyFile(before: FileItem, after: FileItem) {
    const items = [new messages.FileItem(before), new messages.FileItem(after)];
    await this.sdk_.invoke('modifyFile', ...items);
    return { pdir_mtime: 0, file_mtime: 0, lib_id: 0 };
  }

  async fetchFileInfo(files: FileItem[]): Promise<[files: FileItem[]]> {
    const [found] = await this.sdk_.invoke('fetchFileInfo', nativeItems([], files).files);
    return [plain(found)];
  }

  /** Files in the local database whose names hold the keyword, at most `count`. */
  async searchFileFromDB(keyword: unknown, count: unknown) {
    const [files] = await this.sdk_.invoke('searchFileFromDB', keyword, count);
    return { file_list: plain(files) };
  }

  async searchDirFromDB(keyword: unknown, count: unknown) {
    const [dirs] = await this.sdk_.invoke('searchDirFromDB', keyword, count);
    return { dir_list: plain(dirs) };
  }

  async fileSearchbyKeyWord(
    keyword: string,
    localContext: string | undefined,
    type: number,
    suffix: string | undefined,
    location: number | string,
    count?: number,
  ): Promise<FileSearchbyKeyWordMsgRsp> {
    const args = [keyword, localContext, type, suffix, location, count];
    const [answer] = await this.sdk_.invoke('fileSearchbyKeyWord', ...args);
    return answer!.toJsObject();
  }

  /**
   * Does the work of moveDirFile and copyDirFile, which differ in the operation's name alone.
   * Folders go before files and the source before the destination, and the items come back marked
   * with their own results.
   */
  private async transfer_(
    operation: 'moveDirFile' | 'copyDirFile',
    { dirs, files }: NativeItems,
    sourceKey: string,
    destinationKey: string,
  ) {
    const args = [dirs, files, sourceKey, destinationKey];
    const [, , results] = await this.sdk_.invoke(operation, ...args);
    return {
      dir_list: withResults(dirs, results.dirs),
      file_list: withResults(files, results.files),
      src_pdir_mtime: 0,
      dst_pdir_mtime: 0,
    };
  }

  /**
   * Stores the cookie that an answer brings, for the host that the caller took from the same
   * answer. Without a cookie_name the name is DEFAULT_COOKIE.
   */
  private async setCookie_(answer: PreviewRsp, value = '', host = ''): Promise<void> {
    logger.trace('[set cookie]');
    // A secure cookie would never reach a service on plain http.
    const isPlain = answer.https_download_url?.startsWith('http://');
    // Browsers accept sameSite none just for secure cookies, so one for plain http has to be lax.
    // An answer without https_download_url isn't plain and gets https, secure and no_restriction.
    await this.cookies_.set({
      name: answer.cookie_name || DEFAULT_COOKIE,
      value,
      url: `${isPlain ? 'http' : 'https'}://${host}`,
      secure: !isPlain,
      sameSite: isPlain ? 'lax' : 'no_restriction',
    });
  }
}

/** A full drive refuses thousands, one as quickly as another. */
function isRefusal(failure: unknown): boolean {
  const { ret } = failure as SdkError;
  // A failure without a ret compares false here and so doesn't count as a refusal.
  return ret > 0 && ret !== resultCodes.serviceFault;
}

function checkQueue(
  check: string,
  places?: number,
  isAnswer?: (failure: unknown) => boolean,
): PreCheckQueue {
  const started = (sincePrevious: number) =>
    logger.trace(`[${check} execute time] ${sincePrevious}`);
  return new PreCheckQueue(started, places, isAnswer);
}

interface NativeItems {
  dirs: NativeRecord[];
  files: NativeRecord[];
}

/**
 * Keeps the order of both lists, on which withResults relies.
 */
function nativeItems(dirs: DirItem[], files: FileItem[]): NativeItems {
  return {
    dirs: dirs.map((dir) => new messages.DirItem(dir)),
    files: files.map((file) => new messages.FileItem(file)),
  };
}

/**
 * Cuts the native folder down to six fields. The last two of the reply are constants, so they tell
 * a caller nothing about the parent or a duplicate.
 */
function newFolder(dir: NativeRecord) {
  const item: DirItem = dir.toJsObject();
  const { dir_key, dir_name, dir_ctime, dir_mtime, dir_attr, pdir_key } = item;
  return {
    dir_key,
    dir_name,
    dir_ctime,
    dir_mtime,
    dir_attr,
    pdir_key,
    pdir_mtime: 0,
    dup_item: null,
  };
}

/** Every item with its own result, so that no other item than the failed one counts as failed. */
function withResults(items: NativeRecord[], results: ItemResult[]): ResultMark[] {
  // The result is spread last, so its fields win over the item's own of the same name. With three
  // items and two results the third stays unmarked, as spreading undefined adds nothing.
  return items.map((item, index) => ({ ...item.toJsObject(), ...results[index] }));
}
