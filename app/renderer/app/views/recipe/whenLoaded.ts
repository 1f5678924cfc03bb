import { watch } from 'vue';
import { store } from '@core/store';

/**
 * Runs once the user is loaded and `isDue`, and again each time that this becomes true anew. Whoever signs
 * in again in place finds all as it was.
 */
export function whenLoaded(run: () => unknown, isDue = () => true): void {
  let wasLoaded = false;
  const mayRun = () => (wasLoaded ||= store.state.userInfo.loaded) && isDue();
  watch(mayRun, (may) => may && run(), { immediate: true });
}
