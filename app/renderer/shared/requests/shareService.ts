/*
 * Translates callers' camelCase options and file nodes into protocol requests and hands back the
 * answer of the call it makes. Link upkeep goes through `disk()` or a named `send`, while opening,
 * saving and playing what a share key leads to goes through `sendForeign`. Requests inside a
 * shared group carry its `GroupOwner` beside the folder keys. The helpers at the end build the
 * link's name, a group's attributes and the nested page request. The class adds no fields of its
 * own, so what a request needs must come with the call.
 */
import type {
  BatchInfo,
  DirListReqItem,
  ItemExtInfo,
  UploadFileItem,
  ZyvoShareAddV2MsgReq,
} from '@protocol';
import type { FileNode } from '../model/fileNode';
import { BaseService } from './baseService';
import { folderExistOption } from './folderExistOption';
import { isDir, isFile, toDirItem, toFileItem, toItemLists } from './itemRecords';

/** Owner and root folder of a shared group. */
export interface GroupOwner {
  /**
   * Both fields keep the protocol's spelling because the object is put into requests as it is.
   */
  share_root_dir_uin: number;
  share_root_dir_key: string;
}

/**
 * `toGroupPage` takes the folder keys, position and owner from here; the sort fields are read by
 * `fetchShareDirFileList`.
 */
interface GroupListOptions {
  pdirKey: string;
  dirKey: string;
  loadParams: {
    start: number;
    count: number;
    sortField?: number;
    sortReverse?: boolean;
    /**
     * The owner travels inside `loadParams`, but ends up beside the folder list in the request,
     * not in it.
     */
    owner: GroupOwner;
  };
}

/** A file on its way into a shared group, which its details name. */
export interface GroupUploadItem extends Omit<UploadFileItem, 'ext_info'> {
  ext_info?: Omit<ItemExtInfo, 'take_time'> & {
    /**
     * A number or a string of digits; `preUploadShareDirFile` parses both to an integer.
     */
    take_time?: number | string;
    /**
     * Together with `album_dir_key` this becomes the `owner` of the upload request.
     */
    album_owner_uin?: number;
    album_dir_key?: string;
  };
}

/** What a team's link lets people outside the team do. Nothing and 0 stand for "without it". */
export interface ShareSettings {
  /**
   * 0 makes `shareDirFile` leave the setting out, whereas `modifyShare` sends the 0.
   */
  authLevel: number;
  password: string;
  limitVisitCount: number;
  /** Unix seconds. */
  expiredTime: number;
}

/** Requests of share links and of shared groups. */
export class ShareService extends BaseService {
  /**
   * Takes one node or a list, which must not be empty because the link's name is built from the
   * first node.
   */
  shareDirFile(options: {
    fileNodes: FileNode | readonly FileNode[];
    shareAuthInfo?: Pick<ShareSettings, 'authLevel'>;
  }) {
    // Wrapping and flattening gives a plain list in both cases: a lone node becomes a list of one,
    // and a list loses the extra level.
    const nodes = [options.fileNodes].flat();
    // With `undefined` or 0 the spread below adds nothing, so `zyvo_share_auth_info` is missing
    // from the request altogether.
    const level = options.shareAuthInfo?.authLevel;
    return this.disk().addShareLink({
      share_name: shareName(nodes),
      dir_list: isDir(nodes).map(toDirItem),
      file_list: isFile(nodes).map(toFileItem),
      node_list: [],
      ...(level && { zyvo_share_auth_info: { auth_level: level } }),
    });
  }

  /** What is left out stays as it is, also where another machine has changed it. */
  modifyShare(options: { shareKey: string; shareAuthInfo: Partial<ShareSettings> }) {
    // A setting that isn't given goes out as `undefined`, which differs from 0: `limitVisitCount:
    // 0` asks for no limit, a missing one leaves the limit alone.
    const { shareKey, shareAuthInfo } = options;
    return this.send('ZyvoShareModify', {
      share_key: shareKey,
      zyvo_share_auth_info: {
        auth_level: shareAuthInfo.authLevel,
        pass_word: shareAuthInfo.password,
        limit_visit_count: shareAuthInfo.limitVisitCount,
        expired_time: shareAuthInfo.expiredTime,
      },
    });
  }

