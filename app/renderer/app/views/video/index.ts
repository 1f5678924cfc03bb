/*
 * Importing this view also registers its store module, as 'video'.
 */
import { store } from '@core/store';
import { videoModule } from './videoModule';
import ZvVideo from './ZvVideo.vue';

store.registerModule('video', videoModule);

export default ZvVideo;
