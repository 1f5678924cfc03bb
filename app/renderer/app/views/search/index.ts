import { mountAtPageEnd } from '@shared/ui';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { SAFEBOX, searchModule } from './searchModule';
import SearchPlaces from './SearchPlaces.vue';

store.registerModule('search', searchModule);
mountAtPageEnd(SearchPlaces, {});

emitter.on('files:hidden', (items) => {
  const { keyword, location } = store.state.search!;
  const hasMore = keyword && location !== SAFEBOX && items.some((item) => item.isDir());
  if (hasMore) void store.dispatch('search/doSearch', keyword);
});

emitter.on('safebox:closed', () => {
  if (store.state.search!.location === SAFEBOX) store.commit('search/reset');
});
