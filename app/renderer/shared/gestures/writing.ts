import { askAgain } from '../base/gate';
import { topLayer } from '../ui/dialogs/topLayer';
import { isInUserEvent } from './wish';

/** Where somebody may write. */
export const TEXTS =
  'textarea, [contenteditable]:not([contenteditable=false]), input:not([type=checkbox], [type=radio])';

let typedIn: Element | undefined;
/** The text into which the user has put the keyboard, until they send it off. */
let entered: Element | undefined;

/** Whether the user's last act was a key in a text, or has opened one, that still has the keyboard. */
export function isWriting(): boolean {
  return typedIn !== undefined && typedIn === document.activeElement;
}

/** Who has just opened a field is about to write in it. */
export function startWriting(field: Element): void {
  typedIn = entered = field;
}

/** What comes late takes the keyboard from nobody who has gone on to another text, or to a dialog over it. */
export function mayTakeKeyboard(field: Element): boolean {
  const layer = topLayer();
  const isCovered = (each: Element | null) => layer !== undefined && !layer.contains(each);
  const holder = document.activeElement;
  // A key in a text asks for nothing, though something may come at that moment.
  const isAskedFor = isInUserEvent() && !isWriting();
  return !isCovered(field) && (isAskedFor || isCovered(holder) || holder !== entered);
}

export function followKeyboard(event: Event): void {
  const isPress = event.type === 'mousedown';
  // Who has opened a text by a double click stays in it.
  if (isPress && (event as MouseEvent).detail > 1 && isWriting()) event.preventDefault();
  typedIn = event.type === 'keydown' ? textOf(event) : undefined;
  if (isPress || event.type === 'keydown') entered = textOf(event);
}

export function enterText(event: Event): void {
  if (isInUserEvent()) entered = textOf(event);
}

export function leaveWindow(): void {
  typedIn = undefined;
  askAgain();
}

/** Who has sent a line off waits for what comes of it. */
function textOf({ target, key, isComposing }: Partial<KeyboardEvent>): Element | undefined {
  const text = target instanceof Element ? target.closest(TEXTS) : null;
  return !text || (key === 'Enter' && !isComposing && text.matches('input')) ? undefined : text;
}
