const TICK_SECONDS = 3;
const MOST_SAMPLES = 10;
const HIGHEST_SPEED = 50 * 1024 * 1024;

/** Sums the milliseconds between each `start` and the next `stop`. */
export class Stopwatch {
  total = 0;
  private mark: number | undefined;

  start(): void {
    this.mark = performance.now();
  }
  stop(): void {
    if (this.mark !== undefined) this.total += Math.round(performance.now() - this.mark);
    this.mark = undefined;
  }
}

/** Tells the bytes a second of the last half minute, until the answered function is called. */
export function measureSpeed(processed: () => number, tell: (speed: number) => void): () => void {
  let reference = processed();
  let samples: number[] = [];
  const timer = setInterval(() => {
    const delta = processed() - reference;
    if (delta < 0) return;
    reference += delta;
    samples = [...samples, delta].slice(-MOST_SAMPLES);
    const average = samples.reduce((sum, each) => sum + each) / (TICK_SECONDS * samples.length);
    if (average >= 1 && average <= HIGHEST_SPEED) tell(average);
  }, TICK_SECONDS * 1000);
  return () => clearInterval(timer);
}
