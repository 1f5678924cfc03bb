/*
 * Holds the safebox's proofs and recovery settings, with the requests that obtain and change them.
 * An accepted password leaves its key in the state, and tokens go to both the state and a cookie
 * through `refreshSafeToken`. A change of the password, or of the recovery methods under
 * `safeKey`, first renews the token and then sends the stored key. Loads log a failure and keep
 * what they had, checks tell the user and answer false, and `setPwd`, `modifyPwd` and
 * `setStrategy` let it reach the caller.
 */
import type { SdkError } from '@bridge';
import type { SafeAnswer, SafeQuestion, SafeStrategy } from '@protocol';
import { namespace } from '@shared/base/console';
import { constants } from '@shared/base/constants';
import { cookie } from '@shared/base/cookie';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { downloadUrlService } from '@shared/requests/downloadUrlService';
import { spaceOf } from '@shared/spaces';
import { tellFailure, zvToast } from '@shared/ui';

/** Which proof authorises a change of the recovery methods. */
export const KeyType = { safeKey: 0, indepToken: 1 } as const;

export interface AccessState {
  safeToken: string;
  publicKey: string;
  /** The last one that the service accepted. */
  safeKey: string;
  keyType: (typeof KeyType)[keyof typeof KeyType];
  /**
   * Sent in place of `safeKey` by `setStrategy` while `keyType` says so.
   */
  indepToken: string;
  /** The password must be asked again, before the settings and in the transfer list. */
  loginTimeout: boolean;
  /**
   * Null means not known; an empty object means that the user has set nothing.
   */
  safeStrategy: SafeStrategy | null;
  allQuestions: SafeQuestion[];
  /** What could not be fetched, and has not come before either. */
  isMissing: { strategy: boolean; questions: boolean };
}

type Context = { state: AccessState };

const COOKIE = 'safetoken';
const logger = namespace('safebox');
const drive = () => diskServices('PERSON');

export const accessState = (): AccessState => ({
  safeToken: '',
  publicKey: '',
  safeKey: '',
  keyType: KeyType.safeKey,
  indepToken: '',
  loginTimeout: true,
  safeStrategy: null,
  allQuestions: [],
  isMissing: { strategy: false, questions: false },
});

export const accessMutations = {
  refreshSafeToken,
  saveSafeKey,
  setLoginTimeout(state: AccessState, isOver: boolean): void {
    state.loginTimeout = isOver;
  },
  setKeyType(state: AccessState, keyType: AccessState['keyType']): void {
    state.keyType = keyType;
  },
  setIndepToken(state: AccessState, token: string): void {
    state.indepToken = token;
  },
  // Takes away the token, the key and the recent login together. The public key, the strategy and
  // the questions stay.
  dropProofs(state: AccessState): void {
    Object.assign(state, { safeToken: '', safeKey: '', loginTimeout: true });
    cookie.remove(COOKIE);
  },
};

