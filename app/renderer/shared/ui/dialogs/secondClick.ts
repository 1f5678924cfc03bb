const DOUBLE_CLICK_TIME = 500;
/** What is clicked as a whole, though its inside may change. */
const CONTROLS = 'a, button, label, [role], [tabindex]';

/** What the first click of a row of quick ones has found on the page. */
let first: { time: number; found: WeakSet<Element> } | undefined;

/** The second half of a double click was meant for what the first has met, not for what that has opened there. */
function ignoreSecondClick(event: MouseEvent): void {
  const { detail, timeStamp, target } = event;
  if (detail < 2) {
    first = { time: timeStamp, found: new WeakSet(document.querySelectorAll('*')) };
    return;
  }
  if (!first || timeStamp - first.time > DOUBLE_CLICK_TIME || !(target instanceof Element)) return;
  if (first.found.has(target.closest(CONTROLS) ?? target)) return;
  event.stopPropagation();
  event.preventDefault();
}

globalThis.addEventListener?.('click', ignoreSecondClick, true);
