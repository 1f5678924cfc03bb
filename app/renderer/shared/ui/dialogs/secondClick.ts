const DOUBLE_CLICK_TIME = 500;
/** What is clicked as a whole, though its inside may change. */
const CONTROLS = 'a, button, label, [role], [tabindex]';

/** What the first click of a row of quick ones could have met: all on the page but what lay below it. */
let first: { time: number; open: WeakSet<Element> } | undefined;

/** The second half of a double click was meant for what the first has met, not for what that has opened or left there. */
function ignoreSecondClick(event: MouseEvent): void {
  const { detail, timeStamp, target } = event;
  if (!(target instanceof Element)) return;
  if (detail === 1) first = { time: timeStamp, open: findOpen(event, target) };
  if (detail < 2 || !first || timeStamp - first.time > DOUBLE_CLICK_TIME) return;
  if (first.open.has(target.closest(CONTROLS) ?? target)) return;
  event.stopPropagation();
  event.preventDefault();
}

function findOpen({ clientX, clientY }: MouseEvent, target: Element): WeakSet<Element> {
  const open = new WeakSet(document.querySelectorAll('*'));
  for (const each of document.elementsFromPoint(clientX, clientY)) {
    if (!each.contains(target) && !target.contains(each)) open.delete(each);
  }
  return open;
}

for (const type of ['click', 'dblclick'] as const) {
  globalThis.addEventListener?.(type, ignoreSecondClick, true);
}
