import { within } from '@base/functions';
import type { CompanionConnection, CompanionRequest } from '@protocol/frames/companionConnection';
import { IPCMessageCommand, IPCMessageType } from '@protocol/frames/ipcMessage';
import { frontCodes, refreshFailures } from '@protocol/frames/loginRecords';
import { AccountRefusal, ServiceUnreachable, type AccountService } from './accountService';
import type { Memory } from './memory';
import type { Credentials, KnownSession, LeftSession, NetProxyData, Session } from './records';
import { TicketKeeper } from './ticketKeeper';

export type ScreenState = 'none' | 'coming' | 'shown';

export interface SignedIn {
  session: Session;
  staySignedIn: boolean;
}

/** Asks the user to sign in. Rejects with `SignInCancelled` when they close the window. */
export interface SignInScreen {
  /** `notice` tells why the remembered session did not do. */
  ask(notice: string | undefined): Promise<SignedIn>;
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
/** So often a service that was away is told of the sessions that are over. */
const SIGN_OUT_INTERVAL = 20_000;

/**
 * The login program's side of the conversation with the client. It waits for no service: the client asks
 * again.
 */
export class LoginProgram {
  private readonly keeper: TicketKeeper;
  private staysSignedIn = true;
  private signingIn = false;
  /** Why the user has to sign in again. */
  private notice: string | undefined;

  constructor(private readonly parts: LoginProgramParts) {
    this.keeper = new TicketKeeper(parts.accounts, {
      onFresh: (session) => this.onFreshTickets(session),
      onRefused: ({ message }) => {
        this.notice = message;
        parts.memory.forgetSession();
      },
    });
    setInterval(() => this.signOutLeft(), SIGN_OUT_INTERVAL).unref();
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
        respond({ cmd, ...(await this.refresh(data as LeftSession | null)) });
        return;
      case IPCMessageCommand.SERVER_LOGIN_ERROR:
        await this.forgetSession();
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
      this.keeper.keep(session);
      const { login_type, account, uin, st, stkey, web_st, tolli_code } = session;
      const tickets = { login_type, account, uin, st, stkey, web_st, tolli_code };
      this.notify(IPCMessageCommand.NOTIFY_LOGIN_INFO, tickets);
    } catch (error) {
      this.notifyQuit(error as Error);
    } finally {
      this.signingIn = false;
    }
  }

  /** The tickets of a known one are used as they are: the client has ended ones replaced. */
  private async findSession(): Promise<KnownSession> {
    const { accounts, credentials, memory, screen } = this.parts;
    if (!memory.takeSwitch()) {
      // The service may go away right after a sign-in that is not to be remembered.
      const known = this.keeper.session ?? this.rememberedSession();
      if (known) return known;
      if (credentials) {
        const session = await accounts.signIn(credentials);
        memory.remember(session, true);
        return session;
      }
    }
    const { session, staySignedIn } = await screen.ask(this.notice);
    this.notice = undefined;
    this.staysSignedIn = staySignedIn;
    memory.remember(session, staySignedIn);
    return session;
  }

  /**
   * A program that took the place of one that died goes on with the remembered session. `signIn` is that
   * of a user who has signed in again on a page of the service.
   */
  private async refresh(signIn: LeftSession | null): Promise<typeof done> {
    const { session } = this.parts.memory;
    if (signIn) this.keeper.keep(signIn);
    else if (!this.keeper.session && session) this.keeper.keep(session);
    try {
      await this.keeper.refresh();
      return done;
    } catch (error) {
      const reason = error instanceof ServiceUnreachable ? 'unreachable' : 'refused';
      return { errcode: refreshFailures[reason], errmsg: (error as Error).message };
    }
  }

  private rememberedSession(): Session | undefined {
    const { credentials, memory } = this.parts;
    const { session } = memory;
    if (!session || !credentials) return session;
    const isSame =
      session.account === credentials.account && session.login_type === credentials.login_type;
    return isSame ? session : undefined;
  }

  /**
   * A sign-in that the user ended themselves needs no explanation. After a refusal trying again would fail
   * again, so the program ends once the client knows.
   */
  private notifyQuit(error: Error): void {
    if (error instanceof SignInCancelled) {
      this.notify(IPCMessageCommand.CLIENT_QUIT);
      return;
    }
    this.parts.log(`sign-in: ${error.message}`);
    const mayTryAgain = error instanceof ServiceUnreachable || undefined;
    const data = { errmsg: error.message, mayTryAgain };
    const body = { cmd: IPCMessageCommand.CLIENT_QUIT, data };
    this.parts.connection.send(IPCMessageType.LOGIN, body, () => void (mayTryAgain || this.end()));
  }

  private onFreshTickets(session: Session): void {
    if (this.staysSignedIn) this.parts.memory.remember(session, true);
    const { uin, st, stkey, web_st } = session;
    this.notify(IPCMessageCommand.NOTIFY_REFRESH_TOKEN, { uin, st, stkey, web_st });
  }

  /** Answers false when the session had already ended by itself. */
  private async forgetSession(): Promise<boolean> {
    const { memory } = this.parts;
    const session = this.keeper.session ?? memory.session;
    this.keeper.release();
    if (!session) return false;
    memory.leave(session);
    const wasAlive = this.signOut(session).catch(() => true);
    return within(wasAlive, SIGN_OUT_PATIENCE, () => true);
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
      this.signOut(session).catch((error: Error) => this.parts.log(`sign-out: ${error.message}`));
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
