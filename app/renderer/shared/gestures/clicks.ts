import { TEXTS } from './writing';
import { latestPress } from './press';

/** How far a hand at rest moves the pointer, in pixels. */
const AT_REST = 4;
const DOUBLE_CLICK_TIME = 500;
/** A double click is faster than what went before it by this factor; in an even row each click is meant. */
const FASTER = 1.5;
/** What is clicked as a whole, though its inside may change. */
const CONTROLS = 'a, button, label, [role], [tabindex]';
/** They undo at the second click what the first has done: a menu would go as it comes. */
const TOGGLES = '[aria-expanded], [aria-pressed]';

interface FirstClick {
  time: number;
  /** Since the click before it, if that was quick enough for the browser to go on counting. */
  pause: number;
  control: Element;
  /** A list may draw another item in the same element. */
  id: string | undefined;
}

let first: FirstClick | undefined;
let latest: MouseEvent | undefined;
let isStray = false;
let givenBack: MouseEvent | undefined;

/** Whether what the browser gives a click to may take it. One of the keyboard, or of a program, is never in doubt. */
export function mayTakeClick(click: MouseEvent): boolean {
  if (click.detail === 0 || click === givenBack) return true;
  const target = targetOf(click);
  isStray = !target || !isMeant(click, target);
  if (isStray || target === click.target) return !isStray;
  givenBack = new MouseEvent('click', click);
  target!.dispatchEvent(givenBack);
  return false;
}

/** The browser tells of a double click also when its second half was none. */
export function mayTakeDoubleClick({ detail }: MouseEvent): boolean {
  return detail === 0 || !isStray;
}

/**
 * Whoever presses something leaves a text, which saves or checks it; a list that is sorted anew, or a message
 * that opens, may then move what is pressed from under the pointer before the button is let go. The browser
 * gives such a click to what holds both places. It belongs to what was pressed.
 */
function targetOf(click: MouseEvent): Element | undefined {
  const target = click.target as Element;
  const { event: press, isOver } = latestPress() ?? {};
  if (isOver) return undefined;
  const pressed = press?.target as Element | undefined;
  if (!pressed || target === pressed || !target.contains(pressed)) return target;
  const way = Math.hypot(click.clientX - press!.clientX, click.clientY - press!.clientY);
  if (way <= AT_REST) return pressed;
  // Who selects a text may go beyond its edge, and means nothing that lies around it.
  return pressed.closest(TEXTS) && !target.closest(TEXTS) ? undefined : target;
}

/** The second half of a double click was meant for what the first has met, not for what that has brought there. */
function isMeant(click: MouseEvent, target: Element): boolean {
  const { timeStamp: time } = click;
  const control = target.closest(CONTROLS) ?? target;
  const id = control.closest('[id]')?.id;
  const pause = latest && goesOn(click) ? time - latest.timeStamp : Infinity;
  latest = click;
  const isSecond = first && time - first.time <= DOUBLE_CLICK_TIME && pause * FASTER < first.pause;
  if (isSecond) return control === first!.control && id === first!.id && !control.matches(TOGGLES);
  first = { time, pause, control, id };
  return true;
}

/** The browser counts quick clicks at one place up to three, and then from one again. */
function goesOn({ detail, timeStamp, screenX, screenY }: MouseEvent): boolean {
  if (detail > 1 || latest?.detail !== 3) return detail > 1;
  const way = Math.hypot(screenX - latest.screenX, screenY - latest.screenY);
  return timeStamp - latest.timeStamp <= DOUBLE_CLICK_TIME && way <= 4;
}
