import { h, render, type App, type AppContext, type Component } from 'vue';
import { unasked } from '../../requests/asked';

let windowContext: AppContext | null = null;

/** Gives whatever is mounted at the page's end the window's store, directives and error handler. */
export const dialogsPlugin = {
  install(app: App): void {
    windowContext = app._context;
  },
};

/**
 * Puts a component at the end of the page, above everything mounted before it, and returns what
 * takes it away again. A property with a getter follows what that reads.
 */
export function mountAtPageEnd(
  component: Component,
  props: object,
  place = document.createElement('div'),
): () => void {
  document.body.append(place);
  const content = h(() => h(component, { ...props }));
  content.appContext = windowContext;
  // It shows by itself what it still waits for.
  unasked(() => render(content, place));
  return () => {
    render(null, place);
    place.remove();
  };
}
