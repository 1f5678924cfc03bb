import type { Asker } from './asker';
import { HttpError } from './http/bodies';

const MOST_WAITING = 1000;

interface Queue {
  running: number;
  waiting: (() => void)[];
}

/**
 * Turns for costly works that anybody can ask for. Whoever has the fewest running comes first, and
 * nobody takes more places than they leave free: so there is one for the next who comes.
 */
export class FairTurns {
  private readonly queues = new Map<Asker, Queue>();

  constructor(private free: number) {}

  /** Whoever gives the signal before their turn has come waits no longer. */
  async run<Result>(
    asker: Asker,
    work: () => Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    const queue = this.queues.get(asker) ?? { running: 0, waiting: [] };
    if (queue.waiting.length >= MOST_WAITING) throw new HttpError(503, 'Too much is asked for');
    this.queues.set(asker, queue);
    await new Promise<void>((resolve, reject) => {
      queue.waiting.push(resolve);
      signal?.addEventListener('abort', () => {
        const place = queue.waiting.indexOf(resolve);
        if (place < 0) return;
        queue.waiting.splice(place, 1);
        this.forgetIdle(asker, queue);
        reject(signal.reason as Error);
      });
      this.startWaiting();
    });
    try {
      return await work();
    } finally {
      queue.running -= 1;
      this.free += 1;
      this.forgetIdle(asker, queue);
      this.startWaiting();
    }
  }

  private startWaiting(): void {
    for (let next = this.next(); next; next = this.next()) {
      const [asker, queue] = next;
      this.free -= 1;
      queue.running += 1;
      // Among equals comes first whose last turn is the longest ago.
      this.queues.delete(asker);
      this.queues.set(asker, queue);
      queue.waiting.shift()!();
    }
  }

  private forgetIdle(asker: Asker, { running, waiting }: Queue): void {
    if (running + waiting.length === 0) this.queues.delete(asker);
  }

  private next(): [Asker, Queue] | undefined {
    let next: [Asker, Queue] | undefined;
    for (const entry of this.queues) {
      const [, { running, waiting }] = entry;
      if (waiting.length > 0 && running < (next?.[1].running ?? this.free)) next = entry;
    }
    return next;
  }
}
