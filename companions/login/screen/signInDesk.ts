import { AccountRefusal, type AccountService } from '../accountService';
import type { Credentials, NetProxyData, Session } from '../records';
import type { ScreenFacts } from './messages';

export type Outcome = { ok: true } | { ok: false; text: string; isRefused: boolean };

/** What the page of the sign-in screen can ask for. */
export interface SignInDesk {
  readFacts(): ScreenFacts;
  signIn(credentials: Credentials, staySignedIn: boolean): Promise<Outcome>;
  register(account: Credentials & { nick_name: string }, staySignedIn: boolean): Promise<Outcome>;
  setProxy(proxy: NetProxyData): void;
}

export interface SignInDeskParts {
  facts: ScreenFacts;
  accounts: AccountService;
  onSignedIn(session: Session, staySignedIn: boolean): void;
  onProxy(proxy: NetProxyData): void;
}

export function createSignInDesk(parts: SignInDeskParts): SignInDesk {
  const settle = async (asked: Promise<Session>, staySignedIn: boolean): Promise<Outcome> => {
    try {
      parts.onSignedIn(await asked, staySignedIn);
      return { ok: true };
    } catch (error) {
      const { message: text } = error as Error;
      return { ok: false, text, isRefused: error instanceof AccountRefusal };
    }
  };
  return {
    readFacts: () => parts.facts,
    signIn: (credentials, stay) => settle(parts.accounts.signIn(credentials), stay),
    register: (account, stay) => settle(parts.accounts.register(account), stay),
    setProxy: (proxy) => parts.onProxy(proxy),
  };
}
