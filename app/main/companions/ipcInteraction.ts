import type { HttpProxy } from '@bridge/records';
import { assert, delay } from '../common';
import { IPCMessageCommand, IPCMessageType } from '@protocol/frames/ipcMessage';
import { IPCService, type Reply } from './ipcService';
import {
  refreshFailures,
  type FreshTicketData,
  type LoginFailure,
  type NetProxyData,
  type SignInData,
  type SignInProof,
} from '@protocol/frames/loginRecords';

/** A request of the login program, as callers get it. */
export interface Notification<Data> {
  cmd: number;
  data: Data;
}

export interface SignInResult {
  rsp: Notification<SignInData>;
  proxy: HttpProxy | null;
}

export interface Bounds {
  /** Longest silence of the login program during a sign-in, the user's own time apart. */
  connection: number;
  answer: number;
  /** Fresh tickets come from the service. */
  refresh: number;
}

/** The service gives no fresh tickets for this sign-in any more. */
export class SessionRefused extends Error {}

export class LoginProgramSilent extends Error {}

type QuitData = { errmsg?: string; mayTryAgain?: boolean };
type Handler = (message: Notification<unknown>) => void;

const defaultBounds: Bounds = { connection: 30_000, answer: 5_000, refresh: 30_000 };

/**
 * The main process's side of the conversation with the login program. Only one request for the
 * same notification can wait at a time. A request fails when the login program doesn't answer in
 * time; `quit` and `orderFront` then simply resolve.
 */
export class IPCInteraction {
  private readonly listeners_ = new Map<number, Handler>();
  private readonly refreshListeners_: Handler[] = [];
  private refreshRequest_: Promise<Notification<FreshTicketData>> | undefined;
  private proxyRequest_: Promise<Notification<NetProxyData | null>> | undefined;
  /** What a login program that takes the place of one that died is asked first. */
  private resumption_: { cmd: number; data: unknown } | undefined;
  private opened_: IPCService | undefined;

  constructor(
    private readonly open_: () => IPCService = IPCService.singleton,
    private readonly bounds_: Bounds = defaultBounds,
  ) {}

  /** Opens the channel and starts the login program; the first request does it otherwise. */
  open(): void {
    void this.ipc_;
  }

  /** Rejects with a `LoginFailure`; its `from` is "ipc" when the user closed the login window. */
  async login(): Promise<SignInResult> {
    const { NOTIFY_LOGIN_INFO, CLIENT_QUIT, REQUEST_LOGIN } = IPCMessageCommand;
    const data = { request_type: 'login' };
    this.resumption_ = { cmd: REQUEST_LOGIN, data };
    const rsp = await this.whileConnected_(
      this.request_<SignInData | QuitData | null | undefined>(REQUEST_LOGIN, data, [
        NOTIFY_LOGIN_INFO,
        CLIENT_QUIT,
      ]),
    ).finally(() => (this.resumption_ = undefined));
    if (rsp.cmd === CLIENT_QUIT) throw failureOfQuit(rsp.data as QuitData | null);
    this.resumption_ = { cmd: IPCMessageCommand.REFRESH_TOKEN, data: null };
    const proxy = await this.requestNetProxy(this.bounds_.connection);
    return { rsp: rsp as Notification<SignInData>, proxy: toProxyRecord(proxy.data) };
  }

  /** Callers at the same time share one request. */
  requestNetProxy(bound = this.bounds_.answer): Promise<Notification<NetProxyData | null>> {
    const { REQUSET_NET_PROXY, NOTIFY_NET_PROXY } = IPCMessageCommand;
    this.proxyRequest_ ??= this.request_<NetProxyData | null>(
      REQUSET_NET_PROXY,
      null,
      [NOTIFY_NET_PROXY],
      bound,
    ).finally(() => (this.proxyRequest_ = undefined));
    return this.proxyRequest_;
  }

  netProxyChange({ proxy_type, url, net_port, user, password }: NetProxyData): Promise<unknown> {
    const data = { proxy_type, url, net_port, user, password };
    return this.ask_(IPCMessageCommand.NET_PROXY_CHANGE, data);
  }

  logout(): Promise<unknown> {
    return this.ask_(IPCMessageCommand.REQUEST_LOGIN, { request_type: 'switch account' });
  }

  quit(): Promise<unknown> {
    this.resumption_ = undefined;
    return this.ask_(IPCMessageCommand.SERVER_QUIT, null).catch(() => undefined);
  }

  error(): Promise<unknown> {
    return this.ask_(IPCMessageCommand.SERVER_LOGIN_ERROR, null);
  }

  /**
   * Callers at the same time share one request. Rejects with `SessionRefused`, `LoginProgramSilent` or
   * another error. `signIn` proves that the user has signed in again elsewhere.
   */
  refresh(signIn: SignInProof | null = null): Promise<Notification<FreshTicketData>> {
    const { REFRESH_TOKEN, NOTIFY_REFRESH_TOKEN } = IPCMessageCommand;
    this.refreshRequest_ ??= this.request_<FreshTicketData>(
      REFRESH_TOKEN,
      signIn,
      [NOTIFY_REFRESH_TOKEN],
      this.bounds_.refresh,
    ).finally(() => (this.refreshRequest_ = undefined));
    return this.refreshRequest_;
  }

  /** Brings the login window forward. */
  orderFront(type: number): Promise<unknown> {
    const { REQUEST_ORDER_FRONT } = IPCMessageCommand;
    return this.ask_(REQUEST_ORDER_FRONT, { type }, IPCMessageType.COMMON).catch(() => undefined);
  }

  /** The callback gets every `NOTIFY_REFRESH_TOKEN`, asked for or not. */
  registerRefreshTokenCallback(callback: (message: Notification<FreshTicketData>) => void): void {
    this.refreshListeners_.push(callback as Handler);
  }

