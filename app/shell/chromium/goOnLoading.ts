import type { BrowserPage } from './browser';

/**
 * Escape has the browser stop loading, also before a page can hear the key. The window would stay empty
 * then, and without a frame nothing on it would close it. The next Escape may stop the reload, too.
 */
export function goOnLoading({ session, targetId }: BrowserPage, reload: () => void): void {
  let isLoading = false;
  session.on<{ frame: { id: string } }>('Page.frameNavigated', ({ frame }) => {
    if (frame.id === targetId) isLoading = true;
  });
  session.on('Page.loadEventFired', () => (isLoading = false));
  session.on<{ frameId: string }>('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId && isLoading) reload();
  });
}
