import { emitter } from './emitter';
import { store } from './store';

/** The service has put items into that folder of the drive; the views that show them follow. */
export function showArrivals(folderKey: string): void {
  const drive = store.view('disk');
  const folder = drive.rootFolder()?.getKid(folderKey, true);
  if (folder && folder !== drive.openFolder()) folder.setDirty(true);
  else drive.dispatch('refresh');
  emitter.emit('files:changed');
  store.commit('control/setRecentNeedUpdate', true);
  void store.dispatch('userInfo/loadSpaceFlowInfo');
}
