import type { Directive, DirectiveBinding } from 'vue';
import { findScrollArea } from './findScrollArea';

/** Makes a directive that runs in the frame after every scroll of the element's scrolling area. */
export function onScroll<Value>(
  run: (area: HTMLElement, binding: DirectiveBinding<Value>) => void,
): Directive<HTMLElement, Value> {
  const stops = new WeakMap<HTMLElement, () => void>();
  return {
    mounted(element, binding) {
      const area = findScrollArea(element);
      if (!area) return;
      const follow = () => requestAnimationFrame(() => run(area, binding));
      area.addEventListener('scroll', follow, { passive: true });
      stops.set(element, () => area.removeEventListener('scroll', follow));
    },
    beforeUnmount(element) {
      stops.get(element)?.();
    },
  };
}
