import type { TorrentFile } from '@protocol';
import type { BaseService } from './baseService';

/** An entry of a parsed torrent or link. */
export interface OfflineEntry {
  getOriData(): TorrentFile;
}

/** Downloads that the service makes on its own side. */
export function offlineRequests(service: BaseService) {
  return {
    /** `torrentData`: the file's bytes as lower-case hexadecimal text. */
    addBtTorrentFile(options: { torrentName: string; torrentData: string }) {
      return service.send('OdAddBtTorrentFile', {
        torrent_name: options.torrentName,
        torrent_data: options.torrentData,
      });
    },

    addBtOfflineDownloadTask(options: {
      torrentHex: string;
      isDefaultDir: boolean;
      ppdirKey: string;
      pdirKey: string;
      dirName: string;
      fileNodes: readonly OfflineEntry[];
    }) {
      return service.send('OdAddBtTask', {
        torrent_hex: options.torrentHex,
        is_default_dir: options.isDefaultDir,
        ppdir_key: options.ppdirKey,
        pdir_key: options.pdirKey,
        dir_name: options.dirName,
        file_list: options.fileNodes.map((entry) => entry.getOriData()),
      });
    },

    addUrlOffineDownloadTask({ url }: { url: string }) {
      return service.send('OdAddUrlTask', { url });
    },

    fetchOfflineDownloadList() {
      return service.send('OdGetTaskList');
    },

    deleteOfflineDownloadTask({ taskIds }: { taskIds: string[] }) {
      return service.send('OdDelTaskItem', { task_id: taskIds });
    },

    continueOfflineDownloadTask({ taskIds }: { taskIds: string[] }) {
      return service.send('OdContinueTask', { sub_task_list: taskIds });
    },
  };
}
