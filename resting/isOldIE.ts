/** Whether the page is shown by an old browser, which alone has this object. */
export function isOldIE(): boolean {
  return 'ActiveXObject' in window;
}
