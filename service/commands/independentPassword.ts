/*
 * Sets, removes, changes and verifies an account's second password. Removing and changing first
 * pass `checkPassword`, which counts the tries, and every write goes through `replacePassword`.
 * Hashing and comparing are awaited outside a transaction, so the write compares the stored hash
 * with the one the request began with. Verifying can also issue a ticket for the session, which
 * ends when the password is replaced.
 */
import { resultCodes } from '@protocol';
import { hashPassword, passwordMatches } from '../accounts/passwords';
import { waitText } from '../accounts/wrongTries';
import { Refusal } from '../refusal';
import type { CommandContext, SlowCommands } from './command';

/**
 * In milliseconds, so 90 days are 7,776,000,000.
 */
const TOKEN_LIFETIME = 90 * 24 * 60 * 60 * 1000;

/** The second password of an account. It arrives as an MD5 digest and is stored as a slow hash. */
export const independentPasswordCommands: SlowCommands = {
  async PwdAdd(context, request) {
    // Refuses before the slow hash is spent. Of two adds at once both may get past this, and the
    // later one then fails in `replacePassword`.
    if (context.account.independent_password) {
      throw new Refusal(resultCodes.independentPasswordSet);
    }
    return replacePassword(context, await hashDigest(context, request.pwd_md5));
  },

  async PwdDelete(context, request) {
    await checkPassword(context, request.pwd_md5);
    return replacePassword(context, null);
  },

  async PwdModify(context, request) {
    // The new digest is looked at only once the old one has passed, so a wrong old password is
    // what gets reported first.
    await checkPassword(context, request.old_pwd_md5);
    return replacePassword(context, await hashDigest(context, request.new_pwd_md5));
  },

  async PwdVerify(context, request) {
    await checkPassword(context, request.pwd_md5);
    if (!request.is_get_pwd_token) return {};
    const { store, account, session } = context;
    return store.transaction(() => {
      const { uin } = account;
      const pwd_token = store.tickets.issue('independent password', uin, session, TOKEN_LIFETIME);
      // Kept in the transaction that issues the ticket, so a repeated request is answered with the
      // same token.
      context.keepAnswer({ pwd_token });
      return { pwd_token };
    });
  },
};

/** Earlier tokens end. Refuses when another request has changed the password in the meantime. */
function replacePassword(context: CommandContext, hash: string | null): Record<string, never> {
  const { store, account } = context;
  store.transaction(() => {
    const present = store.accounts.byUin(account.uin)?.independent_password;
    if (present !== account.independent_password) {
      throw new Refusal(resultCodes.wrongIndependentPassword);
    }
    store.accounts.setIndependentPassword(account.uin, hash);
    store.tickets.endAll('independent password', account.uin);
    context.keepAnswer({});
  });
  return {};
}

/**
 * Refuses a wrong digest, and every one after too many of them. Who guesses holds up no sign-in in which the
 * right one was given before.
 */
export async function checkPassword(
  context: Pick<CommandContext, 'account' | 'session' | 'store' | 'wrongTries'>,
  digest: string | undefined,
): Promise<void> {
  const { account, session, store, wrongTries } = context;
  const hash = account.independent_password;
  if (!hash) throw new Refusal(resultCodes.noIndependentPassword);
  const isKnown = store.tickets.has('independent password', session);
  // A session that holds such a ticket has a count of its own. The others share the account's
  // count, so a new session brings no new tries.
  const guesser = isKnown ? `session ${session}` : `account ${account.uin}`;
  const guessed = [guesser, 'independent password'] as const;
  const wait = wrongTries.waitFor(...guessed);
  if (wait > 0) throw new Refusal(resultCodes.tooManyTries, waitText(wait));
  // Counted before the await, so that requests running at the same time see each other's tries. A
  // right digest clears the count below.
  wrongTries.add(...guessed);
  if (!(await passwordMatches(digest ?? '', hash, account.uin))) {
    throw new Refusal(resultCodes.wrongIndependentPassword);
  }
  wrongTries.forget(...guessed);
}

function hashDigest({ account }: CommandContext, digest: string | undefined): Promise<string> {
  // Exactly 32 hexadecimal digits in lower case; the same digest in capitals is refused.
  if (!digest || !/^[0-9a-f]{32}$/.test(digest)) throw new Refusal(resultCodes.badRequest);
  return hashPassword(digest, account.uin);
}
