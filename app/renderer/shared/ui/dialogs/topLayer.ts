/** The dialog or previewer that covers all others and the page; none when the page is free. */
export function topLayer(): HTMLElement | undefined {
  // An open date picker says the same of itself, and covers nothing.
  const layers = document.querySelectorAll<HTMLElement>('[aria-modal="true"]:not(.date-picker)');
  return [...layers].findLast((layer) => layer.checkVisibility({ visibilityProperty: true }));
}
