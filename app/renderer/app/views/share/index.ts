/*
 * Registers the share module with the store and has the listed links forgotten after a change that
 * carries gone.
 */
import { showsItems } from '@core/changes';
import { store } from '@core/store';
import { shareModule } from './shareModule';
import ZvShareView from './ZvShareView.vue';

store.registerModule('share', shareModule);

// A link ends with what it shares.
showsItems('share', {
  lacks: ({ gone }) => Boolean(gone),
  forget: () => store.commit('share/forget'),
});

export default ZvShareView;
