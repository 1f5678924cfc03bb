import type { ServiceCore } from '../part';
import type { Steps } from '../store/commits';

const HOUR = 60 * 60 * 1000;
const DAY = 24 * HOUR;

/** Keeps the index of the search up to date, in the background. Until then a search takes longer. */
export class Indexing {
  private running: Promise<void> | undefined;
  /** Not while everybody comes back to a service that has just started. */
  private purged = performance.now() - DAY + HOUR / 2;
  private isClosed = false;

  constructor(private readonly core: ServiceCore) {}

  update(): void {
    this.running ??= this.core.store.commits
      .inSlices(this.work())
      .catch((error: Error) => this.core.log(`The search's index is behind: ${error.stack}`))
      .finally(() => (this.running = undefined));
  }

  close(): Promise<void> {
    this.isClosed = true;
    return this.running ?? Promise.resolve();
  }

  private *work(): Steps {
    const { index } = this.core.store.search;
    yield* this.whileOpen(index.update());
    if (performance.now() - this.purged < DAY) return;
    this.purged = performance.now();
    yield* this.whileOpen(index.purge());
  }

  private *whileOpen(steps: Steps): Steps {
    while (!this.isClosed && !steps.next().done) yield;
  }
}
