import { serviceAddress } from '@shared/base/serviceAddress';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { zvToast } from '@shared/ui';

const TIME_TO_CREATE = 4000;

/** Opens the service's page that makes an online document in the open folder of the drive or a team. */
export function createDocument(type: 'mdoc' | 'mxls' | 'doc' | 'xls'): void {
  const { userInfo, nav, team } = store.state;
  const alias: string = nav.curModAlias;
  if (store.getters['userInfo/spaceNotEnough']) return zvToast.error('存储空间已满');
  const folder = ['disk', 'teamFile'].includes(alias) ? store.view(alias).openFolder() : undefined;
  const query = new URLSearchParams({
    type,
    ppdirKey: folder ? folder.getPdirKey() : (userInfo.root_dir_key ?? ''),
    pdirKey: folder ? folder.getId() : (userInfo.main_dir_key ?? ''),
    ...(alias === 'teamFile' && { teamId: String(team.curTeamNode?.getTeamUin()) }),
  });
  store.commit('control/goLink', serviceAddress(`/create?${query}`));

  setTimeout(() => {
    store.view(alias).dispatch('refresh');
    emitter.emit('files:changed', alias);
  }, TIME_TO_CREATE);
}
