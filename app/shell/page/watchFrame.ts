/**
 * Tells when the user presses something in a page that isn't the program's own, by an empty text, and hands
 * over the links of a frame that lead out of it: to a new window, the top or another site. Runs in a script
 * world of its own, which the page can't touch.
 */
export function watchFrame(binding: string, hasOwnTop: boolean): void {
  const isTop = window === top;
  if (isTop && hasOwnTop) return;
  const post = (window as unknown as Record<string, (text: string) => void>)[binding]!;
  const tellPress = ({ isTrusted, button }: MouseEvent): void => {
    if (isTrusted && button < 2) post('');
  };
  // Before the page can keep them to itself.
  addEventListener('click', tellPress, true);
  addEventListener('auxclick', tellPress, true);
  if (isTop) return;

  const handOver = (event: MouseEvent): void => {
    const link = (event.target as Element).closest?.<HTMLAnchorElement>('a[href]');
    if (!link || !event.isTrusted || event.defaultPrevented || event.button > 1) return;
    if (/^(javascript|blob|data):$/.test(link.protocol)) return;
    // The browser would refuse it, and show that in the frame's place.
    if (!/^https?:$/.test(link.protocol)) return event.preventDefault();
    const wantsWindow = event.ctrlKey || event.shiftKey || event.button === 1;
    const staysHere = link.origin === location.origin && /^(_self)?$/.test(link.target);
    if (staysHere && !wantsWindow) return;
    event.preventDefault();
    post(link.href);
  };
  addEventListener('click', handOver);
  addEventListener('auxclick', handOver);
  addEventListener('contextmenu', (event) => event.preventDefault(), true);
}
