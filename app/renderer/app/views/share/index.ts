import { store } from '@core/store';
import { shareModule } from './shareModule';
import ZvShareView from './ZvShareView.vue';

store.registerModule('share', shareModule);

export default ZvShareView;
