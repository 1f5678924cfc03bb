import { onBeforeUnmount, watch } from 'vue';
import { emitter } from '@core/emitter';
import { useWindowStore } from '@core/store';
import type { ItemView } from './itemView';

/** An upload of many files tells of each; the list follows once they pause, and now and then before. */
const QUIET_TIME = 500;
const LONGEST_WAIT = 5000;

/**
 * Lists a `flatView` whenever it comes into view without being up to date. While it is shown it
 * follows this window's changes.
 */
export function keepListed({ alias, activated }: Pick<ItemView, 'alias' | 'activated'>): void {
  const store = useWindowStore();
  const isShown = () => activated.value && store.getters['userInfo/loaded'];
  const load = () => store.view(alias).dispatch('loadFiles');
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let latest: number | undefined;

  function follow(): void {
    clearTimeout(waiting);
    const now = performance.now();
    latest ??= now + LONGEST_WAIT;
    waiting = setTimeout(list, Math.min(QUIET_TIME, latest - now));
  }

  function list(): void {
    latest = undefined;
    if (!isShown()) return;
    if (store.getters[`${alias}/comesAnew`]) follow();
    else void load();
  }

  watch(isShown, (shown) => shown && load(), { immediate: true });
  emitter.on('files:changed', follow);
  onBeforeUnmount(() => {
    clearTimeout(waiting);
    emitter.off('files:changed', follow);
  });
}
