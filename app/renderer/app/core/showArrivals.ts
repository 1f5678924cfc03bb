import { emitter } from './emitter';
import { store } from './store';

/** The service has put items into that folder of the drive; the views that show them follow. */
export function showArrivals(folderKey: string): void {
  const drive = store.view('disk');
  if (drive.rootFolder()?.getKid(folderKey, true)) drive.dispatch('moveToDir', folderKey);
  else drive.dispatch('refresh');
  emitter.emit('files:changed');
  store.commit('control/setRecentNeedUpdate', true);
  void store.dispatch('userInfo/loadSpaceFlowInfo');
}
