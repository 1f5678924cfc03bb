/*
 * Importing this view also registers its store module, as 'time'.
 */
import { store } from '@core/store';
import { timeModule } from './timeModule';
import ZvTime from './ZvTime.vue';

store.registerModule('time', timeModule);

export default ZvTime;
