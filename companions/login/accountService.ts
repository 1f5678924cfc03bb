import { setTimeout as delay } from 'node:timers/promises';
import { HttpClient, ProxyFailure, readText } from '@base/http';
import { toProxy } from './toProxy';
import type { Credentials, KnownSession, LeftSession, NetProxyData, Session } from './records';

/** The service answered, and said no. The message is a text for the user. */
export class AccountRefusal extends Error {}

/** No answer came; asking again later may help. The message is a text for the user. */
export class ServiceUnreachable extends Error {}

const PATIENCE = 15_000;
const BETWEEN_TRIES = 2000;
const NO_CONNECTION = '无法连接服务器，请检查网络后重试';

/** The accounts at the drive service. */
export class AccountService {
  private readonly client = new HttpClient({ proxy: () => toProxy(this.proxy()) });
  /** A registration to which no answer came. It may have made the account. */
  private unanswered?: string;

  constructor(
    private readonly address: string,
    private readonly proxy: () => NetProxyData | undefined,
    /** By this secret the service knows the machine again, and lets nobody's guesses keep it out. */
    private readonly machine?: string,
  ) {}

  async register(credentials: Credentials & { nick_name: string }): Promise<Session> {
    const name = `${credentials.login_type} ${credentials.account}`;
    const wasUnanswered = this.unanswered === name;
    this.unanswered = undefined;
    try {
      const answer = await this.ask('register', { ...credentials, machine: this.machine });
      return toSession(credentials, answer);
    } catch (error) {
      if (error instanceof ServiceUnreachable) this.unanswered = name;
      else if (wasUnanswered) return this.signIn(credentials).catch(() => Promise.reject(error));
      throw error;
    }
  }

  async signIn(credentials: Credentials): Promise<Session> {
    return toSession(
      credentials,
      await this.ask('sign-in', { ...credentials, machine: this.machine }),
    );
  }

  async refresh(session: KnownSession): Promise<Session> {
    const { uin, refresh_ticket } = session;
    return toSession(session, await this.ask('refresh', { uin, refresh_ticket }));
  }

  async signOut({ uin, refresh_ticket }: LeftSession): Promise<void> {
    await this.ask('sign-out', { uin, refresh_ticket });
  }

  /** Resolves once a service of ours answers, however long that takes. */
  async answered(): Promise<void> {
    while (!(await this.isThere())) await delay(BETWEEN_TRIES);
  }

  /** Only such a one knows that nobody has this ticket. */
  private isThere(): Promise<boolean> {
    return this.ask('refresh', { uin: 0, refresh_ticket: 'none' }).then(
      () => false,
      (error: unknown) => error instanceof AccountRefusal,
    );
  }

  private async ask(operation: string, body: object): Promise<Session> {
    const proxy = this.proxy();
    const unreachable = new ServiceUnreachable(
      proxy?.proxy_type === 'http' ? '无法连接服务器，请检查网络和代理设置' : NO_CONNECTION,
    );
    const answer = await this.post(operation, body).catch((error: unknown) =>
      error instanceof ProxyFailure && error.status
        ? { status: error.status, text: '' }
        : undefined,
    );
    if (!answer) throw unreachable;
    if (answer.status === 407) throw new ServiceUnreachable('代理服务器需要正确的用户名和密码');
    const record = parseRecord(answer.text);
    if (answer.status === 200 && record) return record as unknown as Session;
    // A gateway on the way may say no as well, but has no result code and knows no session.
    const isRefusal =
      answer.status >= 400 && answer.status < 500 && typeof record?.ret === 'number';
    if (!isRefusal) throw unreachable;
    throw new AccountRefusal(
      typeof record.msg === 'string' && record.msg ? record.msg : '登录失败，请稍后重试',
    );
  }

  private async post(operation: string, body: object): Promise<{ status: number; text: string }> {
    const answer = await this.client.request(`${this.address}/account/${operation}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(PATIENCE),
    });
    return { status: answer.statusCode ?? 0, text: await readText(answer) };
  }
}

/** The user may write the account's name in another way than the service. */
function toSession(known: Partial<Session>, tickets: Session): Session {
  const { login_type = tickets.login_type, account = tickets.account } = known;
  const { uin, st, stkey, web_st, tolli_code, nick_name, refresh_ticket, expires } = tickets;
  if (!refresh_ticket) throw new ServiceUnreachable(NO_CONNECTION);
  return {
    login_type,
    account,
    uin,
    st,
    stkey,
    web_st,
    tolli_code,
    nick_name,
    refresh_ticket,
    expires,
  };
}

function parseRecord(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value ? (value as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}
