import { openOwnDrive } from '@base/client/openOwnDrive';
import { AccountRefusal, type AccountService } from '../accountService';
import type { NetProxyData, Session } from '../records';
import type { Outcome, ScreenFacts, SignInDesk } from './messages';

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
    answered: () => parts.accounts.answered(),
    openOwnDrive,
  };
}
