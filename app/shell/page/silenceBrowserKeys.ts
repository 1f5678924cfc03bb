/**
 * Keeps the browser's own keys (new window, close, reload, print, developer tools …) from acting in
 * a program's window. The page may still use them. Runs in the page.
 */
export function silenceBrowserKeys(): void {
  if (window !== top) return;
  const withControl = ['n', 't', 'w', 'r', 'p', 'o', 's', 'u', 'h', 'j', 'd', 'g', 'l', 'k', 'e'];
  const alone = ['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12'];
  addEventListener('keydown', (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    const lower = key.toLowerCase();
    const isCommand =
      (ctrlKey || metaKey) &&
      !altKey &&
      (withControl.includes(lower) || (shiftKey && /^([a-y]|delete)$/.test(lower)));
    const isTravel = altKey && ['arrowleft', 'arrowright', 'home'].includes(lower);
    if (isCommand || isTravel || alone.includes(key)) event.preventDefault();
  });
}
