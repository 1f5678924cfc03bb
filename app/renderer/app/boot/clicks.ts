import { TEXTS } from '@shared/ui';

/** How far a hand at rest moves the pointer, in pixels. */
const AT_REST = 4;

/** A key that is held down presses a button once. */
function pressOnce(event: KeyboardEvent): void {
  const isButton = event.target instanceof HTMLButtonElement;
  if (event.repeat && event.key === 'Enter' && isButton) event.preventDefault();
}

/**
 * Whoever presses something leaves a text, which saves or checks it; a list that is sorted anew, or a message
 * that opens, may then move what is pressed from under the pointer before the button is let go. The browser
 * gives such a click to what holds both places. It belongs to what was pressed.
 */
export function guardClicks(): void {
  let press: MouseEvent | undefined;
  window.addEventListener('mousedown', (event) => (press = event), { capture: true });
  window.addEventListener('click', (click) => giveBack(click, press), { capture: true });
  window.addEventListener('keydown', pressOnce, { capture: true });
}

function giveBack(click: MouseEvent, press: MouseEvent | undefined): void {
  const target = click.target as Element;
  const pressed = press?.target as Element | undefined;
  const isByKeyboard = click.detail === 0;
  if (!pressed || isByKeyboard || target === pressed || !target.contains(pressed)) return;
  const isAtRest =
    Math.hypot(click.clientX - press!.clientX, click.clientY - press!.clientY) <= AT_REST;
  // Who selects a text may go beyond its edge, and means nothing that lies around it.
  const isSelecting = !isAtRest && pressed.closest(TEXTS) !== null && !target.closest(TEXTS);
  if (!isAtRest && !isSelecting) return;
  click.stopImmediatePropagation();
  click.preventDefault();
  if (isAtRest) pressed.dispatchEvent(new MouseEvent('click', click));
}
