/**
 * The dialog or previewer that covers all others and the page; none when the page is free. One that has just come by
 * itself lets everything through.
 */
export function topLayer(): HTMLElement | undefined {
  // An open date picker says the same of itself, and covers nothing.
  const layers = document.querySelectorAll<HTMLElement>('[aria-modal="true"]:not(.date-picker)');
  const covers = (layer: HTMLElement) =>
    !layer.closest('[inert]') && layer.checkVisibility({ visibilityProperty: true });
  return [...layers].findLast(covers);
}
