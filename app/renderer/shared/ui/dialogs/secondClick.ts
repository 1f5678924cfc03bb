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

/** The second half of a double click was meant for what the first has met, not for what that has brought there. */
function ignoreSecondClick(event: MouseEvent): void {
  if (event.type === 'click' && event.detail > 0) isStray = !isMeant(event);
  if (!isStray || event.detail === 0) return;
  event.stopPropagation();
  event.preventDefault();
}

/** The browser counts quick clicks at one place up to three, and then from one again. */
function goesOn({ detail, timeStamp, screenX, screenY }: MouseEvent): boolean {
  if (detail > 1 || latest?.detail !== 3) return detail > 1;
  const way = Math.hypot(screenX - latest.screenX, screenY - latest.screenY);
  return timeStamp - latest.timeStamp <= DOUBLE_CLICK_TIME && way <= 4;
}

function isMeant(event: MouseEvent): boolean {
  const { timeStamp: time, target } = event;
  if (!(target instanceof Element)) return true;
  const control = target.closest(CONTROLS) ?? target;
  const id = control.closest('[id]')?.id;
  const pause = latest && goesOn(event) ? time - latest.timeStamp : Infinity;
  latest = event;
  const isSecond = first && time - first.time <= DOUBLE_CLICK_TIME && pause * FASTER < first.pause;
  if (isSecond) return control === first!.control && id === first!.id && !control.matches(TOGGLES);
  first = { time, pause, control, id };
  return true;
}

for (const type of ['click', 'dblclick'] as const) {
  globalThis.addEventListener?.(type, ignoreSecondClick, true);
}
