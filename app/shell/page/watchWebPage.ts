import type { PageNote } from './desktop';

/**
 * Tells the shell where a page of the web wants to go when that is no web address, and keeps it
 * from going there. Runs in a script world of its own, which the page can't touch.
 */
export function watchWebPage(binding: string): void {
  if (window !== top) return;
  const post = (window as unknown as Record<string, (text: string) => void>)[binding]!;
  const note = (content: PageNote): void => post(JSON.stringify(content));

  const navigation = (window as unknown as { navigation: EventTarget }).navigation;
  navigation.addEventListener('navigate', (event) => {
    const address = (event as Event & { destination: { url: string } }).destination.url;
    if (/^(https?|about|blob|data):/.test(address)) return;
    event.preventDefault();
    note({ kind: 'leave', address, from: origin });
  });
  addEventListener('click', (event) => {
    const link = (event.target as Element).closest?.('a[href]') as HTMLAnchorElement | null;
    const staysHere = !link?.target || /^_(self|top|parent)$/.test(link.target);
    if (!link || event.defaultPrevented || (staysHere && !event.ctrlKey && !event.shiftKey)) return;
    event.preventDefault();
    note({ kind: 'open', address: link.href, frameName: link.target });
  });
  addEventListener('contextmenu', (event) => event.preventDefault(), true);
  addEventListener('shell:close', () => note({ kind: 'close' }));
}

/** In the page's own world: it opens no windows, and may close its own. */
export function limitWebPage(): void {
  if (window !== top) return;
  window.open = () => null;
  window.close = () => void dispatchEvent(new Event('shell:close'));
}
