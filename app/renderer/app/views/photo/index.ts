import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { photoModule } from './photoModule';
import ZvPhoto from './ZvPhoto.vue';

store.registerModule('photo', photoModule);

emitter.on('files:hidden', () => store.commit('photo/forgetCovers'));

export default ZvPhoto;
