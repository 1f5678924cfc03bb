/*
 * Importing this registers the 'audio' store module before the component is used.
 */
import { store } from '@core/store';
import { audioModule } from './audioModule';
import ZvAudio from './ZvAudio.vue';

store.registerModule('audio', audioModule);

export default ZvAudio;
