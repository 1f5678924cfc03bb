/** A press follows within this time, or the eye has seen what has changed. */
const REST = 400;
let movedAt = -Infinity;

/** The pointer goes over a list, or presses there. */
export function handMoves(): void {
  movedAt = performance.now();
}

/** Runs at once, or as soon as the hand rests, at the latest at this time of the page's clock. */
export function whenHandRests(run: () => void, latest: number): void {
  const rest = Math.min(movedAt + REST, latest) - performance.now();
  if (rest > 0) setTimeout(() => whenHandRests(run, latest), rest);
  else run();
}
