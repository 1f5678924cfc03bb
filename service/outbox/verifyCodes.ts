import { randomInt } from 'node:crypto';

const LIFETIME = 10 * 60 * 1000;
const PAUSE = 60 * 1000;
const MOST_WRONG_TRIES = 5;

interface SentCode {
  code: string;
  sent: number;
  wrongTries: number;
}

/**
 * Codes of six digits by which somebody shows that a phone or a mailbox is theirs. A `purpose` names
 * who asks, for what, and where the code went. A restart of the service ends all codes.
 */
export class VerifyCodes {
  private readonly codes = new Map<string, SentCode>();

  constructor(private readonly now: () => number) {}

  /** A new code in place of the one before; none while that is less than a minute old. */
  issue(purpose: string): string | undefined {
    this.dropEnded();
    const last = this.codes.get(purpose);
    if (last && this.ageOf(last) < PAUSE) return undefined;
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.codes.set(purpose, { code, sent: this.now(), wrongTries: 0 });
    return code;
  }

  /** A right code stays good until it is `used`; five wrong tries end it. */
  check(purpose: string, code: string): boolean {
    this.dropEnded();
    const sent = this.codes.get(purpose);
    if (!sent || sent.wrongTries >= MOST_WRONG_TRIES) return false;
    if (sent.code !== code) sent.wrongTries += 1;
    return sent.code === code;
  }

  used(purpose: string): void {
    this.codes.delete(purpose);
  }

  private dropEnded(): void {
    for (const [purpose, sent] of this.codes) {
      if (this.ageOf(sent) >= LIFETIME) this.codes.delete(purpose);
    }
  }

  /** A clock that was set back must not keep a code alive. */
  private ageOf({ sent }: SentCode): number {
    return Math.abs(this.now() - sent);
  }
}
