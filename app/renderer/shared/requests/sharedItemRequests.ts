/*
 * Reads and copies items that reach the user from elsewhere, through one object built around the
 * service passed in. Folder listings of share links use `sendForeign`, lookups by key use
 * `request.webapp`, and copies and clipboard transfers use `send`. Reading a whole folder repeats
 * the single-page request until the answer says it is finished.
 */
import type { DirItem, FileItem, ShareDirOwner } from '@protocol';
import type { FileNode } from '../model/fileNode';
import type { BaseService } from './baseService';
import { isDir, isFile, toDirItem } from './itemRecords';
import { request } from './request';

/**
 * The source is named in camelCase, the rest in the protocol's spelling; `toGroupCopy` brings both
 * into one request.
 */
interface GroupCopyOptions {
  srcPdirKey: string;
  srcPPdirKey: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  dst_pdir_key: string;
  dst_ppdir_key: string;
  owner: ShareDirOwner;
}

const SHARE_PAGE_SIZE = 500;
/**
 * 60 pages of 500 reach 30,000 positions; the last page starts at 29,500.
 */
const MOST_SHARE_PAGES = 60;

/** Items that others have shared: in share links, shared groups and the cross-device clipboard. */
export function sharedItemRequests(service: BaseService) {
  // Fetches one page. It is a function of its own so that the whole-folder read can call it
  // without `this`.
  function fetchShareDirInfo(
    dirKey: string,
    dirName: string,
    start: number,
    shareKey: string,
    isWhole?: boolean,
  ) {
    const data = {
      dir_key: dirKey,
      dir_name: dirName,
      start,
      count: SHARE_PAGE_SIZE,
      get_abstract_url: false,
      share_key: shareKey,
      is_whole: isWhole,
    };
    return service.sendForeign('ZyvoShareDirList', data);
  }

  return {
    fetchShareDirInfo,

    /** All items of a folder in a share link that still exist. An older service answers in pages. */
    async fetchWholeShareDirInfo(dirKey: string, dirName: string, shareKey: string) {
      const items = { file_list: [] as FileItem[], dir_list: [] as DirItem[] };
      // The pages are read one after another, at 0, 500, 1000 and so on, because each answer
      // decides whether another is needed.
      for (let page = 0; page < MOST_SHARE_PAGES; page += 1) {
        const start = page * SHARE_PAGE_SIZE;
        const answer = await fetchShareDirInfo(dirKey, dirName, start, shareKey, true);
        // A status other than 0 or missing drops the item. It still takes up a position, so
        // `start` counts pages and not the items kept.
        for (const item of answer.dir_list ?? []) if (!item.dir_status) items.dir_list.push(item);
        for (const item of answer.file_list ?? [])
          if (!item.file_status) items.file_list.push(item);
        // Only an explicit `false` leads to another page. An answer without the flag counts as
        // complete.
        if (answer.finish_flag !== false) return items;
      }
      // A folder still unfinished after the last page fails as a whole instead of giving a partial
      // list. The thrown object is no `Error`, but has a code, a text and the command's name.
      throw { ret: -1, msg: '文件夹内的文件过多', from: 'ZyvoShareDirList' };
    },

    /** `file` tells where the user's saved copy of the share lies. */
    fetchShareRecord(key: string) {
      return request.webapp({
        name: 'ZyvoShareGetRecord',
        data: { share_key: key },
      });
    },

    /** The items behind a key of the cross-device clipboard. */
    fetchShareKeyFileList(key: string) {
      return request.webapp({
        name: 'ClipBoardView',
        data: { trans_key: key },
      });
    },

    clipBoardTrans({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      // Folders use the common record; files are written out here with just four fields.
      return service.send('ClipBoardTrans', {
        dir_list: isDir(fileNodes).map(toDirItem),
        file_list: isFile(fileNodes).map((node) => ({
          pdir_key: node.getPdirKey(),
          file_id: node.getId(),
          filename: node.getName(),
          file_size: node.getSize(),
        })),
      });
    },

    // Differs from the copy in the other direction by the added `dst_owner_uin`.
    shareDirDirFileCopyFromZyvo(options: GroupCopyOptions & { dst_owner_uin: number }) {
      return service.send('ShareDirDirFileCopyFromZyvo', {
        ...toGroupCopy(options),
        dst_owner_uin: options.dst_owner_uin,
      });
    },

    shareDirDirFileCopyToZyvo(options: GroupCopyOptions) {
      return service.send('ShareDirDirFileCopyToZyvo', toGroupCopy(options));
    },
  };
}

function toGroupCopy(options: GroupCopyOptions) {
  return {
    src_pdir_key: options.srcPdirKey,
    src_ppdir_key: options.srcPPdirKey,
    dir_list: options.dir_list,
    file_list: options.file_list,
    dst_pdir_key: options.dst_pdir_key,
    dst_ppdir_key: options.dst_ppdir_key,
    owner: options.owner,
  };
}
