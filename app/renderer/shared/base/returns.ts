const returns = ['focus', 'online'];
const PAUSE = 30_000;
const signs = ['pointermove', 'pointerdown', 'keydown', 'wheel', 'dragenter'];

/** Calls back when the user is back, or the network, or the service: others may have changed things. */
export function onReturn(tell: () => void): () => void {
  for (const name of returns) window.addEventListener(name, tell);
  return () => returns.forEach((name) => window.removeEventListener(name, tell));
}

/** The service gives again what it has not given for a while. */
export function tellServiceBack(): void {
  window.dispatchEvent(new Event('online'));
}

/**
 * Whoever has worked on another machine comes back to a window that never lost the focus, so the first
 * sign of them after a pause counts as well.
 */
export function tellReturns(): void {
  let last = Date.now();
  const notice = () => {
    const pause = Math.abs(Date.now() - last);
    last = Date.now();
    if (pause > PAUSE) window.dispatchEvent(new Event('focus'));
  };
  for (const sign of signs) window.addEventListener(sign, notice, { capture: true, passive: true });
}
