import type { Directive } from 'vue';
import { findScrollArea } from './findScrollArea';

const distance = 300;
const stops = new WeakMap<HTMLElement, () => void>();

/** Calls the function on every scroll that leaves less than 300 px below the visible part. */
export const vScrollBottom: Directive<HTMLElement, () => void> = {
  mounted(element, { value }) {
    const area = findScrollArea(element);
    if (!area) return;
    const follow = () =>
      requestAnimationFrame(() => {
        if (area.clientHeight + area.scrollTop > area.scrollHeight - distance) value();
      });
    area.addEventListener('scroll', follow, { passive: true });
    stops.set(element, () => area.removeEventListener('scroll', follow));
  },
  beforeUnmount(element) {
    stops.get(element)?.();
  },
};
