import type { ServiceRecord } from '@bridge';
import { namespace } from '@shared/base/console';
import { FileNode } from '@shared/model/fileNode';
import { Listing } from '@core/listing';
import { monitor } from '@shared/base/monitor';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { untypedStore as store } from '@core/store';
import { zvToast } from '@shared/ui';

const pageSize = 100;
const logger = namespace('disk');

/** Lists the open folder. */
export const diskListing = new Listing({
  request(folder, start) {
    logger.log('list', folder.getId(), 'from', start, 'at', Date.now());
    return diskServices('PERSON').fetchDirFileBatchList({
      dirKey: folder.getId(),
      loadParams: {
        start,
        ...store.state.disk.loadParams,
        count: start === 0 ? firstCount(folder) : pageSize,
        sortReverse: store.getters['disk/sortReverse'],
      },
    });
  },
  read(answer, folder) {
    const page: ServiceRecord = answer.dir_list[0];
    const files: ServiceRecord[] = page.file_list ?? [];
    const items: ServiceRecord[] = [...(page.dir_list ?? []), ...files];
    logger.log('listed', folder.getId(), 'finish_flag', page.finish_flag, 'at', Date.now());
    if (!folder.isInboxDir()) {
      folder.setInboxDir(files.find(({ ext_info }) => ext_info?.inbox_key)?.ext_info.inbox_key);
    }
    if (folder.isRoot()) reportFirstList();
    return {
      nodes: items.map((item) => new FileNode(item)),
      hidden: (page.hide_dir_count ?? 0) + (page.hide_file_count ?? 0),
      finished: Boolean(page.finish_flag),
    };
  },
  failed: ({ msg }) => zvToast.error(msg),
});

/** A folder that is listed again keeps its length, or the user would lose the place in it. */
function firstCount(folder: FileNode): number {
  return Math.min(Math.max(pageSize, folder.getKidCount()), 10 * pageSize);
}

/** The drive's first listing has come or failed: what came too early for it can go on. */
export const firstListing = createSignal();

function createSignal(): { settle: () => void; settled: Promise<void> } {
  let settle = () => {};
  const settled = new Promise<void>((resolve) => (settle = resolve));
  return { settle: () => settle(), settled };
}

/** A user who had to type a password first would spoil the measurement. */
function reportFirstList(): void {
  if (store.state.disk.firstloaded) return;
  store.commit('disk/setFirstLoaded', true);
  if (!store.state.userInfo.is_pwd_open) monitor.reportCurrentTime('listShowTime', true);
}
