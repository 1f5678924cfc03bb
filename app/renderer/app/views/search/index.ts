/*
 * Puts the search into the running app: its store module, its component at the page end, and
 * handlers that react to renamed items and a closed safebox.
 */
import { mountAtPageEnd } from '@shared/ui';
import { showsItems } from '@core/changes';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { SAFEBOX, searchModule } from './searchModule';
import SearchPlaces from './SearchPlaces.vue';

store.registerModule('search', searchModule);
mountAtPageEnd(SearchPlaces, {});

showsItems('search', {
  rename(item) {
    // One item can be a hit in several lists, so each list is asked.
    for (const list of Object.values(store.state.search!.hits)) {
      const hit = list.getKidFiles().find((each) => each.getId() === item.getId());
      hit?.setName(item.getName());
    }
  },
});

emitter.on('safebox:closed', () => {
  if (store.state.search!.location === SAFEBOX) store.commit('search/reset');
});
