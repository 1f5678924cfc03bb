const DOUBLE_CLICK_TIME = 500;
/** A double click is faster than what went before it by this factor; in an even row each click is meant. */
const FASTER = 1.5;
/** What is clicked as a whole, though its inside may change. */
const CONTROLS = 'a, button, label, [role], [tabindex]';

interface FirstClick {
  time: number;
  /** Since the click before it, if that was quick enough for the browser to go on counting. */
  pause: number;
  control: Element;
  /** A list may draw another item in the same element. */
  id: string | undefined;
}

let first: FirstClick | undefined;
let latest = 0;
let isStray = false;

/** The second half of a double click was meant for what the first has met, not for what that has brought there. */
function ignoreSecondClick(event: MouseEvent): void {
  if (event.type === 'click' && event.detail > 0) isStray = !isMeant(event);
  if (!isStray || event.detail === 0) return;
  event.stopPropagation();
  event.preventDefault();
}

function isMeant({ detail, timeStamp: time, target }: MouseEvent): boolean {
  if (!(target instanceof Element)) return true;
  const control = target.closest(CONTROLS) ?? target;
  const id = control.closest('[id]')?.id;
  const pause = detail > 1 ? time - latest : Infinity;
  latest = time;
  const isSecond =
    detail > 1 && first && time - first.time <= DOUBLE_CLICK_TIME && pause * FASTER < first.pause;
  if (isSecond) return control === first!.control && id === first!.id;
  first = { time, pause, control, id };
  return true;
}

for (const type of ['click', 'dblclick'] as const) {
  globalThis.addEventListener?.(type, ignoreSecondClick, true);
}
