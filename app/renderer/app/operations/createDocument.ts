import type { FileNode } from '@shared/model/fileNode';
import { serviceAddress } from '@shared/base/serviceAddress';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { zvToast } from '@shared/ui';

const TIME_TO_CREATE = 4000;

/** Opens the service's page that makes an online document in the open folder of the drive. */
export function createDocument(type: 'mdoc' | 'mxls' | 'doc' | 'xls'): void {
  const { userInfo, nav, disk } = store.state;
  if (store.getters['userInfo/spaceNotEnough']) return zvToast.error('存储空间已满');
  const folder: FileNode | null = nav.curModAlias === 'disk' ? (disk?.curNode ?? null) : null;
  const query = new URLSearchParams({
    type,
    ppdirKey: folder ? folder.getPdirKey() : (userInfo.root_dir_key ?? ''),
    pdirKey: folder ? folder.getId() : (userInfo.main_dir_key ?? ''),
  });
  store.commit('control/goLink', serviceAddress(`/create?${query}`));

  const alias: string = nav.curModAlias;
  setTimeout(() => {
    store.view(alias).dispatch('refresh');
    emitter.emit('files:changed', alias);
  }, TIME_TO_CREATE);
}
