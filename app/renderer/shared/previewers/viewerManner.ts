import { onScopeDispose, shallowRef } from 'vue';

export const THUMBNAIL_WIDTH = 54;

/** In what the picture viewers of the main window and of the preview window differ. */
export interface ViewerManner {
  /** In percent. */
  largestScale: number;
  loadingRawText: string;
  /** The first thumbnail in view while the strip follows the picture at `index`. */
  firstInStrip: (index: number, slots: number) => number;
}

export function thumbnailSlots(windowWidth: number): number {
  return Math.max(1, Math.floor((windowWidth - 400) / THUMBNAIL_WIDTH));
}

export function useWindowSize() {
  const read = () => ({ width: innerWidth, height: innerHeight });
  const size = shallowRef(read());
  const follow = () => (size.value = read());
  addEventListener('resize', follow);
  onScopeDispose(() => removeEventListener('resize', follow));
  return size;
}
