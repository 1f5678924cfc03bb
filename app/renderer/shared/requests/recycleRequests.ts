import type { LoadParams } from '@bridge';
import type { FileNode } from '../model/fileNode';
import type { BaseService } from './baseService';
import { isDir, isFile, toFileItem, toRecycledItems } from './itemRecords';

/** The recycle bin and the unfinished uploads. */
export function recycleRequests(service: BaseService) {
  return {
    fetchRecycleList({ loadParams }: { loadParams: LoadParams }) {
      return service.disk().fetchRecycleList({
        start: loadParams.start,
        count: loadParams.count,
        sort_field: loadParams.sortField,
        reverse_order: loadParams.sortReverse,
      });
    },

    /** Deletes them for ever. */
    removeRecycleDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      return service.disk().clearRecycleItem(toRecycledItems(fileNodes));
    },

    /** Without a destination the items go back to where they were. */
    restoreRecycleDirFile(options: {
      fileNodes: readonly FileNode[];
      batchId?: string;
      dstPPdirKey?: string;
      dstPdirKey?: string;
    }) {
      const batchId = options.batchId || '';
      return service.disk().restoreRecycleItem({
        dir_list: isDir(options.fileNodes).map((node) => ({
          recycle_dir_key: node.getId(),
          recycle_dir_name: node.getName(),
          team_info: node.getTeamInfo(),
          batch_id: batchId,
        })),
        file_list: isFile(options.fileNodes).map((node) => ({
          recycle_file_id: node.getId(),
          recycle_filename: node.getName(),
          team_info: node.getTeamInfo(),
          batch_id: batchId,
        })),
        dst_ppdir_key: options.dstPPdirKey || '',
        dst_pdir_key: options.dstPdirKey || '',
      });
    },

    /** What was deleted later than `latestRemoval`, a time that the bin's list tells, stays. */
    clearRecycle({ latestRemoval }: { latestRemoval?: number } = {}) {
      return service.send('DiskRecycleClear', { latest_dtime: latestRemoval });
    },

    deleteTempFileList({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      return service.send('DiskTempFileBatchDelete', {
        file_list: fileNodes.map(toFileItem),
      });
    },

    deleteAllTempFile() {
      return service.send('DiskDirFileBatchDeleteEx', {
        dir_list: true,
        file_list: true,
        delete_completely: true,
        del_recursive: true,
      });
    },
  };
}
