const SLOT = 300;

interface Entry {
  start(): void;
}

/**
 * Lets checks start one at a time, in the order of the calls: the next one starts when the running
 * one has succeeded or 300 ms after it started, whichever comes first. A failed check keeps its
 * slot for the full time, so a service in trouble isn't flooded; unless `isAnswer` knows the failure for
 * an answer like any other. With several `places`, so many run side by side.
 */
export class PreCheckQueue {
  private readonly waiting_: Entry[] = [];
  private readonly running_: Entry[] = [];
  private lastStart_ = 0;

  /** `started` gets the milliseconds since the previous start. */
  constructor(
    private readonly started: (sincePrevious: number) => void,
    private readonly places_ = 1,
    private readonly isAnswer_: (failure: unknown) => boolean = () => false,
  ) {}

  run<Result>(check: () => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      const entry: Entry = {
        start: () => {
          const now = Math.round(performance.now());
          this.started(now - this.lastStart_);
          this.lastStart_ = now;
          const slotEnds = setTimeout(() => this.leave_(entry), SLOT);
          const end = () => {
            clearTimeout(slotEnds);
            this.leave_(entry);
          };
          check().then(
            (result) => {
              end();
              resolve(result);
            },
            (failure: unknown) => {
              if (this.isAnswer_(failure)) end();
              reject(failure);
            },
          );
        },
      };
      this.waiting_.push(entry);
      setImmediate(() => this.trigger_());
    });
  }

  private leave_(entry: Entry): void {
    const index = this.running_.indexOf(entry);
    if (index >= 0) this.running_.splice(index, 1);
    this.trigger_();
  }

  private trigger_(): void {
    if (this.running_.length >= this.places_) return;
    const next = this.waiting_.shift();
    if (!next) return;
    this.running_.push(next);
    next.start();
  }
}
