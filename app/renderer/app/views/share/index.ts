import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { shareModule } from './shareModule';
import ZvShareView from './ZvShareView.vue';

store.registerModule('share', shareModule);

emitter.on('files:hidden', () => void store.dispatch('share/refresh'));

export default ZvShareView;
