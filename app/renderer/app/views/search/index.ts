import { mountAtPageEnd } from '@shared/ui';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { SAFEBOX, searchModule } from './searchModule';
import SearchPlaces from './SearchPlaces.vue';

store.registerModule('search', searchModule);
mountAtPageEnd(SearchPlaces, {});

emitter.on('safebox:closed', () => {
  if (store.state.search!.location === SAFEBOX) store.commit('search/reset');
});
