import { serviceAddress } from '@shared/base/serviceAddress';
import { emitter } from '@core/emitter';
import type { Place } from '@core/place';
import { store } from '@core/store';
import { zvToast } from '@shared/ui';

const TIME_TO_CREATE = 4000;

/** Opens the service's page that makes an online document in the open folder of the drive or a team. */
export function createDocument(type: 'mdoc' | 'mxls' | 'doc' | 'xls', place: Place): void {
  const { userInfo } = store.state;
  const { mod, team } = place;
  if (!team && store.getters['userInfo/spaceNotEnough']) return zvToast.error('存储空间已满');
  const folder = ['disk', 'teamFile'].includes(mod) ? place.folder : undefined;
  const query = new URLSearchParams({
    type,
    ppdirKey: folder ? folder.getPdirKey() : (userInfo.root_dir_key ?? ''),
    pdirKey: folder ? folder.getId() : (userInfo.main_dir_key ?? ''),
    ...(team && { teamId: String(team.getTeamUin()) }),
  });
  store.commit('control/goLink', serviceAddress(`/create?${query}`));

  setTimeout(() => {
    store.view(mod).dispatch('refresh');
    emitter.emit('files:changed', mod);
  }, TIME_TO_CREATE);
}
