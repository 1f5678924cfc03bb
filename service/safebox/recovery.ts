/*
 * Stores each user's recovery methods, a phone, a mailbox or two answered questions, and checks
 * the proofs given by them. Setting a method takes two steps: readNew checks the code or hashes
 * the answers and leaves the stored methods alone, then keep merges the result into the user's
 * row. Codes run through receiverOf, which settles the address, and then through VerifyCodes. For
 * a reset, useStoredCode also demands that this address is the stored one.
 */
import { resultCodes, type SafeStrategy, type SafeVerifyItem } from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { hashPassword } from '../accounts/passwords';
import { isMailAddress, isPhoneNumber, plainReceiver, VerifyCodes } from '../outbox';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { answerPair, secretOf } from './questions';

interface Methods {
  phone: string | null;
  mail: string | null;
  first_question: number | null;
  second_question: number | null;
  /** A slow hash of both. */
  answers: string | null;
}

/**
 * Its keys also serve as the column list in methodsOf, so a field added here must exist as a
 * column too.
 */
const noMethods: Methods = {
  phone: null,
  mail: null,
  first_question: null,
  second_question: null,
  answers: null,
};

/** The ways by which a user who has forgotten the password shows who they are. */
export class Recovery {
  private readonly codes: VerifyCodes;

  constructor(private readonly core: ServiceCore) {
    this.codes = new VerifyCodes(core, '你的保险箱验证码是', 'Zyvo 保险箱验证码');
  }

  methodsOf(uin: number): Methods {
    const columns = Object.keys(noMethods).join();
    const stored = this.core.store.database
      .prepare<[number], Methods>(`SELECT ${columns} FROM recovery_methods WHERE uin = ?`)
      .get(uin);
    // This one object is shared by all users without a row: copy it before changing anything, as
    // keep does.
    return stored ?? noMethods;
  }

  /** Without codes and answers. */
  strategyOf(uin: number): SafeStrategy {
    const { phone, mail, first_question, second_question } = this.methodsOf(uin);
    return {
      phone_item: phone ? { verify_id: phone } : undefined,
      mail_item: mail ? { verify_id: mail } : undefined,
      items: [first_question, second_question].flatMap((id, place) =>
        id === null ? [] : { ques_id: id, step_id: place + 1 },
      ),
    };
  }

  /** What a new method changes, once its code or its answers have been accepted. */
  async readNew(uin: number, strategy: SafeStrategy = {}): Promise<Partial<Methods>> {
    if (strategy.verify_type !== VerifyType.questions) {
      const receiver = this.useCode(uin, strategy);
      return { [channelOf(strategy.verify_type)]: receiver };
    }
    const pair = answerPair(strategy.items);
    if (!pair) throw new Refusal(resultCodes.badRequest);
    const [first_question, second_question] = pair.map(({ ques_id }) => ques_id);
    // Must be built with secretOf just as for judging, or right answers would not match. " Rex "
    // for 103 and "Oslo" for 201 give [[103,"Rex"],[201,"Oslo"]].
    const answers = await hashPassword(secretOf(pair), uin);
    return { first_question, second_question, answers };
  }

  /**
   * REPLACE rewrites the whole row, hence the merge with what is stored. The values carry no
   * column names, so they must follow the table's order.
   */
  keep(uin: number, method: Partial<Methods>): void {
    this.core.store.database
      .prepare(
        `REPLACE INTO recovery_methods
         VALUES (@uin, @phone, @mail, @first_question, @second_question, @answers)`,
      )
      .run({ ...this.methodsOf(uin), ...method, uin });
  }

  /** Refuses all but a right code that went to the stored phone or mailbox. */
  useStoredCode(uin: number, strategy: SafeStrategy = {}): void {
    const stored = this.methodsOf(uin)[channelOf(strategy.verify_type)] ?? '';
    // A code sent to another phone that the request names passes useCode; this comparison is what
    // stops it from resetting the password.
    if (this.useCode(uin, strategy) !== plainReceiver(stored)) {
      throw new Refusal(resultCodes.wrongVerifyCode);
    }
  }

  async sendCode(uin: number, type: number | undefined, named: string | undefined): Promise<void> {
    await this.codes.send(uin, this.receiverOf(uin, type, named));
  }

  /** Answers where the code went. It stays good. */
  checkCode(uin: number, type: number | undefined, item: SafeVerifyItem = {}): string {
    const receiver = this.receiverOf(uin, type, item.verify_id);
    this.codes.check(uin, receiver, item.verify_code);
    return receiver;
  }

  private useCode(uin: number, { verify_type, phone_item, mail_item }: SafeStrategy): string {
    // A type that is neither phone nor mail takes mail_item here, but checkCode then refuses it
    // through channelOf.
    const item = verify_type === VerifyType.phone ? phone_item : mail_item;
    const receiver = this.checkCode(uin, verify_type, item);
    this.codes.used(uin, receiver);
    return receiver;
  }

  /** The stored one, unless another is named. */
  private receiverOf(uin: number, type: number | undefined, named: string | undefined): string {
    const channel = channelOf(type);
    const receiver = named || (this.methodsOf(uin)[channel] ?? '');
    const isValid = channel === 'phone' ? isPhoneNumber(receiver) : isMailAddress(receiver);
    if (!isValid) throw new Refusal(resultCodes.badRequest);
    return plainReceiver(receiver);
  }
}

/**
 * The names returned are keys of Methods. Questions and a missing type end in badRequest, as they
 * have no address for a code.
 */
function channelOf(type: number | undefined): 'phone' | 'mail' {
  if (type === VerifyType.phone) return 'phone';
  if (type === VerifyType.mail) return 'mail';
  throw new Refusal(resultCodes.badRequest);
}
