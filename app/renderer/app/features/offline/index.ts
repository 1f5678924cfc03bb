/** What the user goes through to have the service fetch a torrent or a link. */
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { start } from './offlineFlow';

/** Lists the downloads that the service has; what the user asked for until now is carried out. */
export function initOffline(): void {
  void store.dispatch('manager/loadOfflineTasks', true);
  emitter.on('offline:download', start);
}
