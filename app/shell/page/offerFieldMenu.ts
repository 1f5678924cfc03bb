import type { MenuEntry, showMenu } from './showMenu';

/**
 * The menu of the text fields in the service's pages, framed or in a window of their own. Runs in a
 * script world of its own. `servedOrigin` is that of the program's pages, which lie right below the
 * service's name, or share its number.
 */
export function offerFieldMenu(
  show: typeof showMenu,
  servedOrigin: string,
  entries: MenuEntry[],
  font: string,
  binding: string,
): void {
  const isOwnPage = window === top && location.origin === servedOrigin;
  const { hostname } = new URL(servedOrigin);
  const isService = [hostname, hostname.replace(/^[^.]+\./, '')].includes(location.hostname);
  if (isOwnPage || !isService) return;
  const post = (window as unknown as Record<string, (text: string) => void>)[binding]!;
  addEventListener(
    'contextmenu',
    ({ isTrusted, target, clientX: x, clientY: y }) => {
      const field = (target as Element).closest('input, textarea');
      if (!isTrusted || !field || field.matches(':disabled, [type=checkbox], [type=radio]')) return;
      show(entries, { x, y }, font, (choice) => post(String(choice)));
    },
    true,
  );
}
