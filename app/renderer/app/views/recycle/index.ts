/*
 * Adds the bin's module to the store on import, and exports its page.
 */
import { store } from '@core/store';
import { recycleModule } from './recycleModule';
import ZvRecyclePage from './ZvRecyclePage.vue';

store.registerModule('recycle', recycleModule);

export default ZvRecyclePage;
