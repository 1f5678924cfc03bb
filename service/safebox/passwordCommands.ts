/*
 * Answers the client commands that open a safebox and that set, change or recover its password.
 * Commands that change the password or the strategy do their awaited work first, checking proofs
 * and hashing, and then write synchronously through changeAndAnswer, together with the answer kept
 * for a repeated request. Guesses at the password and at the recovery answers both go through
 * safeboxes.judge, so they draw on one daily allowance. Success gives a token bound to the
 * caller's session.
 */
import { resultCodes, type SafeAnswer, type SafeStrategy } from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { hashPassword } from '../accounts/passwords';
import type { CommandContext, SlowCommands } from '../commands/command';
import { Refusal } from '../refusal';
import { answerPair, catalogue, secretOf } from './questions';
import type { Recovery } from './recovery';
import type { Safeboxes, Verdict } from './safeboxes';
import type { SafeKeys } from './safeKeys';
import type { SafeTokens } from './safeTokens';

interface Parts {
  safeboxes: Safeboxes;
  safeKeys: SafeKeys;
  tokens: SafeTokens;
  recovery: Recovery;
}

/** Opening a safebox, and setting, changing and recovering its password. */
export function passwordCommands({ safeboxes, safeKeys, tokens, recovery }: Parts): SlowCommands {
  /** A key that can't be read is a wrong password like any other: it costs a try, and as much time. */
  async function judgePassword(uin: number, safeKey: string | undefined): Promise<Verdict> {
    const digest = (await safeKeys.digestIn(safeKey, uin)) ?? '';
    return safeboxes.judge(uin, digest, () => safeboxes.require(uin).password);
  }

  // A list that is not a full pair still becomes a guess and costs a try. The stored hash is read
  // inside the callback because judge calls it before and after the comparison, to notice a change
  // in between.
  function judgeAnswers(uin: number, items: SafeAnswer[] | undefined): Promise<Verdict> {
    return safeboxes.judge(uin, secretOf(answerPair(items)), () => recovery.methodsOf(uin).answers);
  }

  async function requirePassword(uin: number, safeKey: string | undefined): Promise<void> {
    const { is_correct } = await judgePassword(uin, safeKey);
    if (!is_correct) throw new Refusal(resultCodes.wrongSafeboxPassword);
  }

  // Unlike in judgePassword, an unreadable key is refused outright here: it is no guess at
  // anything, so it costs no try.
  async function hashOfNew(uin: number, safeKey: string | undefined): Promise<string> {
    const digest = await safeKeys.digestIn(safeKey, uin);
    if (!digest) throw new Refusal(resultCodes.badRequest);
    return hashPassword(digest, uin);
  }

  // A wrong guess is answered, not thrown, so that the client also receives fail_retry_count: the
  // first wrong one of a day gives 9, a right one gives 10.
  function withToken({ caller }: CommandContext, verdict: Verdict) {
    return { ...verdict, safe_token: verdict.is_correct ? tokens.issueToUser(caller) : undefined };
  }

  /** A repetition would find the old password wrong, or the code used: it gets this answer. */
  function changeAndAnswer<Answer extends object>(
    { store, keepAnswer }: CommandContext,
    change: () => Answer,
  ): Answer {
    return store.transaction(() => {
      const answer = change();
      keepAnswer(answer);
      return answer;
    });
  }

  /** Answers what makes the safebox. */
  async function readNewBox(uin: number, hash: string, strategy?: SafeStrategy) {
    const method = await recovery.readNew(uin, strategy);
    return () => {
      // Checked again although the caller has looked already: during the awaits since then,
      // another request may have made the safebox.
      if (safeboxes.find(uin)) throw new Refusal(resultCodes.notAllowed);
      safeboxes.add(uin, hash);
      recovery.keep(uin, method);
    };
  }

  /** Answers what sets the password, for a user who has shown who they are. */
  async function readReset(uin: number, hash: string, strategy: SafeStrategy = {}) {
    // With no strategy at all verify_type is undefined, so this branch is taken and channelOf ends
    // it with badRequest.
    if (strategy.verify_type !== VerifyType.questions) recovery.useStoredCode(uin, strategy);
    else if (!(await judgeAnswers(uin, strategy.items)).is_correct) {
      throw new Refusal(resultCodes.wrongAnswers);
    }
    return () => {
      safeboxes.setPassword(uin, hash);
      tokens.endAll(uin);
    };
  }

  return {
    SafeBoxPublicKeyGet: async () => ({ public_key: await safeKeys.publicKey() }),

    SafeBoxPasswordVerify: async (context, { safe_key }) =>
      withToken(context, await judgePassword(context.caller.uin, safe_key)),

    SafeBoxVerifySafeQuestion: async (context, { items }) =>
      withToken(context, await judgeAnswers(context.caller.uin, items)),

    async SafeBoxPasswordSet(context, { safe_key, safe_strategy }) {
      const { uin } = context.caller;
      const hash = await hashOfNew(uin, safe_key);
      const read = safeboxes.find(uin) ? readReset : readNewBox;
      const set = await read(uin, hash, safe_strategy);
      return changeAndAnswer(context, () => {
        // Has to run before the token is issued: a reset ends every token of the user, which would
        // include the new one.
        set();
        return { safe_token: tokens.issueToUser(context.caller) };
      });
    },

    async SafeBoxPasswordMod(context, request) {
      const { uin, session } = context.caller;
      // Read before the old password is judged, so that a bad new key is refused without costing a
      // try.
      const hash = await hashOfNew(uin, request.new_safe_key);
      await requirePassword(uin, request.old_safe_key);
      return changeAndAnswer(context, () => {
        safeboxes.setPassword(uin, hash);
        tokens.endAll(uin, session);
        return {};
      });
    },

    async SafeBoxSetSafeStrategy(context, { safe_key = '', safe_strategy }) {
      const { store, caller } = context;
      const { uin, session } = caller;
      // Who may name a phone may reset the password, so nothing less than it serves once there is one.
      if (safeboxes.find(uin)) await requirePassword(uin, safe_key);
      else if (store.tickets.find('independent password', safe_key)?.session !== session) {
        // Without a safebox, safe_key is looked up as a ticket. An unknown ticket gives undefined,
        // which differs from the caller's session, and so is refused like one of another session.
        throw new Refusal(resultCodes.notAllowed);
      }
      const method = await recovery.readNew(uin, safe_strategy);
      return changeAndAnswer(context, () => {
        recovery.keep(uin, method);
        return { safe_strategy: recovery.strategyOf(uin) };
      });
    },

    SafeBoxGetSafeStrategy: async ({ caller }) => ({
      safe_strategy: recovery.strategyOf(caller.uin),
    }),

    async SafeBoxGetSafeQuestion({ caller }, { get_all_question }) {
      const { first_question, second_question } = recovery.methodsOf(caller.uin);
      // While no questions are stored both ids are null, which equals no catalogue id, so the list
      // is empty unless get_all_question is set.
      const isChosen = (id?: number) => id === first_question || id === second_question;
      return {
        questions: catalogue.filter(({ ques_id }) => get_all_question || isChosen(ques_id)),
      };
    },

    async SafeBoxSendVerifyCode({ caller }, { verify_type, verify_id }) {
      await recovery.sendCode(caller.uin, verify_type, verify_id);
      return {};
    },

    async SafeBoxCheckVerifyCode({ caller }, request) {
      recovery.checkCode(caller.uin, request.verify_type, request);
      return {};
    },
  };
}
