const lastReloadKey = 'zyvo_last_reload';
const shortestInterval = 10_000;

/**
 * Starts the window afresh on the drive. A reason that is still there after a reload would reload
 * for ever, so a second one within ten seconds is left out.
 */
export function reloadPage(): void {
  const last = Number(sessionStorage.getItem(lastReloadKey));
  if (Date.now() - last < shortestInterval) {
    console.warn('the page was reloaded a moment ago and is kept');
    return;
  }
  sessionStorage.setItem(lastReloadKey, String(Date.now()));
  window.location.hash = '#/disk';
  window.location.reload();
}
