import type { BatchRecord, FolderLoadParams, SdkReadbale } from '@bridge';
import type { LibDirPathGetMsgRsp } from '@protocol';
import type { FileNode } from '../model/fileNode';
import { unwrapped } from './answers';
import { unasked } from './asked';
import type { BaseService } from './baseService';
import { isDir, isFile, toDirItem, toFileItem } from './itemRecords';
import { folderExistOption } from './folderExistOption';
import { pagePrefetch } from './prefetch';

interface MoveOptions {
  fileNodes: readonly FileNode[];
  srcPdirKey: string;
  dstPdirKey: string;
}

/** Folders and files of a drive. */
export function folderRequests(service: BaseService) {
  const takePage = pagePrefetch();
  return {
    /** One page of a folder; may answer twice. */
    fetchDirFileList({ dirKey, loadParams }: { dirKey: string; loadParams: FolderLoadParams }) {
      return service.disk().fetchDirFileList(dirKey, loadParams);
    },

    /** The folders in a folder; may answer twice. */
    fetchDirList({ dirKey }: { dirKey: string }) {
      return unwrapped(service.disk().fetchDirList(dirKey));
    },

    /**
     * One page of a folder, as the first entry of `dir_list`; may answer twice. The first request
     * after the start may be answered by the prefetch; any other one ends its use.
     */
    fetchDirFileBatchList(options: {
      dirKey: string;
      loadParams: FolderLoadParams;
    }): SdkReadbale<BatchRecord> {
      const { dirKey, loadParams } = options;
      const { start, count, sortField, sortReverse } = loadParams;
      const key = `${dirKey}${start}${count}${sortField}${sortReverse ? 1 : 0}`;
      const page = takePage(key);
      if (page) {
        console.log('fetchDirFileBatchList get the cachedData');
        return unwrapped(Promise.resolve(page));
      }
      return unwrapped(service.disk().fetchDirFileBatchList(dirKey, loadParams));
    },

    /** `items`: the folders from the top down to this one. */
    async fetchDirPath({ dirKey }: { dirKey: string }): Promise<LibDirPathGetMsgRsp> {
      const path = await service.disk().fetchDirPath(dirKey);
      if (path?.items?.length) return path;
      return service.send('LibDirPathGet', { dir_key: dirKey });
    },

    /** The same as the service has it now: this computer may still know the names, or a team's rights, of before. */
    fetchCurrentDirPath: ({ dirKey }: { dirKey: string }): Promise<LibDirPathGetMsgRsp> =>
      unasked(() => service.send('LibDirPathGet', { dir_key: dirKey })),

    /** Answers the new folder's item, or with `isNew` false that of the folder with this name. */
    createDir(options: {
      pdirKey?: string;
      ppdirKey?: string;
      dirName?: string;
      createType?: number;
      batchId?: string;
      isNew?: boolean;
    }) {
      return service.disk().createDirReqRsp({
        pdir_key: options.pdirKey || '',
        ppdir_key: options.ppdirKey || '',
        dir_name: options.dirName || '',
        file_exist_option: folderExistOption(options),
        create_type: options.createType || 1,
        ext_info: { batch_id: options.batchId || '' },
      });
    },

    removeDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      return service.disk().deleteDirFile(...bothKinds(fileNodes));
    },

    moveDirFile({ fileNodes, srcPdirKey, dstPdirKey }: MoveOptions) {
      return service.disk().moveDirFile(...bothKinds(fileNodes), srcPdirKey, dstPdirKey);
    },

    copyDirFile({ fileNodes, srcPdirKey, dstPdirKey }: MoveOptions) {
      return service.disk().copyDirFile(...bothKinds(fileNodes), srcPdirKey, dstPdirKey);
    },

    renameDir(options: {
      pdirKey: string;
      dirKey: string;
      srcDirName: string;
      dstDirName: string;
    }) {
      const folder = { pdir_key: options.pdirKey, dir_key: options.dirKey };
      return service
        .disk()
        .modifyDir(
          { ...folder, dir_name: options.srcDirName },
          { ...folder, dir_name: options.dstDirName },
        );
    },

    renameFile(options: {
      ppdirKey: string;
      pdirKey: string;
      fileId: string;
      srcFileName: string;
      dstFileName: string;
    }) {
      const file = {
        ppdir_key: options.ppdirKey,
        pdir_key: options.pdirKey,
        file_id: options.fileId,
      };
      return service
        .disk()
        .modifyFile(
          { ...file, filename: options.srcFileName },
          { ...file, filename: options.dstFileName },
        );
    },

    /** `dir_info_list` tells each folder's `total_file_size`, with all that lies below it. */
    fetchDirInfo(dirKeys: string[], allSub = true) {
      return service.send('LibGetDirDetail', {
        dir_list: dirKeys,
        get_all: allSub,
      });
    },

    fetchFileInfo(nodes: readonly FileNode[]) {
      return service.send('DiskFileBatchQuery', {
        file_list: nodes.map((node) => ({ file_id: node.getId(), pdir_key: node.getPdirKey() })),
      });
    },
  };
}

function bothKinds(nodes: readonly FileNode[]) {
  return [isDir(nodes).map(toDirItem), isFile(nodes).map(toFileItem)] as const;
}
