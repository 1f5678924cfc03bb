import type { Database } from './database';
import { takeSlice, WaitingWorks } from './waitingWorks';

/**
 * Work that may take long. Wherever it yields, all that it did so far may be committed, others may
 * change the store, and the process may die.
 */
export type Steps<Result = void> = Generator<void, Result, void>;

interface Waiting {
  work: () => unknown;
  resolve: (result: never) => void;
  reject: (error: unknown) => void;
}

/** Lets the works of one turn share a commit; each is answered only when that is on the disk. */
export class Commits {
  private readonly waiting = new WaitingWorks<Waiting>();
  private readonly preparations: (() => void)[] = [];
  private turn?: NodeJS.Immediate;

  constructor(private readonly database: Database) {}

  /** Runs after the works of each commit, for what must be on the disk first. A failure fails them all. */
  beforeEach(prepare: () => void): void {
    this.preparations.push(prepare);
  }

  /** All or nothing: a work that throws takes back what it did, and only that. */
  run<Result>(work: () => Result): Promise<Result> {
    return this.enqueue(this.waiting.fresh, work);
  }

  /**
   * A few steps in each commit. One that throws takes back its own slice, not those before it.
   * `atEnd` runs at the end of each, within its commit.
   */
  async inSlices<Result>(
    steps: Steps<Result>,
    atEnd?: (step: IteratorResult<void, Result>) => void,
  ): Promise<Result> {
    const slice = () => {
      const step = takeSlice(steps);
      atEnd?.(step);
      return step;
    };
    let step = await this.run(slice);
    while (!step.done) step = await this.enqueue(this.waiting.continued, slice);
    return step.value;
  }

  /** For what shows as done before its first step. What fails is left to the next tidying. */
  begin(steps: Steps): void {
    this.inSlices(steps).catch(() => {});
  }

  private enqueue<Result>(queue: Waiting[], work: () => Result): Promise<Result> {
    return new Promise((resolve, reject) => {
      queue.push({ work, resolve, reject });
      this.turn ??= setImmediate(() => this.commit());
    });
  }

  private commit(): void {
    const taken: Waiting[] = [];
    try {
      const answers = this.database.transaction(() => {
        const answers = [];
        for (const waiting of this.waiting.next()) {
          taken.push(waiting);
          answers.push(this.attempt(waiting));
        }
        for (const prepare of this.preparations) prepare();
        return answers;
      })();
      for (const answer of answers) answer();
    } catch (error) {
      // Where not even the transaction could begin, those who wait would fare no better.
      const { fresh, continued } = this.waiting;
      if (taken.length === 0) taken.push(...fresh.splice(0), ...continued.splice(0));
      for (const { reject } of taken) reject(error);
    }
    this.turn = this.waiting.isOver ? undefined : setImmediate(() => this.commit());
  }

  private attempt({ work, resolve, reject }: Waiting): () => void {
    try {
      const result = this.database.transaction(work)();
      return () => resolve(result as never);
    } catch (error) {
      // A full disk ends the whole transaction, with what the others did in it.
      if (!this.database.inTransaction) throw error;
      return () => reject(error);
    }
  }
}
