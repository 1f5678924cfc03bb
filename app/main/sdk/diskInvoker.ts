import type { ServiceRecord } from '@bridge/records';
import { loadCoreSdk, type ItemResult, type NativeRecord } from '@native/sdk/core';
import { logger } from '../common';
import { withBuilt } from './build';
import { DriveListings } from './driveListings';
import { plain } from './listingRecords';
import { PreCheckQueue } from './preCheckQueue';
import type { SDKRequest } from './sdkRequest';

const DEFAULT_COOKIE = 'Vantor5K';

/** The cookies that all windows share. */
export interface CookieStore {
  set(cookie: {
    name: string;
    value: string;
    url: string;
    secure: boolean;
    sameSite: 'no_restriction';
  }): Promise<void>;
}

const { messages } = loadCoreSdk();

const DriveRequests = withBuilt(DriveListings, {
  checkPackageDownloadFiles: 'DiskFilePackageDownloadMsgReq',
  createDirReqRsp: 'DiskDirCreateMsgReq',
  fetchRecycleList: 'DiskRecycleListMsgReq',
  restoreRecycleItem: 'DiskRecycleDirFileBatchRestoreMsgReq',
  clearRecycleItem: 'DiskRecycleDirFileClearMsgReq',
  addShareLink: 'ZyvoShareAddV2MsgReq',
  deleteShareLink: 'ZyvoShareDeleteMsgReq',
  fetchShareLinkList: 'ZyvoShareListMsgReq',
  addSharePassword: 'ZyvoSharePwdCreateMsgReq',
  modifySharePassword: 'ZyvoSharePwdModifyMsgReq',
  deleteSharePassword: 'ZyvoSharePwdDeleteMsgReq',
  searchTips: 'FileSearchTipsListMsgReq',
  verifySafeBoxPassword: 'SafeBoxPasswordVerifyMsgReq',
});

/** The drive as the windows use it: its lists, the checks before transfers, and every change. */
export class DiskInvoker extends DriveRequests {
  private readonly uploadChecks_ = new PreCheckQueue((milliseconds) =>
    logger.trace(`[checkUploadFile execute time] ${milliseconds}`),
  );
  private readonly downloadChecks_ = new PreCheckQueue((milliseconds) =>
    logger.trace(`[checkDownloadFile execute time] ${milliseconds}`),
  );

  constructor(
    sdk: SDKRequest,
    private readonly cookies_: CookieStore,
  ) {
    super(sdk);
  }

  async checkUploadFile(file: ServiceRecord): Promise<ServiceRecord> {
    logger.trace(`[check upload file] ${JSON.stringify(file)}`);
    const item = new messages.FileItem(file);
    const [answer] = await this.uploadChecks_.run(() => this.sdk_.invoke('checkUploadFile', item));
    return answer!.toJsObject();
  }

  /** Resolves with the file's address once its cookie is stored, with nothing when there is none. */
  async checkDownloadFile(type: number, file: ServiceRecord): Promise<ServiceRecord | undefined> {
    logger.trace(`[check download file] ${JSON.stringify(file)}`);
    const item = new messages.FileItem(file);
    const [answer] = await this.downloadChecks_.run(() =>
      this.sdk_.invoke('checkDownloadFile', type, item),
    );
    const address = answer?.toJsObject().file_list?.[0] as ServiceRecord | undefined;
    if (!address) return undefined;
    await this.setCookie_(address.cookie_name, address.cookie_value, address.https_server_name);
    return address;
  }

  async checkDownloadFileList(
    type: number,
    files: ServiceRecord[],
  ): Promise<{ file_list: (ServiceRecord | undefined)[][] }> {
    const answers = await Promise.all(files.map((file) => this.checkDownloadFile(type, file)));
    return { file_list: [answers] };
  }

  async checkPreviewFile(file: ServiceRecord): Promise<ServiceRecord | undefined> {
    logger.trace(`[check preview file] ${JSON.stringify(file)}`);
    const [answer] = await this.sdk_.invoke('checkPreviewFile', new messages.FileItem(file));
    const preview = answer?.toJsObject();
    if (!preview) return undefined;
    await this.setCookie_(preview.cookie_name, preview.cookie, preview.https_downloaddns);
    return preview;
  }

  /** `owner` names the shared group that the file lies in. */
  async checkCloudPlayFile(file: ServiceRecord, owner?: ServiceRecord): Promise<ServiceRecord> {
    logger.trace(`[check cloud play file] ${JSON.stringify(file)}`);
    const uin = owner?.share_root_dir_uin || this.sdk_.getUin();
    const item = new messages.FileItem(file);
    const [answer] = await this.sdk_.invoke('checkCloudPlayFile', item, uin);
    return answer!.toJsObject();
  }

