import type { Credentials, LoginType, NetProxyData, Session } from '../records';

/** What the form is filled with. */
export interface ScreenFacts {
  notice?: string;
  last?: { login_type: LoginType; account: string };
  proxy?: NetProxyData;
  /** Address of the service, unless it is the user's own. */
  service?: string;
}

/** From the login program to its sign-in screen. */
export type ToScreen = { kind: 'open'; facts: ScreenFacts } | { kind: 'front' };

/** From the sign-in screen to the login program. */
export type FromScreen =
  | { kind: 'shown' }
  | { kind: 'signed-in'; session: Session; staySignedIn: boolean }
  | { kind: 'proxy'; proxy: NetProxyData }
  | { kind: 'cancelled' }
  | { kind: 'failed'; text: string };

export type Outcome = { ok: true } | { ok: false; text: string; isRefused: boolean };

/** What the page of the sign-in screen can ask for. */
export interface SignInDesk {
  readFacts(): ScreenFacts;
  signIn(credentials: Credentials, staySignedIn: boolean): Promise<Outcome>;
  register(account: Credentials & { nick_name: string }, staySignedIn: boolean): Promise<Outcome>;
  setProxy(proxy: NetProxyData): void;
  /** Resolves once the service answers. */
  answered(): Promise<void>;
  openOwnDrive(): void;
}
