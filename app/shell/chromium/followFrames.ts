import { callInPage } from '../page/pageScript';
import { watchFrame } from '../page/watchFrame';
import type { BrowserPage } from './browser';

const WORLD = 'frames';
const BINDING = 'openElsewhere';

/**
 * A frame gets no window and saves no file. Where its links, popups and downloads lead is told to
 * `open` instead.
 */
export function followFrames({ session }: BrowserPage, open: (address: string) => void): void {
  session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) open(payload);
  });
  session.on<{ url: string; userGesture: boolean }>('Page.windowOpen', ({ url, userGesture }) => {
    if (userGesture) open(url);
  });
  session.on<{ url: string }>('Page.downloadWillBegin', ({ url }) => open(url));
  session.post('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  session.post('Page.addScriptToEvaluateOnNewDocument', {
    worldName: WORLD,
    source: callInPage(watchFrame, JSON.stringify(BINDING)),
  });
}
