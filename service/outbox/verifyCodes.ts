import { randomInt } from 'node:crypto';
import { resultCodes } from '@protocol';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';

const LIFETIME = 10 * 60 * 1000;
const PAUSE = 60 * 1000;
const WRONG_CODES_A_DAY = 10;

interface SentCode {
  code: string;
  sent: number;
}

/**
 * Codes of six digits by which an account shows that a phone or a mailbox is theirs. Whoever guesses has ten
 * tries a day, however many codes were sent. A restart of the service ends all codes.
 */
export class VerifyCodes {
  private readonly codes = new Map<string, SentCode>();

  /** `words` stand before the code, and say what it is for. */
  constructor(
    private readonly core: Pick<ServiceCore, 'store' | 'outbox' | 'now'>,
    private readonly words: string,
    private readonly subject = '',
  ) {}

  /** A new code in place of the one before, unless that is less than a minute old. */
  async send(uin: number, receiver: string): Promise<void> {
    this.dropEnded();
    this.checkTries(uin, receiver);
    const purpose = purposeOf(uin, receiver);
    const last = this.codes.get(purpose);
    if (last && this.ageOf(last) < PAUSE) throw new Refusal(resultCodes.verifyCodeTooSoon);
    const post = this.core.outbox.postFor(uin, 1);
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.codes.set(purpose, { code, sent: this.core.now() });
    const text = `【Zyvo】${this.words} ${code}，10分钟内有效。请勿告诉他人。`;
    try {
      if (!receiver.includes('@')) await post.sendText(receiver, text);
      else await post.sendMail({ to: [receiver], subject: this.subject, text });
    } catch (error) {
      this.codes.delete(purpose);
      throw error;
    }
  }

  /** Refuses a wrong code. A right one stays good until it is `used`. */
  check(uin: number, receiver: string, code = ''): void {
    this.dropEnded();
    const sent = this.codes.get(purposeOf(uin, receiver));
    if (!sent) throw new Refusal(resultCodes.wrongVerifyCode);
    this.checkTries(uin, receiver);
    const { dayCounts } = this.core.store;
    if (sent.code !== code) {
      dayCounts.add(uin, triesAt(receiver));
      throw new Refusal(resultCodes.wrongVerifyCode);
    }
    dayCounts.forget(uin, triesAt(receiver));
  }

  used(uin: number, receiver: string): void {
    this.codes.delete(purposeOf(uin, receiver));
  }

  private checkTries(uin: number, receiver: string): void {
    if (this.core.store.dayCounts.of(uin, triesAt(receiver)) < WRONG_CODES_A_DAY) return;
    throw new Refusal(resultCodes.tooManyTries, '验证码错误次数过多，请明天再试');
  }

  private dropEnded(): void {
    for (const [purpose, sent] of this.codes) {
      if (this.ageOf(sent) >= LIFETIME) this.codes.delete(purpose);
    }
  }

  /** A clock that was set back must not keep a code alive. */
  private ageOf({ sent }: SentCode): number {
    return Math.abs(this.core.now() - sent);
  }
}

function purposeOf(uin: number, receiver: string): string {
  return `${uin} ${receiver}`;
}

function triesAt(receiver: string): string {
  return `wrong codes of ${receiver}`;
}
