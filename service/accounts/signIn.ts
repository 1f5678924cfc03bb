import {
  resultCodes,
  type LoginInfoItem,
  type RelqLoginMsgReq,
  type RelqLoginMsgRsp,
} from '@protocol';
import { FIRST_SPACE } from '../commands/limits';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { Account, AccountKind } from '../store/accounts';
import { newKey } from '../store/keys';
import type { Ticket } from '../store/tickets';
import { hashPassword, passwordMatches } from './passwords';
import { waitText, WrongTries } from './wrongTries';

const HOUR = 60 * 60 * 1000;
const day = 24 * HOUR;
const MACHINE_KNOWN_FOR = 365 * day;

/** How long tickets hold, in milliseconds. */
export interface TicketLifetimes {
  /** Tickets of a sign-in, with which sessions are opened and renewed. */
  signIn: number;
  /** The ticket that gets new ones without a password. */
  refresh: number;
  /** The ticket that commands carry. */
  session: number;
}

export const usualLifetimes: TicketLifetimes = {
  signIn: 7 * day,
  refresh: 90 * day,
  session: 7 * day,
};

/** The tickets with which the login program and the client prove who signed in. */
export interface SignInTickets {
  login_type: AccountKind;
  account: string;
  uin: number;
  nick_name: string;
  st: string;
  stkey: string;
  web_st: string;
  tolli_code: string;
  refresh_ticket: string;
  /** Unix seconds. */
  expires: number;
}

/** From where somebody signs in. */
export interface SignInPlace {
  network: string;
  /** A secret of the program or browser, by which it is known again. */
  machine?: string;
}

/** A failure of registering or signing in, as a person reads it. */
export class SignInError extends Error {
  constructor(
    readonly status: number,
    readonly ret: number,
    message: string,
  ) {
    super(message);
  }
}

export const signInErrors = {
  badAccount: [400, 410001, '账号应为 2 到 64 个字符，且不含空格'],
  badPassword: [400, 410002, '密码应为 6 到 128 个字符'],
  accountTaken: [409, 410003, '该账号已被注册'],
  wrongPassword: [401, 410004, '账号或密码错误'],
  ticketEnded: [401, 410005, '登录已过期，请重新登录'],
} as const;

const keys = {
  state: 1,
  uin: 2,
  uid: 3,
  openid: 14,
  refreshToken: 15,
  refreshTokenMade: 16,
  refreshTokenEnds: 17,
  isFirst: 18,
  st: 23,
  stkey: 27,
  accessToken: 39,
  accessTokenEnds: 40,
} as const;

const loginTypes: Record<AccountKind, number> = { kesh: 6, tolli: 2 };

/** Accounts, their sign-ins and the sessions that commands belong to. */
export class SignIn {
  readonly wrongTries: WrongTries;

  constructor(
    private readonly store: Store,
    private readonly now: () => number,
    private readonly lifetimes: TicketLifetimes,
  ) {
    this.wrongTries = new WrongTries(now);
  }

  async register(
    kind: AccountKind,
    name: string,
    password: string,
    nickname: string,
    { network, machine = '' }: SignInPlace = { network: '' },
  ): Promise<SignInTickets> {
    if (!/^\S{2,64}$/u.test(name)) throw signInError('badAccount');
    if (password.length < 6 || password.length > 128) throw signInError('badPassword');
    if (this.store.accounts.byName(kind, name)) throw signInError('accountTaken');
    const hash = await hashPassword(password, network);
    return this.store.transaction(() => {
      if (this.store.accounts.byName(kind, name)) throw signInError('accountTaken');
      const account = this.store.accounts.add({
        kind,
        name,
        nickname: nickname.trim().slice(0, 64) || name,
        password: hash,
        totalSpace: FIRST_SPACE,
      });
      this.knowMachine(account.uin, machine);
      return this.issueTickets(account, newKey());
    });
  }

  /** Who guesses keeps neither other networks out nor a machine that the account has signed in from. */
  async signIn(
    kind: AccountKind,
    name: string,
    password: string,
    { network, machine = '' }: SignInPlace,
  ): Promise<SignInTickets> {
    const guessed = `${kind} ${name.toLowerCase()}`;
    const account = this.store.accounts.byName(kind, name);
    const isKnown = account && this.knowsMachine(account.uin, machine);
    const guesser = isKnown ? `machine ${machine}` : network;
    const wait = this.wrongTries.waitFor(guesser, guessed);
    if (wait > 0) {
      // Somebody else may have guessed there.
      const where = isKnown ? '' : '你所在的网络中';
      throw new SignInError(429, 410006, where + waitText(wait));
    }
    // Counted before the slow check, so that many tries at once are counted too.
    this.wrongTries.add(guesser, guessed);
    const isRight = await passwordMatches(password, account?.password, guesser);
    if (!account || !isRight) throw signInError('wrongPassword');
    this.wrongTries.forget(guesser, guessed);
    return this.store.transaction(() => {
      this.knowMachine(account.uin, machine);
      return this.issueTickets(account, newKey());
    });
  }