  async createDir(parent: unknown, name: unknown): Promise<ServiceRecord> {
    const [dir] = await this.sdk_.invoke('createDir', parent, name);
    const { dir_key, dir_name, dir_ctime, dir_mtime, dir_attr, pdir_key } = dir!.toJsObject();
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

  async createSafeBoxDir(
    parentKey: string,
    name: string,
    safeToken: string,
  ): Promise<ServiceRecord> {
    const [dir, token] = await this.sdk_.invoke('createSafeBoxDir', parentKey, name, safeToken);
    const { dir_key, dir_name, dir_ctime, dir_mtime, dir_attr, pdir_key } = dir.toJsObject();
    return {
      safe_rsp: {
        dir_key,
        dir_name,
        dir_ctime,
        dir_mtime,
        dir_attr,
        pdir_mtime: 0,
        dup_item: null,
        pdir_key,
      },
      safe_token: token,
    };
  }

  async deleteDirFile(dirs: ServiceRecord[], files: ServiceRecord[]): Promise<ServiceRecord> {
    const items = nativeItems(dirs, files);
    const [, , results] = await this.sdk_.invoke('deleteDirFile', items.dirs, items.files);
    return {
      dir_list: withResults(items.dirs, results.dirs),
      file_list: withResults(items.files, results.files),
      freed_space: 0,
      freed_index_cnt: 0,
    };
  }

  moveDirFile(
    dirs: ServiceRecord[],
    files: ServiceRecord[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<ServiceRecord> {
    return this.transfer_('moveDirFile', nativeItems(dirs, files), sourceKey, destinationKey);
  }

  copyDirFile(
    dirs: ServiceRecord[],
    files: ServiceRecord[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<ServiceRecord> {
    return this.transfer_('copyDirFile', nativeItems(dirs, files), sourceKey, destinationKey);
  }

  async modifyDir(before: ServiceRecord, after: ServiceRecord): Promise<ServiceRecord> {
    await this.sdk_.invoke('modifyDir', new messages.DirItem(before), new messages.DirItem(after));
    return { dir_key: before.dir_key, pdir_mtime: 0, dup_item: null };
  }

  async modifyFile(before: ServiceRecord, after: ServiceRecord): Promise<ServiceRecord> {
    const items = [new messages.FileItem(before), new messages.FileItem(after)];
    await this.sdk_.invoke('modifyFile', ...items);
    return { pdir_mtime: 0, file_mtime: 0, lib_id: 0 };
  }

  fetchFileInfo(files: ServiceRecord[]): Promise<unknown[]> {
    return this.sdk_.invoke('fetchFileInfo', nativeItems([], files).files);
  }

  /** Files in the local database whose names hold the keyword, at most `count`. */
  async searchFileFromDB(keyword: unknown, count: unknown): Promise<ServiceRecord> {
    const [files] = await this.sdk_.invoke('searchFileFromDB', keyword, count);
    return { file_list: plain(files) };
  }

  async searchDirFromDB(keyword: unknown, count: unknown): Promise<ServiceRecord> {
    const [dirs] = await this.sdk_.invoke('searchDirFromDB', keyword, count);
    return { dir_list: plain(dirs) };
  }

  async fileSearchbyKeyWord(
    keyword: string,
    localContext: string,
    type: number,
    suffix: string,
    location: number | string,
  ): Promise<ServiceRecord> {
    const args = [keyword, localContext, type, suffix, location];
    const [answer] = await this.sdk_.invoke('fileSearchbyKeyWord', ...args);
    return answer!.toJsObject();
  }

  private async transfer_(
    operation: 'moveDirFile' | 'copyDirFile',
    { dirs, files }: NativeItems,
    sourceKey: string,
    destinationKey: string,
  ): Promise<ServiceRecord> {
    const args = [dirs, files, sourceKey, destinationKey];
    const [, , results] = await this.sdk_.invoke(operation, ...args);
    return {
      dir_list: withResults(dirs, results.dirs),
      file_list: withResults(files, results.files),
      src_pdir_mtime: 0,
      dst_pdir_mtime: 0,
    };
  }

  private async setCookie_(name: string | undefined, value: string, host: string): Promise<void> {
    logger.trace('[set cookie]');
    await this.cookies_.set({
      name: name || DEFAULT_COOKIE,
      value,
      url: `https://${host}`,
      secure: true,
      sameSite: 'no_restriction',
    });
  }
}

interface NativeItems {
  dirs: NativeRecord[];
  files: NativeRecord[];
}

function nativeItems(dirs: ServiceRecord[], files: ServiceRecord[]): NativeItems {
  return {
    dirs: dirs.map((dir) => new messages.DirItem(dir)),
    files: files.map((file) => new messages.FileItem(file)),
  };
}

/** Every item with its own result, so that no other item than the failed one counts as failed. */
function withResults(items: NativeRecord[], results: ItemResult[]): ServiceRecord[] {
  return items.map((item, index) => ({ ...item.toJsObject(), ...results[index] }));
}
