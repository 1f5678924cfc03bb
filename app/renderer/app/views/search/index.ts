import { mountAtPageEnd } from '@shared/ui';
import { store } from '@core/store';
import { searchModule } from './searchModule';
import SearchPlaces from './SearchPlaces.vue';

store.registerModule('search', searchModule);
mountAtPageEnd(SearchPlaces, {});
