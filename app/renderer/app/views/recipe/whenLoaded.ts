import { watch } from 'vue';

/** Runs at once when the user is loaded, and again each time the user becomes loaded. */
export function whenLoaded(isLoaded: () => boolean, run: () => void): void {
  watch(isLoaded, (loaded) => loaded && run(), { immediate: true });
}
