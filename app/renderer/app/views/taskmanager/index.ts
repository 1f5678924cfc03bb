/*
 * Importing this page registers the manager, starts uploads and offline tasks, and loads the
 * stored records before it exports the component.
 */
import { store } from '@core/store';
import { initOffline } from '@features/offline';
import { registerManager } from '@features/transfers';
import { initUpload } from '@features/upload';
import { resumeSaves } from '@operations/localEdit';
import ZvManager from './ZvManager.vue';

registerManager();
initUpload();
initOffline();
void store.dispatch('manager/loadCloudConfig');
// Saves resume after the records are there, and not if loading them fails.
void store.dispatch('manager/loadRecordList').then(resumeSaves);

export default ZvManager;
