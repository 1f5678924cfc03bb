/*
 * Builds the commands about the contents of items and sends them in one of three ways: as typed
 * calls of the bridge's disk SDK, by the inherited `send` with a command's protocol, name and
 * number, or directly by `relq.invoke`. File nodes are turned into plain records on the way.
 * Answers are returned as they come, except where a single record is picked out or the pages of a
 * shared folder are gathered. The class adds no state of its own.
 */
import type { RequestHead, ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import type { FileNode } from '../model/fileNode';
import { FolderCommands } from './folderCommands';
import { groupBy, isDir, isFile, toDirItem, toFileItem } from './itemRecords';

/** An opened share link, as downloads from it name it. */
export interface ShareProtocol {
  file_owner?: number | string;
  pwd?: string;
  share_key: string;
}

/**
 * What both group copy commands need. `toGroupCopy` turns it into the body of the request.
 */
interface GroupCopyOptions {
  srcPdirKey: string;
  srcPPdirKey: string;
  dir_list?: ServiceRecord[];
  file_list?: ServiceRecord[];
  dst_pdir_key: string;
  dst_ppdir_key: string;
  owner: ServiceRecord;
}

/**
 * Both the count that is asked for and the step from one page's `start` to the next. The two must
 * stay equal, or pages would overlap or leave gaps.
 */
const sharePageSize = 500;
/**
 * Bounds the loop even if the service never reports an end: with 500 to a page, the last possible
 * `start` is 59 × 500 = 29500.
 */
const mostSharePages = 60;

/** What lies in the items: addresses for downloads and previews, shared items, online documents. */
export class ContentCommands extends FolderCommands {
  fetchDownloadFileInfo({ type, fileNodes }: { type: number; fileNodes: readonly FileNode[] }) {
    return bridge().sdk.disk.checkDownloadFileList(type, fileNodes.map(toFileItem));
  }

  /**
   * Needs at least one node, since the archive is named after the first. Nodes are grouped by
   * their parent folder: two files in A and a folder in B give two entries, A with an empty
   * `dir_list` and B with an empty `file_list`.
   */
  fetchPackDownloadDirFileInfo({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    const folders = groupBy(fileNodes, (node) => node.getPdirKey());
    const name = fileNodes[0]!.getNameNoExt().slice(0, 28);
    return bridge().sdk.disk.checkPackageDownloadFiles({
      pdir_list: Object.entries(folders).map(([pdirKey, nodes]) => ({
        pdir_key: pdirKey,
        dir_list: isDir(nodes).map(toDirItem),
        file_list: isFile(nodes).map(toFileItem),
      })),
      zip_filename: `${name}等${fileNodes.length}个文件`,
    });
  }

  fetchDocPreviewInfo({ fileNode }: { fileNode: FileNode }) {
    return bridge().sdk.disk.checkPreviewFile(toFileItem(fileNode));
  }

  fetchVideoPlayInfo({ fileNode }: { fileNode: FileNode }) {
    return bridge().sdk.disk.checkCloudPlayFile(toFileItem(fileNode));
  }

  /** The caller names the command that fits where the document lies. */
  getDocPreviewUrl(options: {
    protocol: string;
    name: string;
    cmd: number;
    file_id: string;
    pdir_key: string;
    owner?: ServiceRecord;
    safe_token?: string;
    extReqHead?: RequestHead;
  }) {
    const { protocol, name, cmd, file_id, pdir_key, owner, safe_token, extReqHead } = options;
    // The command's number alone decides the shape of the body. For the safebox the keys are
    // wrapped in `safe_req` with the token beside them, and `owner` is dropped; for any other
    // command `owner` goes along and `safe_token` is dropped.
    const isInSafebox = cmd === 28422;
    const data = isInSafebox
      ? { safe_req: { file_id, pdir_key }, safe_token }
      : { file_id, pdir_key, owner };
    return this.send(protocol, name, cmd, data, extReqHead);
  }

  /** From a shared group: answers the file's download record. */
  async requestShareDirDownloadFile(
    downloadType: number | undefined,
    fileItem: ServiceRecord,
    owner: ServiceRecord,
  ): Promise<ServiceRecord> {
    const answer = await this.send('zyvoKeshdiskClient', 'ShareDirFileBatchDownload', 245227, {
      file_list: [{ file_id: fileItem.file_id, pdir_key: fileItem.pdir_key }],
      download_type: downloadType || 0,
      owner,
    });
    // Only one file was asked for, so its record is the first.
    return answer.file_list[0];
  }

  /** From a share link: answers all that the service says. */
  requestProtocolDownloadFile(
    downloadType: number | undefined,
    fileItem: ServiceRecord,
    protocol: ShareProtocol,
  ) {
    // The item's `filename` goes out as `file_name`, the key that this command's list uses.
    const { file_id, pdir_key, filename } = fileItem;
    const data = {
      file_list: [{ file_id, pdir_key, file_name: filename }],
      download_type: downloadType || 0,
      file_owner: protocol.file_owner,
      pwd: protocol.pwd,
      share_key: protocol.share_key,
    };
    return this.send('zyvoShare', 'ZyvoShareBatchDownload', 12024, data, this.shareHead());
  }

  /**
   * One page of at most `sharePageSize` items, beginning at the offset `start`.
   * `fetchWholeShareDirInfo` calls it page by page.
   */
  fetchShareDirInfo(dirKey: string, dirName: string, start: number, shareKey: string) {
    const data = {
      dir_key: dirKey,
      dir_name: dirName,
      start,
      count: sharePageSize,
      get_abstract_url: false,
      share_key: shareKey,
    };
    return this.send('zyvoShare', 'ZyvoShareDirList', 12031, data, this.shareHead());
  }

  /** All items of a folder in a share link that still exist. */
  async fetchWholeShareDirInfo(dirKey: string, dirName: string, shareKey: string) {
    const items = { file_list: [] as ServiceRecord[], dir_list: [] as ServiceRecord[] };
    // The pages are fetched one after the other, because only an answer tells whether another
    // follows. If one request fails, the whole call rejects and the items gathered so far are
    // lost.
    for (let page = 0; page < mostSharePages; page += 1) {
      const answer = await this.fetchShareDirInfo(dirKey, dirName, page * sharePageSize, shareKey);
      // A status other than 0 leaves the item out; a missing status counts as existing.
      for (const item of answer.dir_list ?? []) if (!item.dir_status) items.dir_list.push(item);
      for (const item of answer.file_list ?? []) if (!item.file_status) items.file_list.push(item);
      // Only an explicit `false` asks for another page, so an answer without the flag ends the
      // loop.
      if (answer.finish_flag !== false) break;
    }
    return items;
  }

  /** `file` tells where the user's saved copy of the share lies. */
  fetchShareRecord(key: string): Promise<ServiceRecord> {
    return bridge().relq.invoke({
      protocol: 'zyvoShare',
      name: 'ZyvoShareGetRecord',
      cmd: 12127,
      data: { share_key: key },
    });
  }

  /** The items behind a key of the cross-device clipboard. */
  fetchShareKeyFileList(key: string): Promise<ServiceRecord> {
    return bridge().relq.invoke({
      protocol: 'zyvoClipBoard',
      name: 'ClipBoardView',
      cmd: 13020,
      data: { trans_key: key },
    });
  }

  /**
   * Folders go out as the usual records, but files as records made here, with their name and size
   * beside the keys.
   */
  clipBoardTrans({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    return this.send('zyvoClipBoard', 'ClipBoardTrans', 13010, {
      dir_list: isDir(fileNodes).map(toDirItem),
      file_list: isFile(fileNodes).map((node) => ({
        pdir_key: node.getPdirKey(),
        file_id: node.getId(),
        filename: node.getName(),
        file_size: node.getSize(),
      })),
    });
  }

  /**
   * The same body as for `shareDirDirFileCopyToZyvo`, with `dst_owner_uin` added.
   */
  shareDirDirFileCopyFromZyvo(options: GroupCopyOptions & { dst_owner_uin: number | string }) {
    return this.send('zyvoShareDir', 'ShareDirDirFileCopyFromZyvo', 245230, {
      ...toGroupCopy(options),
      dst_owner_uin: options.dst_owner_uin,
    });
  }

  shareDirDirFileCopyToZyvo(options: GroupCopyOptions) {
    return this.send('zyvoShareDir', 'ShareDirDirFileCopyToZyvo', 245231, toGroupCopy(options));
  }

  notePreUpload(fileItem: ServiceRecord) {
    return this.send('zyvoNote', 'NotePreUpload', 14007, { file: fileItem });
  }

  createDoc(options: { type: number; ppdirKey: string; pdirKey: string; fileName: string }) {
    return this.send('zyvoDoc', 'ZyvoDocNewEx', 217209, {
      type: options.type,
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      filename: options.fileName,
    });
  }

  /**
   * A `shareType` that is missing or 0 goes out as 2.
   */
  fetchDocKey(options: { pdirKey: string; fileId: string; shareType?: number }) {
    return this.send('zyvoDoc', 'ZyvoDocGetDocKey', 217210, {
      pdir_key: options.pdirKey,
      file_id: options.fileId,
      share_type: options.shareType || 2,
    });
  }

  addInbox({ dirItem }: { dirItem: ServiceRecord }) {
    return this.send('zyvoFileInboxClient', 'ZyvoInboxAdd', 254301, { dir_item: dirItem });
  }

  /**
   * Shares its command with `modifyInboxCloseTime`. Each of the two sends only its own field
   * beside the key of the inbox.
   */
  modifyInboxAccessPolicy(options: { inboxKey: string; isCloseInbox: boolean }) {
    return this.send('zyvoFileInboxClient', 'ZyvoInboxAccessPolicySet', 254320, {
      inbox_key: options.inboxKey,
      is_close_inbox: options.isCloseInbox,
    });
  }

  /** `expired_time` in Unix seconds. */
  modifyInboxCloseTime(options: { inboxKey: string; expired_time: number }) {
    return this.send('zyvoFileInboxClient', 'ZyvoInboxAccessPolicySet', 254320, {
      inbox_key: options.inboxKey,
      expired_time: options.expired_time,
    });
  }
}

/**
 * Takes over just the fields listed. `dst_owner_uin` is not among them, so the one command that
 * needs it adds it itself.
 */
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
