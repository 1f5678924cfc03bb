/**
 * What the user's hands do at this window. It is heard here first, and once.
 *
 * - `clicks.ts`: whose click it is, and which is none.
 */
import { mayTakeClick, mayTakeDoubleClick } from './clicks';
import { followPress, isHeldEnter } from './press';

function hear(event: Event): void {
  if (!isForNobody(event)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

function isForNobody(event: Event): boolean {
  if (event instanceof KeyboardEvent) return isHeldEnter(event);
  if (event.type === 'mousedown') followPress(event as MouseEvent);
  if (event.type === 'click') return !mayTakeClick(event as MouseEvent);
  return event.type === 'dblclick' && !mayTakeDoubleClick(event as MouseEvent);
}

for (const type of ['mousedown', 'keydown', 'click', 'dblclick']) {
  globalThis.addEventListener?.(type, hear, true);
}
