import type { Directive } from 'vue';
import { findScrollArea } from './findScrollArea';

const observers = new WeakMap<HTMLElement, IntersectionObserver>();

/**
 * Loads a picture once it comes within 300 px of the visible part of its scrolling area; with the
 * argument `background` as the element's background. The attribute `data-lazy-image` tells the
 * state: empty while waiting, then "loading", "true" or "fail".
 */
export const vLazyImage: Directive<HTMLElement, { url: string }> = {
  mounted(element, { value, arg }) {
    element.dataset.lazyImage = '';
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        observer.disconnect();
        load(element, value.url, arg === 'background');
      },
      { root: findScrollArea(element) ?? null, rootMargin: '300px 0px' },
    );
    observer.observe(element);
    observers.set(element, observer);
  },
  beforeUnmount(element) {
    observers.get(element)?.disconnect();
  },
};

function load(element: HTMLElement, url: string, asBackground: boolean): void {
  if (!url) return;
  element.dataset.lazyImage = 'loading';
  const image = new Image();
  image.onload = () => {
    if (asBackground) element.style.backgroundImage = `url(${JSON.stringify(url)})`;
    else element.setAttribute('src', url);
    element.classList.add('is-loaded');
    element.dataset.lazyImage = 'true';
  };
  image.onerror = () => (element.dataset.lazyImage = 'fail');
  image.src = url;
}
