import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { recentModule } from './recentModule';
import ZvRecent from './ZvRecent.vue';

store.registerModule('recent', recentModule);

emitter.on('files:hidden', (_items, shownIn) => {
  if (shownIn !== 'recent') store.state.recent!.rootNode.removeAll();
});

export default ZvRecent;
