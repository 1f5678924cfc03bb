/** The dialog or previewer that covers all others and the page; none when the page is free. */
export function topLayer(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].at(-1);
}
