import type { ServiceRecord } from '@bridge';
import { resultText } from '@protocol/resultCodes';
import { bridge } from '../bridge';
import type { FileNode } from '../model/fileNode';
import { BaseService } from './baseService';
import { isDir, isFile, toDirItem, toFileItem, toItemLists } from './itemRecords';

/** Owner and root folder of a shared group. */
export interface GroupOwner {
  share_root_dir_uin: number | string;
  share_root_dir_key: string;
}

interface GroupListOptions {
  pdirKey: string;
  dirKey: string;
  loadParams: {
    start: number;
    count: number;
    sortField?: number;
    sortReverse?: boolean;
    owner: GroupOwner;
  };
}

const wholeFolderPageSize = 100;

/** Requests of share links and of shared groups. */
export class ShareService extends BaseService {
  shareDirFile({ fileNodes }: { fileNodes: FileNode | readonly FileNode[] }) {
    const nodes = [fileNodes].flat() as FileNode[];
    return bridge().sdk.disk.addShareLink({
      share_name: shareName(nodes),
      dir_list: isDir(nodes).map(toDirItem),
      file_list: isFile(nodes).map(toFileItem),
      node_list: [],
    });
  }

  fetchShareList(options: { loadParams: { offset: number; size: number; order: number } }) {
    const { offset, size, order } = options.loadParams;
    return bridge().sdk.disk.fetchShareLinkList({ offset, size, order });
  }

  cancelShare({ shareKeyList }: { shareKeyList: string[] }) {
    return bridge().sdk.disk.deleteShareLink({ share_key_list: shareKeyList });
  }

  createSharePassword({ shareKey, password }: { shareKey: string; password: string }) {
    return bridge().sdk.disk.addSharePassword({ share_key: shareKey, share_pwd: password });
  }

  modifySharePassword({ shareKey, password }: { shareKey: string; password: string }) {
    return bridge().sdk.disk.modifySharePassword({ share_key: shareKey, share_new_pwd: password });
  }

  removeSharePassword({ shareKey }: { shareKey: string }) {
    return bridge().sdk.disk.deleteSharePassword({ share_key: shareKey });
  }

  share(request: ServiceRecord) {
    return this.send('zyvoShare', 'ZyvoShareAddV2', 12100, request);
  }

  fetchHotShareList({ isGetDetail }: { isGetDetail?: boolean }) {
    return this.send('zyvoActClient', 'ZyvoActHotShareList', 17028, { is_get_detail: isGetDetail });
  }

  openShare({ shareKey, sharePwd }: { shareKey: string; sharePwd?: string }) {
    return this.sendForeign('ZyvoShareView', 12002, { share_key: shareKey, share_pwd: sharePwd });
  }

  saveShareTo(options: {
    shareKey: string;
    pwd?: string;
    dstPpdirKey: string;
    dstPdirKey: string;
  }) {
    return this.sendForeign('ZyvoSharePartSaveData', 12025, {
      share_key: options.shareKey,
      pwd: options.pwd,
      dst_ppdir_key: options.dstPpdirKey,
      dst_pdir_key: options.dstPdirKey,
      is_save_all: true,
    });
  }

  queryShareSaveProgress({ saveSessionKey }: { saveSessionKey: string }) {
    return this.sendForeign('ZyvoShareSaveProgressQuery', 12026, {
      save_session_key: saveSessionKey,
    });
  }

  queryShareVideoPlayData(options: { shareKey: string; fileId: string; pDirKey: string }) {
    return this.sendForeign('ZyvoSharePartDownload', 12023, {
      download_type: 20,
      share_key: options.shareKey,
      file_list: [{ file_id: options.fileId, pdir_key: options.pDirKey }],
    });
  }

  /** The user's shared groups. */
  fetchShareDirList({ loadType }: { loadType?: number } = {}) {
    return this.sendGroup('ShareDirDirList', 245205, { load_type: loadType || 0 });
  }

  /** One page of a group's folder. */
  fetchShareDirFileList(options: GroupListOptions & { getType?: number }) {
    const { sortField, sortReverse } = options.loadParams;
    return this.sendGroup('ShareDirAllList', 245260, {
      ...toGroupPage(options, {
        get_type: options.getType || 0,
        sort_field: sortField,
        reverse_order: sortReverse,
        get_abstract_url: true,
      }),
    });
  }

  fetchShareDirFileListNoUrl(options: GroupListOptions) {
    const plain = { get_type: 0, sort_field: 0, reverse_order: false, get_abstract_url: false };
    return this.sendGroup('ShareDirAllList', 245260, toGroupPage(options, plain));
  }

