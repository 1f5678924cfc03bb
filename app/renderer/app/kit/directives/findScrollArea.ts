/** The nearest element, from this one up, that scrolls its content vertically. */
export function findScrollArea(
  start: HTMLElement,
  overflows: string[] = ['auto', 'scroll'],
): HTMLElement | undefined {
  for (
    let element: HTMLElement | null = start;
    element && element !== document.body;
    element = element.parentElement
  ) {
    if (overflows.includes(getComputedStyle(element).overflowY)) return element;
  }
  return undefined;
}
