import { offerFieldMenu } from '../page/offerFieldMenu';
import { callInPage } from '../page/pageScript';
import type { BrowserPage } from './browser';

const WORLD = 'fields';
const BINDING = 'offerFieldMenu';

interface Place {
  x: number;
  y: number;
}

/**
 * Text fields in the service's frames have the menu of all others. `show` draws it into the program's own
 * page around them, where no frame can reach it.
 */
export function frameFieldMenu(
  { session }: BrowserPage,
  servedOrigin: string,
  show: (place: Place) => void,
): void {
  session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== BINDING) return;
    const expression = callInPage(placeInWindow, payload);
    void session
      .send<{ result: { value?: Place } }>('Runtime.evaluate', { expression, returnByValue: true })
      .then(({ result }) => result.value && show(result.value))
      .catch(() => {});
  });
  session.post('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  session.post('Page.addScriptToEvaluateOnNewDocument', {
    worldName: WORLD,
    source: callInPage(offerFieldMenu, JSON.stringify(servedOrigin), JSON.stringify(BINDING)),
  });
}

/** From a place on the screen. Runs in the page, which then knows to whom the menu returns the keyboard. */
function placeInWindow(at: Place): Place | undefined {
  const x = at.x - screenX - (outerWidth - innerWidth) / 2;
  const y = at.y - screenY - (outerHeight - innerHeight);
  const frame = document.elementFromPoint(x, y);
  if (!(frame instanceof HTMLIFrameElement)) return undefined;
  frame.focus();
  return { x, y };
}