/** The actions of the store module `safebox` that need no folder. Checks answer whether they passed. */
export const accessActions = {
  async loadPubicKey({ state }: Context): Promise<void> {
    const answer = await drive().fetchSafeBoxPublicKey().catch(logged('public key'));
    state.publicKey = answer?.public_key ?? state.publicKey;
  },

  async loadStrategy({ state }: Context): Promise<void> {
    // Cleared before the request, so a repeated load doesn't show the earlier failure while it
    // runs.
    state.isMissing.strategy = false;
    const answer = await drive().fetchSafeBoxStrategy().catch(logged('strategy'));
    // One who has set nothing has an empty one.
    state.safeStrategy = answer ? (answer.safe_strategy ?? {}) : state.safeStrategy;
    // An empty object is truthy and so not missing. After a failure an earlier strategy is kept
    // and isn't missing either.
    state.isMissing.strategy = !state.safeStrategy;
  },

  async loadQuestion({ state }: Context, isAll: boolean): Promise<void> {
    state.isMissing.questions = false;
    const answer = await drive().fetchSafeBoxQuestion({ isAll }).catch(logged('questions'));
    state.allQuestions = answer?.questions ?? state.allQuestions;
    // Unlike an empty strategy, an empty list counts as missing even when the service did answer.
    state.isMissing.questions = state.allQuestions.length === 0;
  },

  async loadNewSafeToken({ state }: Context): Promise<void> {
    const { safeToken } = state;
    if (!safeToken) return;
    const answer = await drive().refreshSafeBoxToken({ safeToken }).catch(logged('new token'));
    // A failed renewal passes undefined here, which leaves the old token in place.
    refreshSafeToken(state, answer?.refresh_safe_token);
  },

  /** For transfers behind the lock: unlike a renewal, it doesn't say that the user is there. */
  async keepSafeToken(): Promise<void> {
    const context = spaceOf('safebox').addressContext?.();
    await downloadUrlService.getSingleUrl([], context).catch(logged('token for transfers'));
  },

  async sendVerifyCode(_: Context, to: { verify_type: number; verify_id: string }): Promise<void> {
    await drive()
      .sendSafeBoxVerifyCode({ verifyType: to.verify_type, verifyId: to.verify_id })
      .catch(told('发送验证码失败'));
  },

  // A failure is shown to the user and becomes undefined, which `Boolean` turns into false, so the
  // caller needs no catch.
  checkVerifyCode(
    _: Context,
    code: { verify_type: number; verify_id: string; verify_code: string },
  ): Promise<boolean> {
    const { verify_type: verifyType, verify_id: verifyId, verify_code: verifyCode } = code;
    return drive()
      .checkSafeBoxVerifyCode({ verifyType, verifyId, verifyCode })
      .catch(told('验证码校验失败'))
      .then(Boolean);
  },

  async verifyQuestion({ state }: Context, { items }: { items: SafeAnswer[] }): Promise<boolean> {
    // Has three outcomes: a right answer brings a token, a wrong one shows the tries left, and a
    // failed request has already been told, so no second message follows.
    const answer = await drive().checkSafeBoxQuestion({ items }).catch(told());
    if (answer?.is_correct) refreshSafeToken(state, answer.safe_token);
    else if (answer) zvToast.error(`校验错误，还有${answer.fail_retry_count ?? 0}次机会`);
    return Boolean(answer?.is_correct);
  },

  /** A silent check only proves the user: nothing opens by it. */
  async verifyPwd(
    { state }: Context,
    check: { safeKey: string; silent?: boolean },
  ): Promise<boolean> {
    const answer = await drive().checkSafeBoxPassword(check).catch(told());
    if (!answer?.is_correct) {
      if (answer) zvToast.error(`密码错误，还有${answer.fail_retry_count ?? 0}次机会`);
      return false;
    }
    // Kept for a silent check as well, because `modifyPwd` and `setStrategy` send this key later.
    saveSafeKey(state, check.safeKey);
    refreshSafeToken(state, answer.safe_token);
    if (!check.silent) state.loginTimeout = false;
    return true;
  },

  async setPwd(
    { state }: Context,
    wish: { safe_key: string; safe_strategy: SafeStrategy; reset_password?: boolean },
  ): Promise<void> {
    // Isn't caught: after a failure the caller is told by the rejection, and neither token nor key
    // is stored.
    const answer = await drive().setSafeBoxPassword({
      safeKey: wish.safe_key,
      safeStrategy: wish.safe_strategy,
      isResetPwd: wish.reset_password,
    });
    refreshSafeToken(state, answer.safe_token);
    saveSafeKey(state, wish.safe_key);
  },

  async modifyPwd({ state }: Context, { safeKey }: { safeKey: string }): Promise<void> {
    // Must come first: if the renewal is refused, the rejection ends the action before the
    // password is changed.
    await requireUser(state);
    await drive().modifySafeBoxPassword({ oldSafeKey: state.safeKey, newSafeKey: safeKey });
    // Waits for the service to accept, or the next change would send an old key that it doesn't
    // know.
    saveSafeKey(state, safeKey);
  },

  async setStrategy({ state }: Context, wish: { safe_strategy: SafeStrategy }): Promise<void> {
    const isSafebox = state.keyType === KeyType.safeKey;
    // Under `indepToken` no safebox token is renewed; the independent token goes out as the key.
    if (isSafebox) await requireUser(state);
    const safeKey = isSafebox ? state.safeKey : state.indepToken;
    const answer = await drive().setSafeBoxStrategy({ safeKey, safeStrategy: wish.safe_strategy });
    // Stores what the service answers, not what was wished. Without a strategy in the answer it is
    // unknown again.
    state.safeStrategy = answer.safe_strategy ?? null;
  },
};

/**
 * The key proves the password however long ago that was given. The token says whether its user is still
 * there: one that has ended locks the safebox.
 */
async function requireUser(state: AccessState): Promise<void> {
  const { refresh_safe_token } = await drive().refreshSafeBoxToken({ safeToken: state.safeToken });
  refreshSafeToken(state, refresh_safe_token);
}

/**
 * Tokens enter the state here, so that the cookie changes with it. An empty or missing one changes
 * neither.
 */
function refreshSafeToken(state: AccessState, token: string | undefined): void {
  if (!token) return;
  state.safeToken = token;
  cookie.set(COOKIE, token, { domain: constants.DOMAIN });
}

/**
 * Sets `keyType` back too; otherwise `setStrategy` would go on sending an earlier independent
 * token after the password was accepted.
 */
function saveSafeKey(state: AccessState, safeKey: string): void {
  Object.assign(state, { safeKey, keyType: KeyType.safeKey });
}

/**
 * `void` makes the handler give undefined, which callers read as no answer.
 */
function logged(what: string) {
  return ({ ret }: SdkError): undefined => void logger.log(`no ${what}: ${ret}`);
}

function told(fallback?: string) {
  return (failure: unknown): undefined => void tellFailure(failure, fallback);
}
