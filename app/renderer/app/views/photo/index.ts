/*
 * Registers the photo store module on import and hands out the view's component.
 */
import { store } from '@core/store';
import { photoModule } from './photoModule';
import ZvPhoto from './ZvPhoto.vue';

store.registerModule('photo', photoModule);

export default ZvPhoto;
