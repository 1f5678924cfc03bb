import type { Asker } from './asker';
import { HttpError } from './http/bodies';

const MOST_WAITING = 1000;
/** Milliseconds between two looks whether somebody waits for a place. */
const PATIENCE = 250;

interface Turn {
  asker: Asker;
  /** How often the work has given way before. */
  rests: number;
  began: number;
  giveWay: AbortController;
}

interface Waiting {
  isNew: boolean;
  start: () => void;
}

interface Queue {
  running: number;
  waiting: Waiting[];
}

/**
 * Turns for costly works that anybody can ask for. Whoever has the fewest running comes first, and
 * nobody takes more places than they leave free: so there is one for the next who comes. When many
 * have taken them all, a work that has lasted for more than a `moment` gives way to the first one of
 * somebody else, and begins anew later.
 */
export class FairTurns {
  private readonly queues = new Map<Asker, Queue>();
  private readonly turns = new Set<Turn>();
  private look?: NodeJS.Timeout;

  /** Without a `moment`, in milliseconds, no work ever gives way. */
  constructor(
    private free: number,
    private readonly moment = Infinity,
  ) {}

  /**
   * Whoever gives the signal before their turn has come waits no longer. The work gets one that tells
   * it to give way.
   */
  async run<Result>(
    asker: Asker,
    work: (giveWay: AbortSignal) => Promise<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    if ((this.queues.get(asker)?.waiting.length ?? 0) >= MOST_WAITING) {
      throw new HttpError(503, 'Too much is asked for');
    }
    for (let rests = 0; ; rests += 1) {
      await this.wait(asker, rests === 0, signal);
      const turn = { asker, rests, began: performance.now(), giveWay: new AbortController() };
      this.turns.add(turn);
      try {
        return await work(turn.giveWay.signal);
      } catch (error) {
        if (!turn.giveWay.signal.aborted) throw error;
      } finally {
        this.end(turn);
      }
    }
  }

  private wait(asker: Asker, isNew: boolean, signal?: AbortSignal): Promise<void> {
    signal?.throwIfAborted();
    const queue = this.queues.get(asker) ?? { running: 0, waiting: [] };
    this.queues.set(asker, queue);
    return new Promise<void>((start, reject) => {
      const waiting = { isNew, start };
      queue.waiting.push(waiting);
      signal?.addEventListener('abort', () => {
        const place = queue.waiting.indexOf(waiting);
        if (place < 0) return;
        queue.waiting.splice(place, 1);
        this.forgetIdle(asker, queue);
        reject(signal.reason as Error);
      });
      this.startWaiting();
    });
  }

  private end(turn: Turn): void {
    const { asker } = turn;
    const queue = this.queues.get(asker)!;
    this.turns.delete(turn);
    queue.running -= 1;
    this.free += 1;
    if (turn.giveWay.signal.aborted) this.putLast(asker, queue);
    this.forgetIdle(asker, queue);
    this.startWaiting();
  }

  private startWaiting(): void {
    for (let next = this.next(); next; next = this.next()) {
      const [asker, queue] = next;
      this.free -= 1;
      queue.running += 1;
      this.putLast(asker, queue);
      queue.waiting.shift()!.start();
    }
    if (this.moment === Infinity || this.newcomers() === 0) return;
    this.look ??= setTimeout(() => {
      this.look = undefined;
      this.makePlaces();
      this.startWaiting();
    }, PATIENCE);
  }

  /** Among equals comes first whose last turn is the longest ago. */
  private putLast(asker: Asker, queue: Queue): void {
    this.queues.delete(asker);
    this.queues.set(asker, queue);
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

  /**
   * Those who have the most running give way first, and of theirs the works that haven't done so yet.
   * One always stays, so that each comes to its end.
   */
  private makePlaces(): void {
    const latest = performance.now() - this.moment;
    const runningOf = ({ asker }: Turn) => this.queues.get(asker)!.running;
    [...this.turns]
      .sort((a, b) => runningOf(b) - runningOf(a) || a.rests - b.rests)
      .slice(0, -1)
      .filter(({ began, giveWay }) => began < latest && !giveWay.signal.aborted)
      .slice(0, this.newcomers())
      .forEach(({ giveWay }) => giveWay.abort());
  }

  /** Askers without a turn who wait for one with something new. */
  private newcomers(): number {
    const queues = [...this.queues.values()];
    return queues.filter(({ running, waiting }) => running === 0 && waiting[0]?.isNew).length;
  }
}
