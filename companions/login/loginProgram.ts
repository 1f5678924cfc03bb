import type { CompanionConnection, CompanionRequest } from '@protocol/frames/companionConnection';
import { IPCMessageCommand, IPCMessageType } from '@protocol/frames/ipcMessage';
import { frontCodes, refreshFailures, type LoginErrorData } from '@protocol/frames/loginRecords';
import { AccountRefusal, ServiceUnreachable, type AccountService } from './accountService';
import type { Memory } from './memory';
import type { Credentials, LeftSession, NetProxyData, Session } from './records';
import { TicketKeeper } from './ticketKeeper';

export type ScreenState = 'none' | 'coming' | 'shown';

export interface SignedIn {
  session: Session;
  staySignedIn: boolean;
}

/** Asks the user to sign in. Rejects with `SignInCancelled` when they close the window. */
export interface SignInScreen {
  /**
   * `notice` tells why a remembered session did not do. `onBegun` hears that the user has sent off
   * an account, before anybody knows whether it is let in.
   */
  ask(notice: string | undefined, onBegun: () => void): Promise<SignedIn>;
  bringForward(): ScreenState;
  close(): void;
}

export class SignInCancelled extends Error {}

export interface LoginProgramParts {
  connection: CompanionConnection;
  accounts: AccountService;
  memory: Memory;
  screen: SignInScreen;
  /** Signs in with these instead of the screen, unless the user has just left their account. */
  credentials?: Credentials;
  /** The service runs on this machine, so one that is gone is about to be started again. */
  isServiceHere?: boolean;
  log(line: string): void;
  end(): void;
}

const noProxy: NetProxyData = {
  proxy_type: 'none',
  url: '',
  net_port: '',
  user: '',
  password: '',
};

const done = { errcode: 0, errmsg: '' };
const SIGN_OUT_PATIENCE = 1_000;
/** While everything starts at once, the service may need longer than one request's patience. */
const SERVICE_START_PATIENCE = 20_000;
/** Somebody sits before an empty screen meanwhile. */
const SERVICE_RESTART_PATIENCE = 5_000;
const RETRY_INTERVAL = 500;
/** So often a service that was out of reach is looked for while the screen is open. */
const COMEBACK_INTERVAL = 3_000;

/** The login program's side of the conversation with the client. */
export class LoginProgram {
  private readonly keeper: TicketKeeper;
  private staysSignedIn = true;
  private signingIn = false;
  private wasDoubted = false;

  constructor(private readonly parts: LoginProgramParts) {
    this.keeper = new TicketKeeper(parts.accounts, {
      onFresh: (session) => this.onFreshTickets(session),
      onRefused: () => this.parts.memory.forgetSession(),
    });
    parts.connection.on('request', (request: CompanionRequest) => {
      this.onRequest(request).catch((error) => parts.log(`request ${request.cmd}: ${error}`));
    });
    parts.connection.on('close', () => void this.end());
  }

  private async onRequest({ cmd, data, respond }: CompanionRequest): Promise<void> {
    const { memory, screen } = this.parts;
    const answer = () => respond({ cmd, ...done });
    switch (cmd) {
      case IPCMessageCommand.REQUEST_LOGIN:
        if ((data as { request_type?: string } | null)?.request_type === 'switch account') {
          if (await this.forgetSession()) memory.switchAccount();
          answer();
          return;
        }
        answer();
        await this.signIn();
        return;
      case IPCMessageCommand.REFRESH_TOKEN:
        respond({ cmd, ...(await this.refresh()) });
        return;
      case IPCMessageCommand.SERVER_LOGIN_ERROR:
        if ((data as LoginErrorData | null)?.isUnreachable) this.doubtSession();
        else await this.forgetSession();
        answer();
        return;
      case IPCMessageCommand.NET_PROXY_CHANGE:
        memory.setProxy({ ...noProxy, ...(data as NetProxyData) });
        answer();
        return;
      case IPCMessageCommand.REQUSET_NET_PROXY:
        answer();
        this.notify(IPCMessageCommand.NOTIFY_NET_PROXY, memory.proxy ?? noProxy);
        return;
      case IPCMessageCommand.REQUEST_ORDER_FRONT:
        respond({ cmd, errcode: frontCodes[screen.bringForward()], errmsg: '' });
        return;
      case IPCMessageCommand.SERVER_QUIT:
        answer();
        await this.end();
    }
  }

