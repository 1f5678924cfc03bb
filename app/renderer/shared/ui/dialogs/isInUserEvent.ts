import { askAgain } from '../../base/gate';
import { topLayer } from './topLayer';

declare global {
  // Missing in older browsers.
  var scheduler:
    | { postTask(task: () => void, options: { priority: 'user-blocking' }): Promise<void> }
    | undefined;
}

const userEvents = [
  'click',
  'dblclick',
  'contextmenu',
  'keydown',
  'pointerdown',
  'pointerup',
  'drop',
];
/** Where somebody may write. */
export const TEXTS =
  'textarea, [contenteditable]:not([contenteditable=false]), input:not([type=checkbox], [type=radio])';

/** The event that is being handled, or an answer that goes on with one. */
let turn: { isOfAnswer: boolean } | undefined;
let count = 0;
let typedIn: Element | undefined;
/** The text into which the user has put the keyboard, until they send it off. */
let entered: Element | undefined;
/** What comes now was asked for by an earlier click or key, in that dialog or on the page. */
let late: { layer: Element | undefined } | undefined;

/** Whether a click or key is being handled. After a wait, the user may be typing elsewhere. */
export function isInUserEvent(): boolean {
  return turn !== undefined;
}

/** Who has just opened a field is about to write in it. */
export function startWriting(field: Element): void {
  typedIn = entered = field;
}

/** Whether what comes now was asked for by a click or key, be it an earlier one. */
export function isWish(): boolean {
  return isInUserEvent() || late !== undefined;
}

/** Whether the user's last act was a key in a text, or has opened one, that still has the keyboard. */
export function isWriting(): boolean {
  return typedIn !== undefined && typedIn === document.activeElement;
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

/**
 * For what a dialog has to wait for, be it only its code: after this wait it still belongs to the click
 * or key that opens it, unless the user has done something else meanwhile.
 */
export async function inSameEvent<Result>(wait: Promise<Result>): Promise<Result> {
  const goOn = sameEvent();
  try {
    return await wait;
  } finally {
    goOn();
  }
}

/** Answers what begins the event of now again, for what is carried out late. */
export function sameEvent(): () => void {
  if (!isWish()) return () => {};
  const event = isInUserEvent() ? count : undefined;
  const layer = event === undefined ? late?.layer : topLayer();
  return () => {
    if (event === count) begin(true);
    else {
      late = { layer };
      setTimeout(() => (late = undefined));
    }
  };
}

/** The dialog in which the user has asked for what comes now, after `inSameEvent`. */
export function layerOfWish(): Element | undefined {
  return late?.layer;
}

/** For what comes late: answers whether the user has pressed anything since now. */
export function followUser(): () => boolean {
  const event = count;
  return () => event !== count;
}

/** For a key that is kept from doing anything: what was asked for before it comes as if there had been none. */
export function passOver(): void {
  count -= 1;
}

/** For an answer that no click or key has waited for: on a busy thread it may come before the turn's timer. */
export function endEvent(): void {
  if (!turn?.isOfAnswer) turn = undefined;
}

function begin(isOfAnswer = false): void {
  const own = (turn = { isOfAnswer });
  const end = () => {
    if (turn === own) turn = undefined;
    askAgain();
  };
  // On a busy page timers are due already, and what they bring comes by itself.
  if (globalThis.scheduler) void globalThis.scheduler.postTask(end, { priority: 'user-blocking' });
  else setTimeout(end);
}

function follow(event: Event): void {
  count += 1;
  typedIn = event.type === 'keydown' ? textOf(event) : undefined;
  if (event.type === 'keydown' || event.type === 'pointerdown') entered = textOf(event);
  begin();
}

function enter(event: Event): void {
  if (isInUserEvent()) entered = textOf(event);
}

/** Who has sent a line off waits for what comes of it. */
function textOf({ target, key, isComposing }: Partial<KeyboardEvent>): Element | undefined {
  const text = target instanceof Element ? target.closest(TEXTS) : null;
  return !text || (key === 'Enter' && !isComposing && text.matches('input')) ? undefined : text;
}

function leaveWindow(): void {
  typedIn = undefined;
  askAgain();
}

for (const type of userEvents) globalThis.addEventListener?.(type, follow, true);
globalThis.addEventListener?.('focusin', enter);
globalThis.addEventListener?.('blur', leaveWindow);