  /** Outlives the sign-in. */
  knowMachine(uin: number, machine: string): void {
    if (!machine) return;
    const ticket = machineTicket(uin, machine);
    this.store.tickets.keep('machine', ticket, uin, 'machine', MACHINE_KNOWN_FOR);
  }

  knowsMachine(uin: number, machine: string): boolean {
    return Boolean(this.store.tickets.find('machine', machineTicket(uin, machine)));
  }

  /**
   * New tickets for the same sign-in. The refresh ticket holds until its end, so that an answer
   * that gets lost costs nobody their sign-in. `pageTicket` is that of a login page in the client.
   */
  refresh(uin: number, refreshTicket: string, pageTicket: string): SignInTickets {
    return this.store.transaction(() => {
      const { tickets } = this.store;
      const ticket =
        tickets.find('refresh', refreshTicket) ?? tickets.find('client sign-in', pageTicket);
      const account = ticket?.uin === uin ? this.store.accounts.byUin(uin) : undefined;
      if (!ticket || !account) throw signInError('ticketEnded');
      return this.issueTickets(account, ticket.session);
    });
  }

  /** Ends the sign-in that the refresh ticket belongs to, with all its sessions. */
  signOut(uin: number, refreshTicket: string): void {
    this.store.transaction(() => {
      const ticket = this.store.tickets.find('refresh', refreshTicket);
      if (ticket?.uin !== uin) throw signInError('ticketEnded');
      this.store.tickets.endSession(ticket.session);
    });
  }

  /** The command `RelqLogin`: opens or renews a session with the tickets of a sign-in. */
  openSession(request: RelqLoginMsgReq): RelqLoginMsgRsp {
    return this.store.transaction(() => {
      const info = new Map((request.info ?? []).map(({ key, value }) => [key, value ?? '']));
      const { ticket, account } = this.checkTickets(info);
      if (request.login_type !== loginTypes[account.kind])
        throw new Refusal(resultCodes.wrongTicket);
      const now = this.now();
      const { refresh, session } = this.lifetimes;
      const issue = this.store.tickets.issue.bind(this.store.tickets);
      const answer: [number, string | number][] = [
        [keys.state, 1],
        [keys.uin, account.uin],
        [keys.uid, account.uin],
        [keys.openid, account.openid],
        [keys.refreshToken, issue('account refresh', account.uin, ticket.session, refresh)],
        [keys.refreshTokenMade, seconds(now)],
        [keys.refreshTokenEnds, seconds(now + refresh)],
        [keys.isFirst, account.first_sign_in_ended ? 0 : 1],
        [keys.st, info.get(keys.st)!],
        [keys.stkey, info.get(keys.stkey)!],
        [keys.accessToken, issue('session', account.uin, ticket.session, session)],
        [keys.accessTokenEnds, seconds(now + session)],
      ];
      return { login_type: request.login_type, info: answer.map(infoItem) };
    });
  }

  /** Who sends a request with this `Authorization` header: `Ticket <uin> <session ticket>`. */
  sessionOf(authorization = ''): { account: Account; session: string } {
    const [, uin, sessionTicket] = /^Ticket (\d{1,16}) (\S+)$/.exec(authorization) ?? [];
    const ticket = this.store.tickets.find('session', sessionTicket ?? '');
    const account = ticket?.uin === Number(uin) ? this.store.accounts.byUin(ticket.uin) : undefined;
    if (!ticket || !account) throw new Refusal(resultCodes.sessionEnded);
    return { account, session: ticket.session };
  }

  private checkTickets(info: Map<number | undefined, string>): {
    ticket: Ticket;
    account: Account;
  } {
    const ticket = this.store.tickets.find('st', info.get(keys.st) ?? '');
    const key = this.store.tickets.find('stkey', info.get(keys.stkey) ?? '');
    const account = ticket && this.store.accounts.byUin(ticket.uin);
    const belongTogether = ticket && ticket.session === key?.session;
    const claimed = info.get(keys.uin);
    if (!account || !belongTogether || (claimed && Number(claimed) !== account.uin)) {
      throw new Refusal(resultCodes.wrongTicket);
    }
    return { ticket, account };
  }

  private issueTickets(account: Account, session: string): SignInTickets {
    const { uin } = account;
    const { signIn, refresh } = this.lifetimes;
    const { tickets } = this.store;
    return {
      login_type: account.kind,
      account: account.name,
      uin,
      nick_name: account.nickname,
      st: tickets.issue('st', uin, session, signIn),
      stkey: tickets.issue('stkey', uin, session, signIn),
      web_st: tickets.issue('web', uin, session, signIn),
      tolli_code: account.kind === 'tolli' ? tickets.issue('code', uin, session, signIn) : '',
      refresh_ticket: tickets.issue('refresh', uin, session, refresh),
      expires: seconds(this.now() + signIn),
    };
  }
}

function machineTicket(uin: number, machine: string): string {
  return `${uin} ${machine}`;
}

function signInError(name: keyof typeof signInErrors): SignInError {
  const [status, ret, message] = signInErrors[name];
  return new SignInError(status, ret, message);
}

function infoItem([key, value]: [number, string | number]): LoginInfoItem {
  return { key, value: String(value) };
}

function seconds(time: number): number {
  return Math.floor(time / 1000);
}
