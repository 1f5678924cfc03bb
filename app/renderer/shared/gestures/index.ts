/**
 * What the user's hands do at this window. Every press, key and click is heard here first, and once; who wants to know
 * more of it than what their own element hears asks here, and needs no listener at the window and no timer.
 *
 * - `press.ts`: what is pressed, and what that leaves.
 * - `wish.ts`: what the user has asked for, as long as it takes.
 * - `writing.ts`: who may take the keyboard from whom.
 * - `clicks.ts`: whose click it is, and which is none.
 * - `keys.ts`: which keys reach nobody.
 * - `hold.ts`: what it drags or draws, until the button is let go.
 */
import { mayTakeClick, mayTakeDoubleClick } from './clicks';
import { followHold } from './hold';
import { isKept } from './keys';
import { followPress } from './press';
import { followAct } from './wish';
import { enterText, followKeyboard, leaveWindow } from './writing';

export { holds, isButtonDown, startHold } from './hold';
export { keepKeys } from './keys';
export { endPress, followPresses, latestPress, wasKeyLast } from './press';
export * from './wish';
export { isWriting, mayTakeKeyboard, startWriting, TEXTS } from './writing';

/** What reaches nobody counts for nothing here either. */
function hear(event: Event): void {
  if (!reachesNobody(event)) {
    for (const follow of [followPress, followKeyboard, followAct]) follow(event);
    return;
  }
  event.preventDefault();
  event.stopImmediatePropagation();
}

function reachesNobody(event: Event): boolean {
  if (event.type === 'keydown') return isKept(event as KeyboardEvent);
  if (event.type === 'click') return !mayTakeClick(event as MouseEvent);
  return event.type === 'dblclick' && !mayTakeDoubleClick(event as MouseEvent);
}

for (const type of ['mousedown', 'keydown', 'click', 'dblclick', 'contextmenu', 'drop']) {
  globalThis.addEventListener?.(type, hear, true);
}
for (const type of ['dragenter', 'dragleave', 'drop', 'mousemove', 'mouseup'] as const) {
  globalThis.addEventListener?.(type, followHold, true);
}
globalThis.addEventListener?.('focusin', enterText);
globalThis.addEventListener?.('blur', leaveWindow);