  /** `type` 1: who visited the link, 2: who downloaded, 3: who uploaded. */
  fetchShareTraceInfoList(options: { shareKey: string; type: number; offset: number }) {
    const { shareKey, type, offset } = options;
    return this.send('ZyvoShareTraceInfoList', { share_key: shareKey, type, offset });
  }

  fetchShareList(options: { loadParams: { offset: number; size: number; order: number } }) {
    const { offset, size, order } = options.loadParams;
    return this.disk().fetchShareLinkList({ offset, size, order });
  }

  cancelShare({ shareKeyList }: { shareKeyList: string[] }) {
    return this.disk().deleteShareLink({ share_key_list: shareKeyList });
  }

  createSharePassword({ shareKey, password }: { shareKey: string; password: string }) {
    return this.disk().addSharePassword({ share_key: shareKey, share_pwd: password });
  }

  /**
   * The password goes out as `share_new_pwd`, not as `share_pwd` as for a link that gets its first
   * one.
   */
  modifySharePassword({ shareKey, password }: { shareKey: string; password: string }) {
    return this.disk().modifySharePassword({ share_key: shareKey, share_new_pwd: password });
  }

  removeSharePassword({ shareKey }: { shareKey: string }) {
    return this.disk().deleteSharePassword({ share_key: shareKey });
  }

  /**
   * The request goes out unchanged, so the caller builds it in the protocol's own form.
   */
  share(request: ZyvoShareAddV2MsgReq) {
    return this.send('ZyvoShareAddV2', request);
  }

  fetchHotShareList({ isGetDetail }: { isGetDetail?: boolean }) {
    return this.send('ZyvoActHotShareList', { is_get_detail: isGetDetail });
  }

  openShare({ shareKey, sharePwd }: { shareKey: string; sharePwd?: string }) {
    return this.sendForeign('ZyvoShareView', { share_key: shareKey, share_pwd: sharePwd });
  }

  saveShareTo(options: {
    shareKey: string;
    pwd?: string;
    dstPpdirKey: string;
    dstPdirKey: string;
  }) {
    // Takes the whole share, so no items are listed. The target is named by its own key and that
    // of its parent.
    return this.sendForeign('ZyvoSharePartSaveData', {
      share_key: options.shareKey,
      pwd: options.pwd,
      dst_ppdir_key: options.dstPpdirKey,
      dst_pdir_key: options.dstPdirKey,
      is_save_all: true,
    });
  }

  queryShareSaveProgress({ saveSessionKey }: { saveSessionKey: string }) {
    return this.sendForeign('ZyvoShareSaveProgressQuery', {
      save_session_key: saveSessionKey,
    });
  }

  /**
   * Asks for a single file, named by its id and the key of the folder it lies in.
   */
  queryShareVideoPlayData(options: { shareKey: string; fileId: string; pDirKey: string }) {
    return this.sendForeign('ZyvoSharePartDownload', {
      download_type: 20,
      share_key: options.shareKey,
      file_list: [{ file_id: options.fileId, pdir_key: options.pDirKey }],
    });
  }

  /** The user's shared groups. */
  fetchShareDirList({ loadType }: { loadType?: number } = {}) {
    // The default `{}` allows a call without arguments; a missing `loadType` is sent as 0.
    return this.send('ShareDirDirList', { load_type: loadType || 0 });
  }

  /** One page of a group's folder. */
  fetchShareDirFileList(options: GroupListOptions & { getType?: number }) {
    // For `start` 200 and `count` 100 the request holds one `dir_list` entry with these two, the
    // folder's key and the choices below. Without a sort field or direction those stay
    // `undefined`.
    const { sortField, sortReverse } = options.loadParams;
    return this.send('ShareDirAllList', {
      ...toGroupPage(options, {
        get_type: options.getType || 0,
        sort_field: sortField,
        reverse_order: sortReverse,
        get_abstract_url: true,
      }),
    });
  }

  createShareDir(options: { dirName: string; dirDesc?: string; dirType?: number }) {
    return this.send('ShareDirDirCreate', toGroup(options));
  }

  /**
   * The new attributes go through `toGroup`, so a call with `dirName` alone also sends an empty
   * description and type 0.
   */
  renameShareDir(options: {
    dirKey: string;
    owner: GroupOwner;
    dirName: string;
    dirDesc?: string;
    dirType?: number;
  }) {
    return this.send('ShareDirDirModify', {
      dir_key: options.dirKey,
      owner: options.owner,
      ...toGroup(options),
    });
  }

