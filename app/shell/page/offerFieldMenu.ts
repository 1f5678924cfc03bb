/**
 * Tells where the user asks for the menu of a text field, in the service's frames. Runs in a script world of
 * its own. `servedOrigin` is that of the program's pages, which lie right below the service's name, or share
 * its number.
 */
export function offerFieldMenu(servedOrigin: string, binding: string): void {
  const { hostname } = new URL(servedOrigin);
  const isService = [hostname, hostname.replace(/^[^.]+\./, '')].includes(location.hostname);
  if (window === top || !isService) return;
  const post = (window as unknown as Record<string, (text: string) => void>)[binding]!;
  let left: HTMLElement | undefined;
  addEventListener(
    'contextmenu',
    ({ isTrusted, target, screenX: x, screenY: y }) => {
      const field = (target as Element).closest<HTMLElement>('input, textarea');
      if (!isTrusted || !field || field.matches(':disabled, [type=checkbox], [type=radio]')) return;
      left = field;
      post(JSON.stringify({ x, y }));
    },
    true,
  );
  // The menu takes the keyboard, and can give it back to the frame alone.
  addEventListener('focus', () => left?.focus());
  addEventListener('pointerdown', () => (left = undefined), true);
}
