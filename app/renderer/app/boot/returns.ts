const PAUSE = 30_000;
const signs = ['pointermove', 'pointerdown', 'keydown', 'wheel'];

/**
 * Views catch up with other machines when the window gets the focus. Whoever has worked on one of those
 * comes back to a window that never lost it, so the first sign of them after a pause counts as well.
 */
export function tellReturns(): void {
  let last = Date.now();
  const notice = () => {
    const pause = Date.now() - last;
    last = Date.now();
    if (pause > PAUSE) window.dispatchEvent(new Event('focus'));
  };
  for (const sign of signs) window.addEventListener(sign, notice, { capture: true, passive: true });
}
