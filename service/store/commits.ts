import type { Database } from './database';

/**
 * Work that may take long. Wherever it yields, all that it did so far may be committed, others may
 * change the store, and the process may die.
 */
export type Steps<Result = void> = Generator<void, Result, void>;

/** Milliseconds after which a slice, or a commit, takes no further work. */
const SLICE_TIME = 10;

interface Waiting {
  work: () => unknown;
  resolve: (result: never) => void;
  reject: (error: unknown) => void;
}

/** Lets the works of one turn share a commit; each is answered only when that is on the disk. */
export class Commits {
  private readonly fresh: Waiting[] = [];
  private readonly continued: Waiting[] = [];
  private readonly preparations: (() => void)[] = [];
  private wasFresh = false;
  private turn?: NodeJS.Immediate;

  constructor(private readonly database: Database) {}

  /** Runs after the works of each commit, for what must be on the disk first. A failure fails them all. */
  beforeEach(prepare: () => void): void {
    this.preparations.push(prepare);
  }

  /** All or nothing: a work that throws takes back what it did, and only that. */
  run<Result>(work: () => Result): Promise<Result> {
    return this.enqueue(this.fresh, work);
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
      const end = performance.now() + SLICE_TIME;
      let step = steps.next();
      while (!step.done && performance.now() < end) step = steps.next();
      atEnd?.(step);
      return step;
    };
    let step = await this.run(slice);
    while (!step.done) step = await this.enqueue(this.continued, slice);
    return step.value;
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
        for (const waiting of this.worksOfTurn()) {
          taken.push(waiting);
          answers.push(this.attempt(waiting));
        }
        for (const prepare of this.preparations) prepare();
        return answers;
      })();
      for (const answer of answers) answer();
    } catch (error) {
      // Where not even the transaction could begin, those who wait would fare no better.
      if (taken.length === 0) taken.push(...this.fresh.splice(0), ...this.continued.splice(0));
      for (const { reject } of taken) reject(error);
    }
    const isDone = this.fresh.length + this.continued.length === 0;
    this.turn = isDone ? undefined : setImmediate(() => this.commit());
  }

  /**
   * New works and single slices of the long ones take turns: however many of those there are, a new
   * work waits for one slice, and its commit doesn't carry another.
   */
  private *worksOfTurn(): Generator<Waiting> {
    this.wasFresh = this.fresh.length > 0 && !(this.wasFresh && this.continued.length > 0);
    if (!this.wasFresh) {
      yield* this.continued.splice(0, 1);
      return;
    }
    const end = performance.now() + SLICE_TIME;
    do yield this.fresh.shift()!;
    while (this.fresh.length > 0 && performance.now() < end);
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
