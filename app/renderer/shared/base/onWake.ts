const LOOK_EVERY = 1000;
const ASLEEP = 10_000;
/** Timers of a window that is out of sight run once a minute. */
const ASLEEP_UNSEEN = 90_000;

/** Calls back when the computer has slept: no event tells, but the clock has leapt between two looks at it. */
export function onWake(tell: () => void): () => void {
  let last = Date.now();
  const timer = setInterval(() => {
    const now = Date.now();
    if (Math.abs(now - last) > (document.hidden ? ASLEEP_UNSEEN : ASLEEP)) tell();
    last = now;
  }, LOOK_EVERY);
  return () => clearInterval(timer);
}
