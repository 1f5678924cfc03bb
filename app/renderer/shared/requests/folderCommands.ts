/*
 * Turns requests about folders, files, the recycle bin and unfinished uploads into calls of the
 * SDK's disk part or into commands sent with `send`. Nodes are first split into folders and files,
 * since the two kinds travel in separate lists with different fields. The only state held here
 * tells whether prefetched pages may still be used; `fetchDirFileBatchList` asks for it through
 * `takePrefetchedPage`. Reads that may answer twice return the SDK's own result instead of
 * awaiting it.
 */
import type { LoadParams, SdkReadbale, ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import type { FileNode } from '../model/fileNode';
import { AccountCommands } from './accountCommands';
import { isDir, isFile, toDirItem, toFileItem } from './itemRecords';
import { takePrefetched } from './prefetch';

/**
 * Both keys are plain strings, so the compiler does not notice when source and destination are
 * swapped.
 */
interface MoveOptions {
  fileNodes: readonly FileNode[];
  srcPdirKey: string;
  dstPdirKey: string;
}

/** Folders and files of the drive, its recycle bin and its unfinished uploads. */
export class FolderCommands extends AccountCommands {
  /**
   * Goes from false to true once and is never set back, so this object stops looking for
   * prefetched pages for good.
   */
  private listPrefetchOver = false;

  /** One page of a folder; may answer twice. */
  fetchDirFileList({ dirKey, loadParams }: { dirKey: string; loadParams: LoadParams }) {
    return bridge().sdk.disk.fetchDirFileList(dirKey, loadParams);
  }

  /** The folders in a folder; may answer twice. */
  fetchDirList({ dirKey }: { dirKey: string }) {
    return bridge().sdk.disk.fetchDirList(dirKey);
  }

  /**
   * One page of a folder, as the first entry of `dir_list`; may answer twice. The first request
   * after the start may be answered by the prefetch; any other one ends its use.
   */
  fetchDirFileBatchList(options: {
    dirKey: string;
    loadParams: LoadParams;
  }): SdkReadbale<ServiceRecord> {
    const { dirKey, loadParams } = options;
    const { start, count, sortField, sortReverse } = loadParams;
    // Every value that shapes the page is part of the key, so a page in another order is not taken
    // for this one. Folder 'ab' with start 0, count 50, sort field 1 and reverse order gives
    // 'ab05011'.
    const key = `${dirKey}${start}${count}${sortField}${sortReverse ? 1 : 0}`;
    const page = this.takePrefetchedPage(key);
    if (page) {
      console.log('fetchDirFileBatchList get the cachedData');
      return Promise.resolve(page);
    }
    // Returned as it is: making this method `async` would wrap it in a plain promise, which
    // settles once, and a second answer would be lost.
    return bridge().sdk.disk.fetchDirFileBatchList(dirKey, loadParams);
  }

  /** `items`: the folders from the top down to this one. */
  async fetchDirPath({ dirKey }: { dirKey: string }): Promise<ServiceRecord> {
    const path = await bridge().sdk.disk.fetchDirPath(dirKey);
    // Only a missing or empty path leads to the command below. When the SDK call itself fails, the
    // failure goes to the caller and the command is not tried.
    if (path?.items?.length) return path;
    return this.send('zyvoFileLibClient', 'LibDirPathGet', 26150, { dir_key: dirKey });
  }

  /** Answers the new folder's item. */
  createDir(options: {
    pdirKey?: string;
    ppdirKey?: string;
    dirName?: string;
    createType?: number;
    batchId?: string;
  }): Promise<ServiceRecord> {
    // Missing keys and names go out as empty strings, and a `createType` of 0 becomes 1 just as a
    // missing one does. `file_exist_option` is fixed at 2, the value `folderExistOption` gives
    // when `isNew` is not set.
    return bridge().sdk.disk.createDirReqRsp({
      pdir_key: options.pdirKey || '',
      ppdir_key: options.ppdirKey || '',
      dir_name: options.dirName || '',
      file_exist_option: 2,
      create_type: options.createType || 1,
      ext_info: { batch_id: options.batchId || '' },
    });
  }

  /**
   * Each node lands in exactly one of the two lists, in the order given. A list may be empty and
   * is passed all the same, since folders and files are told apart by position.
   */
  removeDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }): Promise<ServiceRecord> {
    return bridge().sdk.disk.deleteDirFile(
      isDir(fileNodes).map(toDirItem),
      isFile(fileNodes).map(toFileItem),
    );
  }

  /**
   * Folders come first, then files, then source and destination; the SDK call takes them by
   * position.
   */
  moveDirFile({ fileNodes, srcPdirKey, dstPdirKey }: MoveOptions): Promise<ServiceRecord> {
    return bridge().sdk.disk.moveDirFile(
      isDir(fileNodes).map(toDirItem),
      isFile(fileNodes).map(toFileItem),
      srcPdirKey,
      dstPdirKey,
    );
  }

  /**
   * Takes the same arguments in the same order as `moveDirFile`.
   */
  copyDirFile({ fileNodes, srcPdirKey, dstPdirKey }: MoveOptions): Promise<ServiceRecord> {
    return bridge().sdk.disk.copyDirFile(
      isDir(fileNodes).map(toDirItem),
      isFile(fileNodes).map(toFileItem),
      srcPdirKey,
      dstPdirKey,
    );
  }

  renameDir(options: {
    pdirKey: string;
    dirKey: string;
    srcDirName: string;
    dstDirName: string;
  }): Promise<ServiceRecord> {
    // The old and the new record share these keys and differ only in the name, which is how the
    // call tells what to change.
    const folder = { pdir_key: options.pdirKey, dir_key: options.dirKey };
    return bridge().sdk.disk.modifyDir(
      { ...folder, dir_name: options.srcDirName },
      { ...folder, dir_name: options.dstDirName },
    );
  }

  renameFile(options: {
    ppdirKey: string;
    pdirKey: string;
    fileId: string;
    srcFileName: string;
    dstFileName: string;
  }): Promise<ServiceRecord> {
    // A file's record also carries the key of the folder above its parent, which the one in
    // `renameDir` does without.
    const file = {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      file_id: options.fileId,
    };
    return bridge().sdk.disk.modifyFile(
      { ...file, filename: options.srcFileName },
      { ...file, filename: options.dstFileName },
    );
  }

  /** `dir_info_list` tells each folder's `total_file_size`, with all that lies below it. */
  fetchDirInfo(dirKeys: string[], allSub = true) {
    return this.send('zyvoFileLibClient', 'LibGetDirDetail', 26361, {
      dir_list: dirKeys,
      get_all: allSub,
    });
  }

  /**
   * Nodes are not sorted by kind here: a folder's id would go out as a `file_id`, so pass files
   * only.
   */
  fetchFileInfo(nodes: readonly FileNode[]) {
    return this.send('zyvoKeshdiskClient', 'DiskFileBatchQuery', 2206, {
      file_list: nodes.map((node) => ({ file_id: node.getId(), pdir_key: node.getPdirKey() })),
    });
  }

  /**
   * Only these four values of `loadParams` are sent; `localVersion`, for one, is not.
   */
  fetchRecycleList({ loadParams }: { loadParams: LoadParams }): Promise<ServiceRecord> {
    return bridge().sdk.disk.fetchRecycleList({
      start: loadParams.start,
      count: loadParams.count,
      sort_field: loadParams.sortField,
      reverse_order: loadParams.sortReverse,
    });
  }

  /** Deletes them for ever. */
  removeRecycleDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }): Promise<ServiceRecord> {
    // The items are built here because they carry `team_info` and no parent key, unlike those of
    // `toDirItem` and `toFileItem`.
    return bridge().sdk.disk.clearRecycleItem({
      dir_list: isDir(fileNodes).map((node) => ({
        dir_key: node.getId(),
        dir_name: node.getName(),
        team_info: node.getTeamInfo(),
      })),
      file_list: isFile(fileNodes).map((node) => ({
        file_id: node.getId(),
        filename: node.getName(),
        team_info: node.getTeamInfo(),
      })),
    });
  }

  /** Without a destination the items go back to where they were. */
  restoreRecycleDirFile(options: {
    fileNodes: readonly FileNode[];
    batchId?: string;
    dstPPdirKey?: string;
    dstPdirKey?: string;
  }): Promise<ServiceRecord> {
    // One batch id for the whole request, repeated on every item; it is empty when the caller
    // gives none.
    const batchId = options.batchId || '';
    return bridge().sdk.disk.restoreRecycleItem({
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
  }

  clearRecycle() {
    return this.send('zyvoKeshdiskClient', 'DiskRecycleClear', 2703);
  }

  /**
   * Every node is sent as a file, without the split by `isDir` that the drive's own calls make.
   */
  deleteTempFileList({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    return this.send('zyvoKeshdiskClient', 'DiskTempFileBatchDelete', 2508, {
      file_list: fileNodes.map(toFileItem),
    });
  }

  /**
   * Takes no nodes: `dir_list` and `file_list` are flags here and not lists, so the caller cannot
   * narrow what is deleted.
   */
  deleteAllTempFile() {
    return this.send('zyvoKeshdiskClient', 'DiskDirFileBatchDeleteEx', 2509, {
      dir_list: true,
      file_list: true,
      delete_completely: true,
      del_recursive: true,
    });
  }

  /**
   * A hit leaves the prefetch open for the next request. The first miss closes it, whether the key
   * is unknown, `getCanUse` says no or there is no preload service.
   */
  private takePrefetchedPage(key: string): ServiceRecord | undefined {
    if (this.listPrefetchOver) return undefined;
    const service = bridge().preloadService;
    const page = service?.getCanUse() ? takePrefetched<ServiceRecord>(key) : undefined;
    if (page) return page;
    this.listPrefetchOver = true;
    // Tells the preload side as well, as the flag above is known to this object only.
    service?.setCanUse(false);
    return undefined;
  }
}
