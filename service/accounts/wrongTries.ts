const usualLimits = { freeTries: 5, longestWait: 5 * 60 * 1000 };
const FIRST_WAIT = 1000;
const FORGOTTEN_AFTER = 60 * 60 * 1000;
const MOST_GUESSERS = 10_000;
/** Whoever guesses at more names has one count for all further ones. */
const MOST_NAMES = 100;
const FURTHER_NAMES = '';

/** What a person reads who has to wait. */
export function waitText(milliseconds: number): string {
  const seconds = Math.ceil(milliseconds / 1000);
  const time = seconds <= 60 ? `${seconds} 秒` : `${Math.ceil(seconds / 60)} 分钟`;
  return `密码错误次数过多，请在 ${time}后重试`;
}

interface Tries {
  count: number;
  last: number;
  guess?: string;
}

/**
 * Slows down who guesses: after some wrong tries each further one doubles the wait for the next. The
 * `guesser` is what a person can't change at will, such as their network. Nobody else has to wait for
 * them, and no number of names makes one forgotten at which they have guessed.
 */
export class WrongTries {
  /** Those who tried last stand at the end, and so do their names. */
  private readonly guessers = new Map<string, Map<string, Tries>>();

  constructor(
    private readonly now: () => number,
    private readonly limits = usualLimits,
  ) {}

  /** Milliseconds until the next try counts; 0: now. */
  waitFor(guesser: string, name: string): number {
    const { freeTries, longestWait } = this.limits;
    const tries = this.find(guesser, name).tries;
    if (!tries || tries.count < freeTries) return 0;
    // A clock that was set back must not stretch the wait.
    tries.last = Math.min(tries.last, this.now());
    const wait = Math.min(FIRST_WAIT * 2 ** (tries.count - freeTries), longestWait);
    return Math.max(0, tries.last + wait - this.now());
  }

  /** The same guess again counts only once: a program may go on with what was right before. */
  add(guesser: string, name: string, guess?: string): void {
    const { names, key, tries } = this.find(guesser, name);
    const made = guess === undefined ? undefined : `${name} ${guess}`;
    if (made !== undefined && tries?.guess === made) return;
    names.delete(key);
    names.set(key, { count: (tries?.count ?? 0) + 1, last: this.now(), guess: made });
    this.guessers.delete(guesser);
    this.guessers.set(guesser, names);
    if (this.guessers.size > MOST_GUESSERS) {
      this.guessers.delete(this.guessers.keys().next().value!);
    }
  }

  /** The last try was right after all. */
  forget(guesser: string, name: string): void {
    const { names, key, tries } = this.find(guesser, name);
    if (key !== FURTHER_NAMES) names.delete(key);
    else if (tries) tries.count -= 1;
  }

  private find(guesser: string, name: string) {
    const names = this.guessers.get(guesser) ?? new Map<string, Tries>();
    for (const [old, { last }] of names) {
      if (this.now() - last < FORGOTTEN_AFTER) break;
      names.delete(old);
    }
    const key = names.has(name) || names.size < MOST_NAMES ? name : FURTHER_NAMES;
    return { names, key, tries: names.get(key) };
  }
}