  /** All items of a group's folder, without what its sub-folders hold. */
  async fetchShareDirFileListRecursively(options: {
    pdirKey: string;
    dirKey: string;
    loadParams: { owner: GroupOwner };
  }) {
    const items = { file_list: [] as ServiceRecord[], dir_list: [] as ServiceRecord[] };
    for (;;) {
      const start = items.file_list.length + items.dir_list.length;
      const loadParams = { ...options.loadParams, start, count: wholeFolderPageSize };
      const answer = await this.fetchShareDirFileListNoUrl({ ...options, loadParams });
      const page: ServiceRecord | undefined = answer.disk_dir_batch_list_msg_rsp?.dir_list?.[0];
      if (!page || page.retcode) {
        const ret: number = page?.retcode ?? -1;
        throw { ret, msg: page?.retmsg || resultText(ret), from: 'ShareDirAllList' };
      }
      items.file_list.push(...(page.file_list ?? []));
      items.dir_list.push(...(page.dir_list ?? []));
      const broughtNothing = items.file_list.length + items.dir_list.length === start;
      if (page.finish_flag || broughtNothing) return items;
    }
  }

  createShareDir(options: { dirName: string; dirDesc?: string; dirType?: number }) {
    return this.sendGroup('ShareDirDirCreate', 245200, toGroup(options));
  }

  renameShareDir(options: {
    dirKey: string;
    owner: GroupOwner;
    dirName: string;
    dirDesc?: string;
    dirType?: number;
  }) {
    return this.sendGroup('ShareDirDirModify', 245201, {
      dir_key: options.dirKey,
      owner: options.owner,
      ...toGroup(options),
    });
  }

  deleteShareDir(options: { dirKey: string; pdirKey: string; owner: GroupOwner }) {
    return this.sendGroup('ShareDirDirDelete', 245202, {
      dir_key: options.dirKey,
      pdir_key: options.pdirKey,
      owner: options.owner,
    });
  }

  leaveShareDir({ dirKey, uin }: { dirKey: string; uin: number | string }) {
    return this.sendGroup('ShareDirDirLeave', 245204, { dir_key: dirKey, uin });
  }

  createShareDirSubDir(options: {
    pdirKey: string;
    ppdirKey: string;
    dirName: string;
    owner: GroupOwner;
    batchInfo?: ServiceRecord;
  }) {
    return this.sendGroup('ShareDirSubDirCreate', 245207, {
      pdir_key: options.pdirKey,
      ppdir_key: options.ppdirKey,
      dir_name: options.dirName,
      owner: options.owner,
      batch_info: options.batchInfo,
    });
  }

  /** `modifyType` 1: a folder, named by `dirKey`; else a file, named by `fileId`. */
  renameShareDirFile(options: {
    ppdirKey: string;
    pdirKey: string;
    modifyType: number;
    dstFileName: string;
    srcFileName: string;
    owner: GroupOwner;
    dirKey?: string;
    fileId?: string;
  }) {
    return this.sendGroup('ShareDirFileModify', 245228, {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      modify_type: options.modifyType,
      dst_filename: options.dstFileName,
      src_filename: options.srcFileName,
      owner: options.owner,
      ...(options.modifyType === 1 ? { dir_key: options.dirKey } : { file_id: options.fileId }),
    });
  }

  removeShareDirFile(options: { fileNodes: readonly FileNode[]; owner: GroupOwner }) {
    return this.sendGroup('ShareDirDirFileBatchDelete', 245221, {
      ...toItemLists(options.fileNodes),
      owner: options.owner,
    });
  }

  /** Takes the item that an upload task sends ahead of a file. */
  preUploadShareDirFile(item: ServiceRecord) {
    const details: ServiceRecord = item.ext_info ?? {};
    return this.sendGroup('ShareDirFileUpload', 245220, {
      ppdir_key: item.ppdir_key,
      pdir_key: item.pdir_key,
      filename: item.filename,
      file_sha: item.file_sha,
      file_size: item.file_size,
      file_exist_option: item.file_exist_option,
      file_attr_mtime: item.file_attr_mtime,
      owner: {
        share_root_dir_uin: details.album_owner_uin,
        share_root_dir_key: details.album_dir_key,
      },
      batch_info: {
        batch_id: details.batch_id || String(Date.now()),
        batch_total: details.total_num || 1,
        current_index: details.number || 0,
      },
      ext_info: {
        take_time: Number.parseInt(details.take_time, 10) || 0,
        long_time: details.long_time,
        height: details.height,
        width: details.width,
      },
    });
  }

  private sendGroup(name: string, cmd: number, data: ServiceRecord) {
    return this.send('zyvoShareDir', name, cmd, data);
  }

  /** On a share link of another user. */
  private sendForeign(name: string, cmd: number, data: ServiceRecord) {
    return this.send('zyvoShare', name, cmd, data, this.shareHead());
  }
}

function shareName(nodes: readonly FileNode[]): string {
  const first = nodes[0]!.getName();
  if (nodes.length === 1) return first;
  return `${first}等${nodes.length}个文件${nodes.some((node) => node.isDir()) ? '(夹)' : ''}`;
}

function toGroup(options: { dirName: string; dirDesc?: string; dirType?: number }) {
  return {
    dir_name: options.dirName,
    dir_desc: options.dirDesc || '',
    dir_type: options.dirType || 0,
  };
}

function toGroupPage({ pdirKey, dirKey, loadParams }: GroupListOptions, choice: ServiceRecord) {
  const { start, count, owner } = loadParams;
  return {
    disk_dir_batch_list_msg_req: {
      pdir_key: pdirKey,
      dir_list: [{ dir_key: dirKey, start, count, ...choice }],
    },
    owner,
  };
}
