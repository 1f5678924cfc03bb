import { store } from '@core/store';
import { recentModule } from './recentModule';
import ZvRecent from './ZvRecent.vue';

store.registerModule('recent', recentModule);

export default ZvRecent;
