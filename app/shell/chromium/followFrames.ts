import { callInPage } from '../page/pageScript';
import { watchFrame } from '../page/watchFrame';
import type { BrowserPage } from './browser';

const WORLD = 'frames';
const BINDING = 'openElsewhere';

/** What a page that isn't the program's own may do beyond itself: one thing for each press of the user. */
export class Presses {
  private isThere = false;

  add(): void {
    this.isThere = true;
  }

  take(): boolean {
    const { isThere } = this;
    this.isThere = false;
    return isThere;
  }
}

/**
 * A frame gets no window and saves no file. Where its links, popups and downloads lead is told to
 * `open` instead, if the user has pressed something for it.
 */
export function followFrames(
  { session }: BrowserPage,
  hasOwnTop: boolean,
  presses: Presses,
  open: (address: string) => void,
): void {
  const openOnce = (address: string): void => {
    if (presses.take()) open(address);
  };
  session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== BINDING) return;
    if (payload) openOnce(payload);
    else presses.add();
  });
  session.on<{ url: string; userGesture: boolean }>('Page.windowOpen', ({ url, userGesture }) => {
    if (userGesture) openOnce(url);
  });
  session.on<{ url: string }>('Page.downloadWillBegin', ({ url }) => openOnce(url));
  session.post('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  session.post('Page.addScriptToEvaluateOnNewDocument', {
    worldName: WORLD,
    source: callInPage(watchFrame, JSON.stringify(BINDING), String(hasOwnTop)),
  });
}
