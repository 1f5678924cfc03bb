/**
 * Adds up bytes and, at each reading, divides their growth since the oldest sample kept by the
 * time passed.
 */
const WINDOW = 3_000;

/** Bytes a second over the last few seconds. */
export class SpeedMeter {
  private readonly samples: { time: number; total: number }[];
  private total = 0;

  constructor(private readonly now: () => number = () => performance.now()) {
    this.samples = [{ time: now(), total: 0 }];
  }

  add(bytes: number): void {
    this.total += bytes;
  }

  read(): number {
    const now = this.now();
    this.samples.push({ time: now, total: this.total });
    // The oldest stays until the second spans the window itself: with readings each second, the
    // one at 0 goes at 4 s.
    while (this.samples.length > 2 && now - this.samples[1].time >= WINDOW) this.samples.shift();
    const [oldest] = this.samples;
    const passed = now - oldest.time;
    return passed > 0 ? Math.round(((this.total - oldest.total) * 1000) / passed) : 0;
  }
}