  ipcDestroy(): Promise<void> {
    return new Promise((resolve) => {
      delay(() => {
        this.opened_?.destroy();
        resolve();
      }, 500)();
    });
  }

  private get ipc_(): IPCService {
    if (this.opened_) return this.opened_;
    this.opened_ = this.open_();
    this.opened_.on(String(IPCMessageType.LOGIN), (body: unknown, reply: Reply) =>
      this.onNotification_(body, reply),
    );
    this.opened_.on('idle', () => {
      if (this.resumption_) this.ipc_.send(IPCMessageType.LOGIN, this.resumption_);
    });
    return this.opened_;
  }

  private onNotification_(body: unknown, reply: Reply): void {
    const message = body as Notification<unknown> | null;
    const command = message?.cmd;
    if (message && command === IPCMessageCommand.NOTIFY_REFRESH_TOKEN) {
      for (const listener of this.refreshListeners_) listener(message);
      this.listeners_.get(command)?.(message);
      reply(0, '');
      return;
    }
    const handler = this.listeners_.get(Number(command));
    if (!message || !handler) {
      if (command !== IPCMessageCommand.CLIENT_QUIT) assert(false, `cmd error: ${command}`);
      return;
    }
    handler(message);
    reply(0, '');
  }

  /** Sends a command and resolves with the first of the awaited notifications. */
  private request_<Data>(
    cmd: number,
    data: unknown,
    awaited: number[],
    bound?: number,
  ): Promise<Notification<Data>> {
    return new Promise((resolve, reject) => {
      const handler: Handler = (message) => {
        stopWaiting();
        resolve(message as Notification<Data>);
      };
      const fail = (error: Error) => {
        stopWaiting();
        reject(error);
      };
      const timer = bound && setTimeout(() => fail(noAnswer(cmd)), bound);
      const stopWaiting = () => {
        clearTimeout(timer);
        for (const code of awaited) {
          if (this.listeners_.get(code) === handler) this.listeners_.delete(code);
        }
      };
      for (const code of awaited) this.listeners_.set(code, handler);
      if (this.ipc_.isAbandoned) {
        fail(noAnswer(cmd));
        return;
      }
      const onResponse = (response: unknown) => {
        const error = cmd === IPCMessageCommand.REFRESH_TOKEN && failureOfRefresh(response);
        if (error) fail(error);
      };
      this.ipc_.send(IPCMessageType.LOGIN, { cmd, data }, onResponse, fail);
    });
  }

  /** Sends a command and resolves with the response itself. */
  private ask_(cmd: number, data: unknown, type: number = IPCMessageType.LOGIN): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const ipc = this.ipc_;
      if (ipc.isAbandoned) {
        reject(noAnswer(cmd));
        return;
      }
      const settle = (finish: () => void) => {
        clearTimeout(timer);
        ipc.off('idle', giveUp);
        ipc.off('exit', giveUpAlone);
        finish();
      };
      const giveUp = () => settle(() => reject(noAnswer(cmd)));
      const giveUpAlone = () => {
        if (ipc.isAbandoned) giveUp();
      };
      const timer = setTimeout(giveUp, this.bounds_.answer);
      ipc.once('idle', giveUp);
      ipc.on('exit', giveUpAlone);
      ipc.send(
        type,
        { cmd, data },
        (answer) => settle(() => resolve(answer)),
        (error) => settle(() => reject(error)),
      );
    });
  }

  /** Gives the wait an end only while no login program is connected: a user may take their time. */
  private whileConnected_<Value>(waiting: Promise<Value>): Promise<Value> {
    const ipc = this.ipc_;
    return new Promise((resolve, reject) => {
      let timer: NodeJS.Timeout | undefined;
      const giveUp = () => {
        const failure: LoginFailure = { from: 'login', error: '登录程序没有响应' };
        settle(() => reject(failure));
      };
      const startTimer = () => {
        clearTimeout(timer);
        if (ipc.isAbandoned) giveUp();
        else if (!ipc.isReady_) timer = setTimeout(giveUp, this.bounds_.connection);
      };
      const stopTimer = () => clearTimeout(timer);
      const settle = (finish: () => void) => {
        stopTimer();
        ipc.off('ready', stopTimer);
        ipc.off('idle', startTimer);
        ipc.off('exit', startTimer);
        finish();
      };
      ipc.on('ready', stopTimer);
      ipc.on('idle', startTimer);
      ipc.on('exit', startTimer);
      startTimer();
      waiting.then(
        (value) => settle(() => resolve(value)),
        (error) => settle(() => reject(error)),
      );
    });
  }
}

export const ipcInteraction = new IPCInteraction();

function failureOfQuit(data: QuitData | null | undefined): LoginFailure {
  const { errmsg: error, mayTryAgain } = data ?? {};
  return error ? { from: 'login', error, mayTryAgain } : { from: 'ipc' };
}

function failureOfRefresh(response: unknown): Error | undefined {
  const { errcode, errmsg } = (response ?? {}) as { errcode?: number; errmsg?: string };
  if (!errcode) return undefined;
  return errcode === refreshFailures.refused ? new SessionRefused(errmsg) : new Error(errmsg);
}

/** None without a proxy. */
export function toProxyRecord(data: NetProxyData | null): HttpProxy | null {
  if (data?.proxy_type !== 'http') return null;
  return {
    proxyUrl: data.url,
    proxyPort: data.net_port,
    proxyUser: data.user,
    proxyPassword: data.password,
    netType: data.url ? 'http' : 'none',
  };
}

function noAnswer(cmd: number): Error {
  return new LoginProgramSilent(`The login program did not answer the command ${cmd}`);
}
