import type { BrowserPage } from './browser';

/**
 * Has the browser ask before it closes a window of its own accord, for example because the window
 * manager wants it. The page objects to being unloaded (`watchWindow`), the browser asks what to do,
 * and the answer is no: the shell closes the window itself unless somebody prevents it.
 */
export function askBeforeClosing({ session, targetId }: BrowserPage, close: () => void): void {
  let isReloading = false;
  session.on<{ frameId: string }>('Page.frameStartedNavigating', ({ frameId }) => {
    if (frameId === targetId) isReloading = true;
  });
  session.on<{ frameId: string }>('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) isReloading = false;
  });
  session.on('Page.domContentEventFired', () => {
    isReloading = false;
    // Only a page that its user has touched may object.
    session.post('Runtime.evaluate', { expression: '0', userGesture: true });
  });
  session.on<{ type: string; frameId?: string }>('Page.javascriptDialogOpening', (dialog) => {
    if (dialog.type !== 'beforeunload') return;
    session.post('Page.handleJavaScriptDialog', { accept: isReloading });
    // A frame that objects to its own leaving says nothing of the window.
    const isOfFrame = dialog.frameId !== undefined && dialog.frameId !== targetId;
    if (isReloading || isOfFrame) return;
    // Until the page is through with the refusal, a reload would be refused along with it.
    session.send('Runtime.evaluate', { expression: '0' }).then(close, close);
  });
}
