import type { ComponentPublicInstance } from 'vue';
import { traverseVC } from './componentTree';
import { onScroll } from './onScroll';

/**
 * On every scroll, calls the function, if any, and sends `lazyload` to the component that holds the
 * element and to all below it. Pictures with `v-lazy-image` need neither.
 */
export const vLazyLoad = onScroll<(() => void) | undefined>((_area, { value, instance }) => {
  value?.();
  traverseVC(instance as ComponentPublicInstance, (component) => component.$emit('lazyload'));
});
