import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import {
  commandName,
  commandNumbers,
  decodeRequest,
  encodeRequest,
  natures,
  resultCodes,
  type CommandName,
  type CommandNature,
  type LoginInfoItem,
} from '@protocol';
import { readSettings } from '@base/settings';
import { readProxy } from '@base/http';
import { readAnswer } from '../commandCaller';
import { asFailure, CommandFailure, coreCodes, failureCode } from '../coreCodes';
import type { AppInfoObject } from './appInfoObject';
import { LoginManager, type Session } from './loginManager';
import { ServiceConnection } from './serviceConnection';

/** A second one would add the same once more, or be told that the items are no longer where they were. */
const resumed = new Set<CommandNature['does']>(['adds', 'copies', 'takes']);
/** What was copied may have gone by these, and then the same copy is meant anew. */
const takingAway = new Set<CommandNature['does']>(['changes', 'takes']);

const outages = new Set<number>([coreCodes.notConnected, coreCodes.timedOut]);

/** Milliseconds before the next look. What ends the connection each time is not asked for without a rest. */
const [FIRST_PAUSE, LONGEST_PAUSE] = [3000, 60_000];
/** Without a session it is refused, which is an answer, too. */
const harmlessQuestion = `/command/${commandNumbers.DiskConfigGet}`;

const COMMAND = /^zyvo\.common\.(\d+)$/;

/** The network-service object: the one road on which commands travel to the service. */
export class RelqSDKJSObject {
  private readonly connection_: ServiceConnection;
  private readonly loginManager_ = new LoginManager((type, info) => this.openSession_(type, info));
  /** Told when a command has changed the drive in a way that the lists kept here don't follow. */
  driveChanged: () => void = () => {};
  /** Told when items have gone where their names are secret. */
  itemsHidden: () => void = () => {};
  /** Told when there are answers again after a request got none. */
  serviceBack: () => void = () => {};
  /**
   * Ids of what an outage has left open. Who asks for the same once more means that one, which the service
   * may have carried out, and not a second.
   */
  private readonly openRequests_ = new Map<string, string>();
  private agent_ = '';
  private isClosed_ = false;
  private isAwaited_ = false;
  private pause_ = FIRST_PAUSE;
  private backSince_ = -Infinity;

  constructor(serviceAddress = readSettings().serviceAddress, patience?: number) {
    this.connection_ = new ServiceConnection(serviceAddress, patience);
  }

  init(application: AppInfoObject): void {
    this.agent_ = String(application.values.kua ?? '');
  }

  setDebugIP(address: string, port: number): void {
    this.connection_.setOrigin(`http://${address}:${port}`);
  }

  /** An empty address: no proxy. */
  setHttpProxy(address: string, port: number, user: string, password: string): void {
    this.connection_.setProxy(readProxy(address, port, user, password));
  }

  /** Nothing of an earlier sign-in goes along with the next one. */
  clearConfigCookie(): void {
    this.loginManager_.close();
  }

  setLoginType(type: number | undefined): void {
    this.loginManager_.setLoginType(type);
  }

  getLoginManager(): LoginManager {
    return this.loginManager_;
  }

  /** `command` is "zyvo.common." and the command's number. */
  sendRequest(
    command: string,
    body: Uint8Array,
    done: (code: number, answer: Uint8Array, reason?: string) => void,
  ): void {
    const name = commandName(Number(COMMAND.exec(command)?.[1]));
    if (!name) throw new Error(`"${command}" names no command`);
    this.send(name, body).then(
      (answer) => done(0, answer),
      (error: unknown) => {
        const { code, message } = asFailure(error);
        done(code, new Uint8Array(), message);
      },
    );
  }

  /** Rejects with a `CommandFailure`. A session that has ended is opened again first. */
  async send(command: CommandName, body: Uint8Array): Promise<Buffer> {
    const { does, changes_folders } = natures[command];
    const answer = await (does === 'reads'
      ? this.sendInSession_(command, body)
      : this.sendToActOnce_(command, body));
    if (changes_folders) this.driveChanged();
    if (command === 'SafeBoxMoveIn') this.itemsHidden();
    return answer;
  }

