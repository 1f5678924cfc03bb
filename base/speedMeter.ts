const WINDOW = 3_000;
/** On a slow line the blocks of an upload arrive seconds apart: so many of them tell its speed. */
const FEWEST = 8;
const LONGEST = 60_000;

/** Bytes a second over the last few seconds, or over the last few arrivals where these are rare. */
export class SpeedMeter {
  total = 0;
  private arrivals: { time: number; total: number }[];
  private longestGap = Infinity;

  /** After a silence longer than `longest` the line counts as another one. */
  constructor(
    private readonly now: () => number = () => performance.now(),
    private readonly longest = LONGEST,
  ) {
    this.arrivals = [{ time: now(), total: 0 }];
  }

  add(bytes: number): void {
    this.total += bytes;
  }

  read(): number {
    const now = this.now();
    const last = this.arrivals.at(-1)!;
    const silence = now - last.time;
    if (this.total > last.total) this.arrive(now, silence);
    else if (silence > Math.max(WINDOW, 2 * this.longestGap)) return 0;
    const [oldest] = this.arrivals;
    const passed = now - oldest.time;
    return passed > 0 ? Math.round(((this.total - oldest.total) * 1000) / passed) : 0;
  }

  private arrive(time: number, silence: number): void {
    if (silence > this.longest) this.arrivals = [];
    const { arrivals } = this;
    arrivals.push({ time, total: this.total });
    while (arrivals.length > FEWEST && time - arrivals[1].time >= WINDOW) arrivals.shift();
    const gaps = arrivals.slice(1).map((arrival, index) => arrival.time - arrivals[index].time);
    this.longestGap = Math.max(0, ...gaps);
  }
}
