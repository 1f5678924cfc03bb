/** How far a hand at rest moves the pointer, in pixels. */
const AT_REST = 4;

/**
 * Whoever presses something leaves a text, which saves or checks it; a list that is sorted anew, or a message
 * that opens, may then move what is pressed from under the pointer before the button is let go. The browser
 * gives such a click to what holds both places. It belongs to what was pressed.
 */
export function guardClicks(): void {
  let press: MouseEvent | undefined;
  window.addEventListener('mousedown', (event) => (press = event), { capture: true });
  window.addEventListener('click', (click) => giveBack(click, press), { capture: true });
}

function giveBack(click: MouseEvent, press: MouseEvent | undefined): void {
  const { target, detail } = click;
  const pressed = press?.target as Element | undefined;
  const isByKeyboard = detail === 0;
  if (!pressed || isByKeyboard || target === pressed) return;
  const way = Math.hypot(click.clientX - press!.clientX, click.clientY - press!.clientY);
  if (way > AT_REST || !(target as Element).contains(pressed)) return;
  click.stopImmediatePropagation();
  click.preventDefault();
  pressed.dispatchEvent(new MouseEvent('click', click));
}
