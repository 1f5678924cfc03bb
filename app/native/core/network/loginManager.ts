import { resultCodes, type LoginInfoItem } from '@protocol';
import { CommandFailure, coreCodes } from '../coreCodes';
import { LoginError } from './loginError';

/** Keyed by the numbers of `LoginInfoItem`. */
export type LoginInfoMap = Record<number, string>;

export interface Session {
  uin: string;
  ticket: string;
}

interface OpenedSession {
  loginType: number;
  info: LoginInfoMap;
}

export type OpenSession = (loginType: number, info: LoginInfoItem[]) => Promise<OpenedSession>;

const keys = { uin: 2, code: 13, st: 23, stkey: 27, accessToken: 39, accessTokenEnds: 40 } as const;
const tickets = [keys.st, keys.stkey, keys.uin, keys.code];

/** After these the tickets open no session any more; everything else may pass. */
const finalCodes = new Set<number>([resultCodes.sessionEnded, resultCodes.wrongTicket]);

/** The session is renewed when this part of its time has passed. */
const RENEWAL = 0.8;
const RENEWAL_RETRY = 5 * 60_000;
const LONGEST_TIMER = 2 ** 31 - 1;

/** Opens the session of the signed-in user and keeps it open with the tickets it is given. */
export class LoginManager {
  private info_: LoginInfoMap = {};
  private loginType_ = 0;
  private renewal_: Promise<void> | undefined;
  private recovery_: Promise<void> | undefined;
  private endWait_: (failure?: CommandFailure) => void = () => {};
  private renewalTimer_: NodeJS.Timeout | undefined;
  private relogin_: () => void = () => {};
  private accessToken_: (token: string, expires: string) => void = () => {};

  constructor(
    private readonly open_: OpenSession,
    private readonly now_: () => number = Date.now,
  ) {}

  get session(): Session | undefined {
    const { [keys.uin]: uin, [keys.accessToken]: ticket } = this.info_;
    return uin && ticket ? { uin, ticket } : undefined;
  }

  setLoginType(type: number | undefined): void {
    this.loginType_ = type ?? 0;
  }

  /**
   * `relogin` is called when the session has ended and the tickets no longer open another one: the commands
   * wait for fresh ones. `accessToken` is called whenever the session was renewed.
   */
  loginMap(
    info: LoginInfoMap,
    succeeded: (loginType: number, info: LoginInfoMap) => void,
    failed: (error: LoginError, info: LoginInfoMap) => void,
    relogin: () => void,
    accessToken: (token: string, expires: string) => void,
  ): void {
    this.relogin_ = relogin;
    this.accessToken_ = accessToken;
    this.info_ = { ...info };
    this.openSession_().then(
      () => succeeded(this.loginType_, { ...this.info_ }),
      (error: unknown) => failed(new LoginError(error), { ...info }),
    );
  }

  /** Fresh tickets renew the session as soon as both of them are set. */
  setLoginInfoByType(type: number, value: string): void {
    this.info_[type] = value;
    if (type !== keys.st && type !== keys.stkey) return;
    clearTimeout(this.renewalTimer_);
    this.renewLater_(0);
    this.endWait_();
  }

  /**
   * For a command that was told that the session has ended. It goes on once there is another, however long
   * the user is away.
   */
  async renewEnded(endedTicket: string): Promise<void> {
    if (this.session?.ticket !== endedTicket) return;
    this.recovery_ ??= this.recover_().finally(() => (this.recovery_ = undefined));
    await this.recovery_;
  }

  stopAwaitingTickets(): void {
    this.endWait_(new CommandFailure(coreCodes.noFreshTickets));
  }

  close(): void {
    clearTimeout(this.renewalTimer_);
    this.endWait_(new CommandFailure(coreCodes.closed));
    this.info_ = {};
  }

  private async recover_(): Promise<void> {
    while (!(await this.tryTickets_())) await this.freshTickets_();
  }

  /** Answers false when the service refuses them for good. */
  private async tryTickets_(): Promise<boolean> {
    try {
      await this.renew_();
      return true;
    } catch (error) {
      if (error instanceof CommandFailure && finalCodes.has(error.code)) return false;
      throw error;
    }
  }

  private freshTickets_(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.endWait_ = (failure) => (failure ? reject(failure) : resolve());
      this.relogin_();
    });
  }

  /** One renewal serves everybody who waits for it. */
  private renew_(): Promise<void> {
    this.renewal_ ??= this.openSession_()
      .then(() => this.accessToken_(this.info_[keys.accessToken], this.info_[keys.accessTokenEnds]))
      .finally(() => (this.renewal_ = undefined));
    return this.renewal_;
  }

  private async openSession_(): Promise<void> {
    const { [keys.st]: tried } = this.info_;
    const items = tickets.map((key) => ({ key, value: String(this.info_[key] ?? '') }));
    let opened: OpenedSession;
    try {
      opened = await this.open_(
        this.loginType_,
        items.filter(({ value }) => value),
      );
    } catch (error) {
      const { [keys.st]: latest } = this.info_;
      // Fresh ones have come meanwhile.
      if (latest && latest !== tried) return this.openSession_();
      throw error;
    }
    if (!opened.info[keys.accessToken]) throw new CommandFailure(coreCodes.unreadableAnswer);
    // Tickets that were set while the service answered are newer than the ones it repeats.
    const { [keys.st]: st, [keys.stkey]: stkey } = this.info_;
    this.info_ = { ...this.info_, ...opened.info };
    if (st) this.info_[keys.st] = st;
    if (stkey) this.info_[keys.stkey] = stkey;
    const left = Number(this.info_[keys.accessTokenEnds]) * 1000 - this.now_();
    if (left > 0) this.renewLater_(left * RENEWAL);
  }

  private renewLater_(milliseconds: number): void {
    clearTimeout(this.renewalTimer_);
    const wait = Math.min(milliseconds, LONGEST_TIMER);
    this.renewalTimer_ = setTimeout(() => {
      this.renew_().catch(() => this.renewLater_(RENEWAL_RETRY));
    }, wait).unref();
  }
}
