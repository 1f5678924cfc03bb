import type { DragStep } from '../x11/oddFiles';

/**
 * Plays a step of a drag that the browser must not see. Like one with very many files, it tells the page of
 * none. Runs in the page.
 */
export function passDrag(step: DragStep, x: number, y: number): void {
  const clientX = x - screenX - (outerWidth - innerWidth) / 2;
  const clientY = y - screenY - (outerHeight - innerHeight);
  const dataTransfer = new DataTransfer();
  const facts = { bubbles: true, cancelable: true, clientX, clientY, dataTransfer };
  document.elementFromPoint(clientX, clientY)?.dispatchEvent(new DragEvent(step, facts));
}
