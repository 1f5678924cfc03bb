const LAST_RELOAD_KEY = 'zyvo_last_reload';
const SHORTEST_INTERVAL = 10_000;

/**
 * Starts the window afresh on the drive. A reason that is still there after a reload would reload
 * for ever, so a second one within ten seconds is left out.
 */
export function reloadPage(): void {
  const last = Number(sessionStorage.getItem(LAST_RELOAD_KEY));
  if (Math.abs(Date.now() - last) < SHORTEST_INTERVAL) {
    console.warn('the page was reloaded a moment ago and is kept');
    return;
  }
  sessionStorage.setItem(LAST_RELOAD_KEY, String(Date.now()));
  window.location.hash = '#/disk';
  window.location.reload();
}
