import { store } from '@core/store';
import { registerManager } from '@features/transfers';
import { initUpload } from '@features/upload';
import { resumeSaves } from '@operations/localEdit';
import ZvManager from './ZvManager.vue';

registerManager();
initUpload();
void store.dispatch('manager/loadCloudConfig');
void store.dispatch('manager/loadRecordList').then(resumeSaves);

export default ZvManager;
