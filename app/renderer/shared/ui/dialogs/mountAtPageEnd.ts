import { createApp, type Component } from 'vue';

/**
 * Puts a component at the end of the page, above everything mounted before it, and returns what
 * takes it away again.
 */
export function mountAtPageEnd(component: Component, props: Record<string, unknown>): () => void {
  const place = document.createElement('div');
  document.body.append(place);
  const application = createApp(component, props);
  application.mount(place);
  return () => {
    application.unmount();
    place.remove();
  };
}