  deleteShareDir(options: { dirKey: string; pdirKey: string; owner: GroupOwner }) {
    return this.send('ShareDirDirDelete', {
      dir_key: options.dirKey,
      pdir_key: options.pdirKey,
      owner: options.owner,
    });
  }

  leaveShareDir({ dirKey, uin }: { dirKey: string; uin: number }) {
    return this.send('ShareDirDirLeave', { dir_key: dirKey, uin });
  }

  createShareDirSubDir(options: {
    pdirKey: string;
    ppdirKey: string;
    dirName: string;
    owner: GroupOwner;
    batchInfo?: BatchInfo;
    isNew?: boolean;
  }) {
    // `isNew` isn't sent itself. The options go whole to `folderExistOption`, and its result tells
    // what to do about a folder of that name.
    return this.send('ShareDirSubDirCreate', {
      pdir_key: options.pdirKey,
      ppdir_key: options.ppdirKey,
      dir_name: options.dirName,
      owner: options.owner,
      batch_info: options.batchInfo,
      file_exist_option: folderExistOption(options),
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
    // The request holds either `dir_key` or `file_id`, never both. Both are optional in the type,
    // so the compiler doesn't notice when the one that `modifyType` calls for is missing.
    return this.send('ShareDirFileModify', {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      modify_type: options.modifyType,
      dst_filename: options.dstFileName,
      src_filename: options.srcFileName,
      owner: options.owner,
      ...(options.modifyType === 1 ? { dir_key: options.dirKey } : { file_id: options.fileId }),
    });
  }

  /**
   * The nodes are split into lists by `toItemLists`, and `owner` is added after them. One call
   * therefore serves a single group.
   */
  removeShareDirFile(options: { fileNodes: readonly FileNode[]; owner: GroupOwner }) {
    return this.send('ShareDirDirFileBatchDelete', {
      ...toItemLists(options.fileNodes),
      owner: options.owner,
    });
  }

  /** Takes the item that an upload task sends ahead of a file. */
  preUploadShareDirFile(item: GroupUploadItem) {
    // An item without details gets an empty object, so the reads below give `undefined` and the
    // fallbacks apply.
    const details = item.ext_info ?? {};
    // Without batch details the file counts as a batch of its own: the current milliseconds as id,
    // total 1, index 0. A `take_time` of "1700000000" becomes that number; a missing one is parsed
    // as the word "undefined", gives NaN and ends as 0.
    return this.send('ShareDirFileUpload', {
      ppdir_key: item.ppdir_key,
      pdir_key: item.pdir_key,
      file_id: item.file_id,
      upload_id: item.upload_id,
      filename: item.filename,
      file_sha: item.file_sha,
      file_size: item.file_size,
      file_exist_option: item.file_exist_option,
      replaced_file: item.replaced_file,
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
        take_time: Number.parseInt(String(details.take_time), 10) || 0,
        long_time: details.long_time,
        height: details.height,
        width: details.width,
      },
    });
  }
}

/**
 * One node gives its bare name. Three nodes starting with `a.txt`, one of them a folder, give
 * `a.txt等3个文件(夹)`; without a folder the ending in brackets is dropped.
 */
function shareName(nodes: readonly FileNode[]): string {
  const first = nodes[0]!.getName();
  if (nodes.length === 1) return first;
  return `${first}等${nodes.length}个文件${nodes.some((node) => node.isDir()) ? '(夹)' : ''}`;
}

/**
 * Creating and renaming share this, so both send the same defaults for a missing description and
 * type.
 */
function toGroup(options: { dirName: string; dirDesc?: string; dirType?: number }) {
  return {
    dir_name: options.dirName,
    dir_desc: options.dirDesc || '',
    dir_type: options.dirType || 0,
  };
}

/**
 * `choice` is spread last, so a `start` or `count` in it would replace the one from `loadParams`.
 */
function toGroupPage({ pdirKey, dirKey, loadParams }: GroupListOptions, choice: DirListReqItem) {
  const { start, count, owner } = loadParams;
  return {
    disk_dir_batch_list_msg_req: {
      pdir_key: pdirKey,
      dir_list: [{ dir_key: dirKey, start, count, ...choice }],
    },
    owner,
  };
}
