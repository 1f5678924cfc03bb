import type { LoadParams, SdkReadbale, ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import { SafeboxCommands } from './safeboxCommands';

/** A document group with the extensions that belong to it; group 0 is all documents. */
export interface SuffixGroup {
  groupId: number;
  suffixList?: string[];
}

/** An entry of a parsed torrent or link. */
export interface OfflineEntry {
  getOriData(): ServiceRecord;
}

const documents = 1;

/**
 * The requests of the drive and of the services around it. Every method answers at once with a
 * promise, or with a result that may come twice; failures are `SdkError` records, passed on as
 * they came.
 *
 * Here: the category libraries with their picture groups, and offline downloads.
 */
export class DiskService extends SafeboxCommands {
  /** One page of a library: 1 documents, 2 pictures, 3 music, 4 videos. May answer twice. */
  fetchLibNewPageList(options: {
    libId: number;
    suffixList?: SuffixGroup;
    groupId?: number;
    loadParams: LoadParams;
  }): SdkReadbale<ServiceRecord> {
    const { libId, suffixList: group, loadParams } = options;
    if (libId === documents && group?.groupId) {
      return this.sendLibrary('LibNewPageListGet', 26116, {
        lib_id: libId,
        local_version: loadParams.localVersion,
        count: loadParams.count,
        group_id: group.groupId,
        sort_type: loadParams.sortField,
        is_desc_order: loadParams.sortReverse,
      });
    }
    const groupId = group?.groupId || options.groupId || 0;
    return bridge().sdk.disk.fetchLibFileList(libId, groupId, group ?? {}, loadParams);
  }

  fetchLibPageList(options: {
    libId: number;
    groupId?: number;
    loadParams: LoadParams;
  }): SdkReadbale<ServiceRecord> {
    const { libId, groupId, loadParams } = options;
    return bridge().sdk.disk.fetchLibFileList(libId, groupId || 0, {}, loadParams);
  }

  fetchPhotoGroups() {
    return this.sendLibrary('LibGetPicGroup', 26121);
  }

  createPhotoGroup({ groupName }: { groupName: string }) {
    return this.sendLibrary('LibCreatePicGroup', 26122, { group_name: groupName });
  }

  renamePhotoGroup(options: { groupId: number; srcGroupName: string; dstGroupName: string }) {
    return this.sendLibrary('LibModPicGroup', 26123, {
      group_id: options.groupId,
      src_group_name: options.srcGroupName,
      dst_group_name: options.dstGroupName,
    });
  }

  deletePhotoGroup({ groupId, groupName }: { groupId: number; groupName: string }) {
    return this.sendLibrary('LibDeletePicGroup', 26124, {
      group_id: groupId,
      group_name: groupName,
    });
  }

  setPhotoGroupCover(options: { groupId: number; pdirKey: string; fileId: string }) {
    return this.sendLibrary('LibSetGroupCover', 26127, {
      group_id: options.groupId,
      pdir_key: options.pdirKey,
      file_id: options.fileId,
    });
  }

  movePhotoToGroup(options: { srcGroupId: number; dstGroupId: number; items: ServiceRecord[] }) {
    return this.sendLibrary('LibBatchMovePicToGroup', 26201, {
      src_group_id: options.srcGroupId,
      dst_group_id: options.dstGroupId,
      items: options.items,
    });
  }

  /** `torrentData`: the file's bytes as lower-case hexadecimal text. */
  addBtTorrentFile(options: { torrentName: string; torrentData: string }) {
    return this.sendOffline('OdAddBtTorrentFile', 28209, {
      torrent_name: options.torrentName,
      torrent_data: options.torrentData,
    });
  }

  addBtOfflineDownloadTask(options: {
    torrentHex: string;
    isDefaultDir: boolean;
    ppdirKey: string;
    pdirKey: string;
    dirName: string;
    fileNodes: readonly OfflineEntry[];
  }) {
    return this.sendOffline('OdAddBtTask', 28210, {
      torrent_hex: options.torrentHex,
      is_default_dir: options.isDefaultDir,
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      dir_name: options.dirName,
      file_list: options.fileNodes.map((entry) => entry.getOriData()),
    });
  }

  addUrlOffineDownloadTask({ url }: { url: string }) {
    return this.sendOffline('OdAddUrlTask', 28211, { url });
  }

  fetchOfflineDownloadList() {
    return this.sendOffline('OdGetTaskList', 28220);
  }

  deleteOfflineDownloadTask({ taskIds }: { taskIds: number[] }) {
    return this.sendOffline('OdDelTaskItem', 28221, { task_id: taskIds });
  }

  continueOfflineDownloadTask({ taskIds }: { taskIds: number[] }) {
    return this.sendOffline('OdContinueTask', 28230, { sub_task_list: taskIds });
  }

  private sendLibrary(name: string, cmd: number, data?: ServiceRecord) {
    return this.send('zyvoFileLibClient', name, cmd, data);
  }

  private sendOffline(name: string, cmd: number, data?: ServiceRecord) {
    return this.send('zyvoOdOfflineDownloadClient', name, cmd, data);
  }
}
