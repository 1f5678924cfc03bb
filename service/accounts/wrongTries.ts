const FREE_TRIES = 5;
const FIRST_WAIT = 1000;
const LONGEST_WAIT = 5 * 60 * 1000;
const FORGOTTEN_AFTER = 60 * 60 * 1000;
const MOST_REMEMBERED = 10_000;

interface Tries {
  count: number;
  last: number;
  guess?: string;
}

/** Slows down who guesses: after some wrong tries each further one doubles the wait for the next. */
export class WrongTries {
  private readonly tries = new Map<string, Tries>();

  constructor(private readonly now: () => number) {}

  /** Milliseconds until the next try counts; 0: now. */
  waitFor(name: string): number {
    const tries = this.tries.get(name);
    if (!tries || tries.count < FREE_TRIES) return 0;
    // A clock that was set back must not stretch the wait.
    tries.last = Math.min(tries.last, this.now());
    const wait = Math.min(FIRST_WAIT * 2 ** (tries.count - FREE_TRIES), LONGEST_WAIT);
    return Math.max(0, tries.last + wait - this.now());
  }

  /** The same guess again counts only once: a program may go on with what was right before. */
  add(name: string, guess?: string): void {
    const now = this.now();
    const tries = this.tries.get(name);
    const isRecent = tries !== undefined && now - tries.last < FORGOTTEN_AFTER;
    if (isRecent && guess !== undefined && tries.guess === guess) return;
    // Deleting first keeps the map in the order of the last tries.
    this.tries.delete(name);
    this.tries.set(name, { count: isRecent ? tries.count + 1 : 1, last: now, guess });
    if (this.tries.size > MOST_REMEMBERED) this.tries.delete(this.tries.keys().next().value!);
  }

  forget(name: string): void {
    this.tries.delete(name);
  }
}
