import { resultCodes } from '@protocol';
import { passwordMatches } from '../accounts/passwords';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { Space } from '../store/spaces';

const TRIES_A_DAY = 10;
const GUESSES = 'safebox guesses';

export interface Safebox {
  uin: number;
  space: number;
  /** A slow hash of the password's digest. */
  password: string;
}

export interface Verdict {
  is_correct: boolean;
  fail_retry_count: number;
}

/** Who has a safebox, with which password, and how often it was guessed at today. */
export class Safeboxes {
  constructor(private readonly store: Store) {}

  find(uin: number): Safebox | undefined {
    return this.store.database
      .prepare<[number], Safebox>('SELECT * FROM safeboxes WHERE uin = ?')
      .get(uin);
  }

  require(uin: number): Safebox {
    const safebox = this.find(uin);
    if (!safebox) throw new Refusal(resultCodes.noSafebox);
    return safebox;
  }

  spaceOf(uin: number): Space {
    return this.store.spaces.byId(this.require(uin).space)!;
  }

  add(uin: number, password: string): void {
    const space = this.store.spaces.add('safebox', uin, '保险箱');
    this.store.database
      .prepare('INSERT INTO safeboxes VALUES (?, ?, ?)')
      .run(uin, space.id, password);
  }

  /** Lifts the day's lock, too. */
  setPassword(uin: number, password: string): void {
    this.store.database
      .prepare('UPDATE safeboxes SET password = ? WHERE uin = ?')
      .run(password, uin);
    this.store.dayCounts.forget(uin, GUESSES);
  }

  /** Refuses when none is left today. */
  triesLeft(uin: number): number {
    this.require(uin);
    const left = TRIES_A_DAY - this.store.dayCounts.of(uin, GUESSES);
    if (left <= 0) throw new Refusal(resultCodes.safeboxLocked);
    return left;
  }

  /**
   * One guess at the secret behind `hash()`. It counts before it is judged, so that guessing many at
   * once gains nothing, and it is wrong when the secret was changed in the meantime.
   */
  async judge(uin: number, guess: string, hash: () => string | null): Promise<Verdict> {
    const left = this.triesLeft(uin) - 1;
    this.store.dayCounts.add(uin, GUESSES);
    const judged = hash();
    const isCorrect = (await passwordMatches(guess, judged, uin)) && hash() === judged;
    if (isCorrect) this.store.dayCounts.forget(uin, GUESSES);
    return { is_correct: isCorrect, fail_retry_count: isCorrect ? TRIES_A_DAY : left };
  }
}
