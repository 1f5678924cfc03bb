/*
 * Builds the requests whose answers lead to downloads and previews, all through the one `service`
 * given at the start. Calls that take file nodes first turn them into the service's records and
 * then use the typed disk calls. Document addresses and files of shared groups go out as named
 * commands, and files of a share link through `sendForeign`. Nothing is kept between calls.
 */
import type { ExtReqHead, FileItem, ShareDirOwner } from '@protocol';
import type { FileNode } from '../model/fileNode';
import type { BaseService } from './baseService';
import { groupBy, isDir, isFile, toDirItem, toFileItem } from './itemRecords';

/** An opened share link, as downloads from it name it. */
export interface ShareProtocol {
  file_owner?: number;
  pwd?: string;
  share_key: string;
}

/**
 * `SafeBoxFileDocPreview` takes its data in another shape than the other three; `getDocPreviewUrl`
 * chooses the shape by the name.
 */
type DocPreviewCommand =
  | 'DiskFileDocDownloadAbs'
  | 'ShareDirFileAbs'
  | 'ZyvoTeamFileDocDownloadAbs'
  | 'SafeBoxFileDocPreview';

/** Addresses for downloads and previews. */
export function addressRequests(service: BaseService) {
  return {
    fetchDownloadFileInfo({ type, fileNodes }: { type: number; fileNodes: readonly FileNode[] }) {
      return service.disk().checkDownloadFileList(type, fileNodes.map(toFileItem));
    },

    // Needs at least one node, for the archive is named after the first. The nodes are grouped by
    // parent folder, each group split into folders and files. The name keeps at most 28 characters
    // and the count covers folders too: "report" as the first of three gives `report等3个文件`.
    fetchPackDownloadDirFileInfo({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      const folders = groupBy(fileNodes, (node) => node.getPdirKey());
      const name = fileNodes[0]!.getNameNoExt().slice(0, 28);
      return service.disk().checkPackageDownloadFiles({
        pdir_list: Object.entries(folders).map(([pdirKey, nodes]) => ({
          pdir_key: pdirKey,
          dir_list: isDir(nodes).map(toDirItem),
          file_list: isFile(nodes).map(toFileItem),
        })),
        zip_filename: `${name}等${fileNodes.length}个文件`,
      });
    },

    fetchDocPreviewInfo({ fileNode }: { fileNode: FileNode }) {
      return service.disk().checkPreviewFile(toFileItem(fileNode));
    },

    fetchVideoPlayInfo({ fileNode }: { fileNode: FileNode }) {
      return service.disk().checkCloudPlayFile(toFileItem(fileNode));
    },

    /** The caller names the command that fits where the document lies. */
    getDocPreviewUrl<Name extends DocPreviewCommand>(options: {
      name: Name;
      file_id: string;
      pdir_key: string;
      owner?: ShareDirOwner;
      safe_token?: string;
      extReqHead?: ExtReqHead;
    }) {
      const { name, file_id, pdir_key, owner, safe_token, extReqHead } = options;
      // The safe box wants the ids nested in `safe_req` with the token beside them, and an `owner`
      // is dropped. The other commands take the ids flat with the owner, and a `safe_token` is
      // dropped.
      const isInSafebox = name === 'SafeBoxFileDocPreview';
      const data = isInSafebox
        ? { safe_req: { file_id, pdir_key }, safe_token }
        : { file_id, pdir_key, owner };
      return service.send(name, data, extReqHead);
    },

    /** From a shared group: answers the file's download record. */
    async requestShareDirDownloadFile(
      downloadType: number | undefined,
      fileItem: FileItem,
      owner: ShareDirOwner,
    ) {
      const answer = await service.send('ShareDirFileBatchDownload', {
        file_list: [{ file_id: fileItem.file_id, pdir_key: fileItem.pdir_key }],
        download_type: downloadType || 0,
        owner,
      });
      // Only one file was asked for, so the first record is its own. It is undefined when the
      // answer has no list or an empty one.
      return answer.file_list?.[0];
    },

    /** From a share link: answers all that the service says. */
    requestProtocolDownloadFile(
      downloadType: number | undefined,
      fileItem: FileItem,
      protocol: ShareProtocol,
    ) {
      // The name goes out as `file_name` here, though the record calls it `filename`.
      const { file_id, pdir_key, filename } = fileItem;
      const data = {
        file_list: [{ file_id, pdir_key, file_name: filename }],
        download_type: downloadType || 0,
        file_owner: protocol.file_owner,
        pwd: protocol.pwd,
        share_key: protocol.share_key,
      };
      return service.sendForeign('ZyvoShareBatchDownload', data);
    },
  };
}
