import type { Steps } from './commits';

/** Milliseconds after which a slice of a long work, or a turn of short ones, takes no further work. */
export const SLICE_TIME = 10;

/** The next steps of a long work; answers the last one. */
export function takeSlice<Result>(steps: Steps<Result>): IteratorResult<void, Result> {
  const end = performance.now() + SLICE_TIME;
  let step = steps.next();
  while (!step.done && performance.now() < end) step = steps.next();
  return step;
}

/**
 * Works that wait for their turn. New ones and single slices of the long ones take turns: however many
 * of those there are, a new work waits for one slice, and its turn doesn't carry another.
 */
export class WaitingWorks<Work> {
  readonly fresh: Work[] = [];
  readonly continued: Work[] = [];
  private wasFresh = false;

  get isOver(): boolean {
    return this.fresh.length + this.continued.length === 0;
  }

  /** The works of one turn, each taken once the one before it is done. */
  *next(): Generator<Work> {
    this.wasFresh = this.fresh.length > 0 && !(this.wasFresh && this.continued.length > 0);
    if (!this.wasFresh) {
      yield* this.continued.splice(0, 1);
      return;
    }
    const end = performance.now() + SLICE_TIME;
    do yield this.fresh.shift()!;
    while (this.fresh.length > 0 && performance.now() < end);
  }
}
