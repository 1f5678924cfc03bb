const DOUBLE_CLICK_TIME = 500;
/** What is clicked as a whole, though its inside may change. */
const CONTROLS = 'a, button, label, [role], [tabindex]';

/** The first click of a row of quick ones. */
let first: { time: number; control: Element } | undefined;

/** The second half of a double click was meant for what the first has met, not for what that has brought there. */
function ignoreSecondClick(event: MouseEvent): void {
  const { detail, timeStamp, target } = event;
  if (!(target instanceof Element)) return;
  const control = target.closest(CONTROLS) ?? target;
  if (detail === 1) first = { time: timeStamp, control };
  if (detail < 2 || !first || timeStamp - first.time > DOUBLE_CLICK_TIME) return;
  if (control === first.control) return;
  event.stopPropagation();
  event.preventDefault();
}

for (const type of ['click', 'dblclick'] as const) {
  globalThis.addEventListener?.(type, ignoreSecondClick, true);
}