  private async signIn(): Promise<void> {
    if (this.signingIn) return;
    this.signingIn = true;
    this.signOutLeft();
    try {
      const session = await this.findSession();
      this.signOutLeft();
      this.keeper.keep(session);
      const { login_type, uin, st, stkey, web_st, tolli_code } = session;
      const tickets = { login_type, uin, st, stkey, web_st, tolli_code };
      this.notify(IPCMessageCommand.NOTIFY_LOGIN_INFO, tickets);
    } catch (error) {
      this.notifyQuit(error as Error);
    } finally {
      this.signingIn = false;
    }
  }

  private async findSession(): Promise<Session> {
    const { accounts, credentials, memory, screen } = this.parts;
    const isSwitching = memory.takeSwitch();
    const remembered = this.rememberedSession();
    let notice: string | undefined;
    let waiting: Session | undefined;
    this.wasDoubted = remembered?.expires === 0;
    if (remembered && !isSwitching) {
      try {
        return await this.renew(remembered);
      } catch (error) {
        if (error instanceof AccountRefusal) memory.forgetSession();
        else waiting = remembered;
        notice = (error as Error).message;
      }
    }
    if (credentials && !isSwitching) {
      const signIn = () => accounts.signIn(credentials);
      const session = await whileServiceStarts(signIn, SERVICE_START_PATIENCE);
      memory.remember(session, true);
      return session;
    }
    const { session, staySignedIn } = await (waiting
      ? this.askOrGoOn(notice, waiting)
      : screen.ask(notice, () => {}));
    this.staysSignedIn = staySignedIn;
    if (remembered && remembered.uin !== session.uin) memory.leave(remembered);
    memory.remember(session, staySignedIn);
    return session;
  }

  /**
   * Goes on with the remembered session when the service is in reach before the user has sent off an
   * account. From then on only that one counts: it may be somebody else's.
   */
  private async askOrGoOn(notice: string | undefined, session: Session): Promise<SignedIn> {
    const { accounts, memory, screen } = this.parts;
    let isUsersTurn = false;
    const leaveToUser = () => {
      isUsersTurn = true;
    };
    const answer = screen.ask(notice, leaveToUser).finally(leaveToUser);
    const comeback = async () => {
      while (!isUsersTurn) {
        await wait(COMEBACK_INTERVAL);
        if (isUsersTurn) break;
        try {
          const fresh = await accounts.refresh(session);
          if (isUsersTurn) break;
          screen.close();
          return { session: fresh, staySignedIn: true };
        } catch (error) {
          if (!(error instanceof AccountRefusal)) continue;
          if (!isUsersTurn) memory.forgetSession();
          break;
        }
      }
      return answer;
    };
    return Promise.race([answer, comeback()]);
  }

  /** A program that took the place of one that died goes on with the remembered session. */
  private async refresh(): Promise<typeof done> {
    const { session } = this.parts.memory;
    if (!this.keeper.session && session) this.keeper.keep(session);
    try {
      await this.keeper.refresh();
      return done;
    } catch (error) {
      const reason = error instanceof ServiceUnreachable ? 'unreachable' : 'refused';
      return { errcode: refreshFailures[reason], errmsg: (error as Error).message };
    }
  }

