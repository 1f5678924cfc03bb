import { store } from '@core/store';

/** Lists anew what the calling view shows. A search keeps its hits until the next one. */
export function refreshView(mod: string | undefined): void {
  if (mod !== 'search') store.view(mod).dispatch('refresh');
}
