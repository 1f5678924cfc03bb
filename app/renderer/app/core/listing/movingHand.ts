/** A press follows within this time, or the eye has seen what has changed. */
const REST = 400;
const LONGEST_WAIT = 5000;
let movedAt = -Infinity;

/** The pointer goes over a list, or presses there. */
export function handMoves(): void {
  movedAt = performance.now();
}

/** Runs at once, or as soon as the hand rests, but doesn't wait for ever. */
export function whenHandRests(run: () => void, latest = performance.now() + LONGEST_WAIT): void {
  const rest = Math.min(movedAt + REST, latest) - performance.now();
  if (rest > 0) setTimeout(() => whenHandRests(run, latest), rest);
  else run();
}