  /**
   * The client could not reach the service. The session stays, but the next start asks the service
   * first, and shows the screen with its proxy form when that fails or has not helped before. An
   * account of the settings needs no screen.
   */
  private doubtSession(): void {
    const { credentials, memory } = this.parts;
    this.keeper.release();
    if (memory.session) memory.remember({ ...memory.session, expires: 0 }, true);
    if (this.wasDoubted && !credentials) memory.switchAccount();
  }

  private rememberedSession(): Session | undefined {
    const { credentials, memory } = this.parts;
    const { session } = memory;
    if (!session || !credentials) return session;
    const isSame =
      session.account === credentials.account && session.login_type === credentials.login_type;
    return isSame ? session : undefined;
  }

  /** Tickets that last a while yet are used as they are, without asking anybody. */
  private async renew(session: Session): Promise<Session> {
    if (session.expires - Date.now() / 1000 > 60) return session;
    const { accounts, memory, isServiceHere } = this.parts;
    const refresh = () => accounts.refresh(session);
    const fresh = await whileServiceStarts(refresh, isServiceHere ? SERVICE_RESTART_PATIENCE : 0);
    memory.remember(fresh, true);
    return fresh;
  }

  /**
   * A sign-in that the user ended themselves needs no explanation. After any other failure trying
   * again would fail again, so the program ends once the client knows.
   */
  private notifyQuit(error: Error): void {
    if (error instanceof SignInCancelled) {
      this.notify(IPCMessageCommand.CLIENT_QUIT);
      return;
    }
    this.parts.log(`sign-in: ${error.message}`);
    const data = { errmsg: error.message };
    const body = { cmd: IPCMessageCommand.CLIENT_QUIT, data };
    this.parts.connection.send(IPCMessageType.LOGIN, body, () => void this.end());
  }

  private onFreshTickets(session: Session): void {
    if (this.staysSignedIn) this.parts.memory.remember(session, true);
    const { st, stkey, web_st } = session;
    this.notify(IPCMessageCommand.NOTIFY_REFRESH_TOKEN, { st, stkey, web_st });
  }

  /** Answers false when the session had already ended by itself. */
  private async forgetSession(): Promise<boolean> {
    const { memory } = this.parts;
    const session = this.keeper.session ?? memory.session;
    this.keeper.release();
    if (!session) return false;
    memory.leave(session);
    const wasAlive = this.signOut(session).catch(() => true);
    return Promise.race([wasAlive, wait(SIGN_OUT_PATIENCE).then(() => true)]);
  }

  /** Answers false when the session had already ended. Rejects when the service is out of reach. */
  private async signOut(session: LeftSession): Promise<boolean> {
    const { accounts, memory } = this.parts;
    const wasAlive = await accounts.signOut(session).then(
      () => true,
      (error: unknown) => {
        if (error instanceof AccountRefusal) return false;
        throw error;
      },
    );
    memory.forgetLeft(session);
    return wasAlive;
  }

  /** Sessions that were left while the service was away would stay open in the user's browser. */
  private signOutLeft(): void {
    for (const session of this.parts.memory.left) {
      whileServiceStarts(() => this.signOut(session), SERVICE_START_PATIENCE).catch(
        (error: Error) => this.parts.log(`sign-out: ${error.message}`),
      );
    }
  }

  private notify(cmd: number, data?: unknown): void {
    this.parts.connection.send(IPCMessageType.LOGIN, { cmd, data });
  }

  private async end(): Promise<void> {
    this.keeper.release();
    this.parts.screen.close();
    await this.parts.connection.close();
    this.parts.end();
  }
}

/** Asks until the service answers, and again for at most so many milliseconds. */
async function whileServiceStarts<Answer>(
  ask: () => Promise<Answer>,
  patience: number,
): Promise<Answer> {
  const end = Date.now() + patience;
  for (;;) {
    try {
      return await ask();
    } catch (error) {
      if (!(error instanceof ServiceUnreachable) || Date.now() >= end) throw error;
      await wait(RETRY_INTERVAL);
    }
  }
}

function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
