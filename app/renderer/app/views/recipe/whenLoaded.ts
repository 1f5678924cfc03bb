import { watch } from 'vue';
import { store } from '@core/store';

/** Runs once the user is loaded and `isDue`, and again each time that becomes true anew. */
export function whenLoaded(run: () => unknown, isDue = () => true): void {
  const mayRun = () => store.state.userInfo.loaded && isDue();
  watch(mayRun, (may) => may && run(), { immediate: true });
}
