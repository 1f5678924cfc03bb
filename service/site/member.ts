/*
 * Wraps page handlers so that they run only for visitors who may see them. `forMembers` finds the
 * caller and the account and hands both to the page, or sends the visitor to sign in.
 * `forDriveOwners` builds on it and puts the independent password before the page; once that is
 * right, `unlock` sets a proof cookie and the same address is asked for again.
 */
import { hash } from 'node:crypto';
import type { Actor } from '../commands/command';
import { checkPassword } from '../commands/independentPassword';
import { HttpError } from '../http/bodies';
import { Refusal } from '../refusal';
import type { Account } from '../store/accounts';
import { html } from './html';
import { browserCaller, PROOF_COOKIE } from './browserCaller';
import { setCookie } from './webSignIn';
import { problemLine, showPage } from './layout';
import { sendOn, type Visit } from './visit';

/** A visitor who is signed in. */
export interface Member extends Actor {
  account: Account;
}

type MemberPage = (visit: Visit, member: Member) => void | Promise<void>;

/**
 * Twelve hours in milliseconds.
 */
const PROOF_LIFETIME = 12 * 60 * 60 * 1000;

/** Others sign in first, and then come back. */
export function forMembers(page: MemberPage) {
  return (visit: Visit) => {
    const { store, rights } = visit.core;
    const caller = browserCaller(visit.core, visit.request);
    const account = caller && store.accounts.byUin(caller.uin);
    // This covers both a visitor without a caller and a caller whose account isn't in the store.
    if (!account) {
      // Browsers would take the sign-in page for the rest of a download that they resume.
      if (visit.request.headers.range) throw new HttpError(428, 'Please sign in first');
      return sendOn(visit, `/login?${new URLSearchParams({ s_url: visit.url.href })}`);
    }
    return page(visit, { store, rights, caller, account });
  };
}

/** For pages that show files: the independent password guards them as it guards the client. */
export function forDriveOwners(page: MemberPage) {
  return forMembers(async (visit, member) => {
    if (!member.caller.proof.isLocked) return page(visit, member);
    // `null` means that no password was sent, so the form appears without a problem. An empty
    // password that was sent does go through `unlock`.
    const password = visit.form.get('independent');
    const problem = password === null ? '' : await unlock(visit, member, password);
    // `undefined` is success, unlike the empty string. The proof is in a cookie that this request
    // didn't carry, so the page opens only with the next one.
    if (problem === undefined) return sendOn(visit, visit.url.pathname + visit.url.search);
    const form = html`<form class="narrow stack" method="post">
      <h1>输入独立密码</h1>
      <div>
        <label class="field">
          独立密码
          <input type="password" name="independent" autocomplete="off" required autofocus />
        </label>
        ${problemLine(problem)}
      </div>
      <button class="primary">确定</button>
    </form>`;
    // As in `forMembers`, a resumed download must not take this form for the rest of the file, so
    // it gets an error status.
    const status = visit.request.headers.range ? 428 : 200;
    showPage(visit, '输入独立密码', form, { status: problem ? 403 : status });
  });
}

/** Answers why the password was not taken. */
async function unlock(
  { core, response }: Visit,
  { account, caller, store }: Member,
  password: string,
): Promise<string | undefined> {
  const { uin, session } = caller;
  try {
    const { wrongTries } = core.signIn;
    await checkPassword({ account, session, store, wrongTries }, hash('md5', password));
  } catch (error) {
    // Only a refusal becomes a line in the form; other errors go on up, and no proof is issued in
    // either case.
    if (error instanceof Refusal) return error.message;
    throw error;
  }
  // The proof is issued for this account and this session, not for the account alone.
  const proof = store.tickets.issue('independent password', uin, session, PROOF_LIFETIME);
  setCookie(core, response, `${PROOF_COOKIE}=${proof}`);
  return undefined;
}