  /** Small contents that go ahead of their announcements. */
  async sendContents(contents: Uint8Array[]): Promise<void> {
    const session = this.loginManager_.session;
    if (!session) throw new CommandFailure(coreCodes.notSignedIn);
    const sizes = contents.map(({ length }) => length).join();
    const headers = { authorization: `Ticket ${session.uin} ${session.ticket}` };
    await this.connection_.post(`/contents?sizes=${sizes}`, Buffer.concat(contents), headers);
  }

  destroy(): void {
    this.isClosed_ = true;
    this.loginManager_.close();
    this.connection_.close();
  }

  /** However often the command has to be sent, the service carries it out once. */
  private async sendToActOnce_(command: CommandName, body: Uint8Array): Promise<Buffer> {
    const { does } = natures[command];
    const request = resumed.has(does) ? textOf(command, body) : undefined;
    const id = (request && this.openRequests_.get(request)) || randomUUID();
    if (request) this.openRequests_.delete(request);
    if (takingAway.has(does)) this.openRequests_.clear();
    try {
      return await this.sendInSession_(command, body, id);
    } catch (error) {
      if (request && outages.has(failureCode(error))) this.openRequests_.set(request, id);
      throw error;
    }
  }

  private async sendInSession_(
    command: CommandName,
    body: Uint8Array,
    id?: string,
  ): Promise<Buffer> {
    const session = this.loginManager_.session;
    if (!session) throw new CommandFailure(coreCodes.notSignedIn);
    try {
      return await this.post_(command, body, session, id);
    } catch (error) {
      if (failureCode(error) !== resultCodes.sessionEnded) throw error;
      await this.loginManager_.renewEnded(session.ticket);
      const renewed = this.loginManager_.session;
      if (!renewed) throw error;
      return this.post_(command, body, renewed, id);
    }
  }

  private async openSession_(loginType: number, info: LoginInfoItem[]) {
    const body = encodeRequest('RelqLogin', { login_type: loginType, info });
    const answer = readAnswer('RelqLogin', await this.post_('RelqLogin', body));
    const items = (answer.info ?? []).map(({ key, value }) => [key, value] as const);
    return { loginType: answer.login_type ?? loginType, info: Object.fromEntries(items) };
  }

  private async post_(
    command: CommandName,
    body: Uint8Array,
    session?: Session,
    id?: string,
  ): Promise<Buffer> {
    if (this.isClosed_) throw new CommandFailure(coreCodes.closed);
    const headers = {
      'content-type': 'application/x-protobuf',
      ...(this.agent_ && { 'user-agent': this.agent_ }),
      ...(session && { authorization: `Ticket ${session.uin} ${session.ticket}` }),
      ...(id && { 'x-request-id': id }),
    };
    const answer = await this.connection_
      .post(`/command/${commandNumbers[command]}`, body, headers, Boolean(id))
      .catch((error: unknown) => {
        if (outages.has(failureCode(error))) void this.awaitService_();
        throw error;
      });
    const code = Number(answer.headers['x-ret'] ?? coreCodes.unreadableAnswer);
    const reason = decodeURIComponent(String(answer.headers['x-ret-msg'] ?? ''));
    if (code !== 0) throw new CommandFailure(code, reason);
    return answer.body;
  }

  private async awaitService_(): Promise<void> {
    if (this.isAwaited_) return;
    this.isAwaited_ = true;
    const isAgain = performance.now() - this.backSince_ < LONGEST_PAUSE;
    this.pause_ = isAgain ? Math.min(2 * this.pause_, LONGEST_PAUSE) : FIRST_PAUSE;
    const look = () => this.connection_.post(harmlessQuestion, new Uint8Array(), {});
    let isBack = false;
    while (!isBack && !this.isClosed_) {
      await wait(this.pause_, undefined, { ref: false });
      isBack = await look().then(
        () => true,
        () => false,
      );
    }
    this.isAwaited_ = false;
    this.backSince_ = performance.now();
    if (isBack) this.serviceBack();
  }
}

/** The same for whoever asks again. Only the batch, by which a team's log groups it, is new with each try. */
function textOf(command: CommandName, body: Uint8Array): string {
  const withoutBatch = (key: string, value: unknown) => (key === 'batch_id' ? undefined : value);
  return `${command} ${JSON.stringify(decodeRequest(command, body), withoutBatch)}`;
}
