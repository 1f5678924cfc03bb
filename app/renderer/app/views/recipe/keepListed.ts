import { onBeforeUnmount, watch } from 'vue';
import { emitter } from '@core/emitter';
import { useWindowStore } from '@core/store';
import type { ItemView } from './itemView';

/** An upload of many files tells of each; the list follows once they pause. */
const QUIET_TIME = 500;

/**
 * Lists a `flatView` whenever it comes into view without being up to date. While it is shown it
 * follows this window's changes.
 */
export function keepListed({ alias, activated }: Pick<ItemView, 'alias' | 'activated'>): void {
  const store = useWindowStore();
  const isShown = () => activated.value && store.getters['userInfo/loaded'];
  const load = () => store.view(alias).dispatch('loadFiles');
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function follow(): void {
    clearTimeout(waiting);
    waiting = setTimeout(() => isShown() && load(), QUIET_TIME);
  }

  watch(isShown, (shown) => shown && load(), { immediate: true });
  emitter.on('files:changed', follow);
  onBeforeUnmount(() => {
    clearTimeout(waiting);
    emitter.off('files:changed', follow);
  });
}
