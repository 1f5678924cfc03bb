import { rm } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';
import type { HttpProxy, LoginInfo } from '@bridge';
import type { SignInProof } from '@protocol/frames/loginRecords';
import type { Cookies } from '@shell/api';
import {
  LoginProgramSilent,
  SessionRefused,
  toProxyRecord,
  type IPCInteraction,
  type SignInData,
  type SignInResult,
} from '../companions';
import { assert, endProcess, enviroment, findProcesses, logger, memorize } from '../common';
import type { DownloadService } from '../download';
import {
  DiskInvoker,
  FeedInvoker,
  NoteInvoker,
  TeamInvoker,
  UserInvoker,
  type RelqRequest,
  type SDKRequest,
  type SDKService,
} from '../sdk';
import type { UploadService } from '../upload';
import { describeLoginError, loginInfoOf, type LoginFailureRecord } from './loginRecord';
import type { VerifyProxy } from './verifyHttpProxy';

export interface NativeBridgeParts {
  ipc: Pick<
    IPCInteraction,
    | 'logout'
    | 'quit'
    | 'refresh'
    | 'orderFront'
    | 'ipcDestroy'
    | 'requestNetProxy'
    | 'netProxyChange'
    | 'registerRefreshTokenCallback'
  >;
  sdk: Pick<
    SDKService,
    | 'on'
    | 'login'
    | 'request'
    | 'relqRequest'
    | 'updateST'
    | 'stopAwaitingTickets'
    | 'setProxy'
    | 'destroy'
  >;
  createUpload(): UploadService;
  createDownload(): DownloadService;
  /** The user's proxy as the login program keeps it. */
  proxyLoaded(proxy: HttpProxy): void;
  /** For what the windows load themselves: pictures and pages of the service. */
  setPagesProxy(proxy: HttpProxy): void;
  verifyProxy: VerifyProxy;
  /** Covers the drive from whoever sits there by now, until its user has signed in again. */
  askToSignIn(): Promise<void>;
  /** Proves who has done so; nobody most of the time. */
  findSignIn(): Promise<SignInProof | undefined>;
  cookies: Cookies;
  platform?: NodeJS.Platform;
}

export interface Invokers {
  user: UserInvoker;
  disk: DiskInvoker;
  team: TeamInvoker;
  feed: FeedInvoker;
  note: NoteInvoker;
}

export type LogOut = (relaunch: boolean, update: boolean) => Promise<unknown>;

interface RelqLogin {
  type: number;
  info: LoginInfo;
}

const PROXY_TEST_DELAY = 10_000;
const [SIGNED_OUT, SIGNED_IN] = ['0', '1'];
const BETWEEN_REFRESHES = 20_000;
/** One may come of a sleep, or of a program that has just been started anew. */
const MOST_SILENCES = 2;
const loginTypes: Record<string, number> = { kesh: 6, tolli: 2 };

/**
 * The main process's road to the signed-in account: signs the network service in with the tickets
 * of the login program, keeps them fresh, and hands out what was made for the account.
 */
export class NativeBridge {
  private sdkRequest_: SDKRequest | undefined;
  private relqRequest_: RelqRequest | undefined;
  private upload_: UploadService | undefined;
  private download_: DownloadService | undefined;
  /** One object for the whole run: fresh tickets are put into it. */
  private loginInfo_: LoginInfo | undefined;
  private logOutCallback_: LogOut | undefined;
  private proxy_: HttpProxy | null = null;
  private readonly platform_: NodeJS.Platform;
  /** No session has been opened with the last ones yet. */
  private hasFreshTickets_ = false;
  /** That the tickets end is no news. */
  private isLeaving_ = false;
  private emptiesCache_ = false;

  constructor(private readonly parts_: NativeBridgeParts) {
    this.platform_ = parts_.platform ?? process.platform;
    parts_.sdk.on('relogin', () => void this.renewTickets_());
    parts_.sdk.on('updated', (token: string, expires: string) => {
      this.hasFreshTickets_ = false;
      if (!this.loginInfo_) return;
      this.loginInfo_.accessToken = token;
      this.loginInfo_.accessTokenExpDate = expires;
      this.loginInfo_.loginState = SIGNED_IN;
    });
    parts_.ipc.registerRefreshTokenCallback(({ data }) => {
      if (!this.loginInfo_) return;
      // What was made for one account serves no other.
      if (String(data.uin ?? this.loginInfo_.uin) !== String(this.loginInfo_.uin)) {
        return void this.logOutCallback_?.(true, false);
      }
      this.hasFreshTickets_ = true;
      parts_.sdk.updateST(data);
      this.loginInfo_.web_st = data.web_st;
    });
  }

  /** Rejects with a `LoginFailureRecord`. */
  async login({ rsp, proxy }: SignInResult): Promise<RelqLogin> {
    this.proxy_ = proxy;
    if (proxy) {
      this.parts_.proxyLoaded(proxy);
      this.parts_.sdk.setProxy(proxy);
      this.parts_.setPagesProxy(proxy);
    }
    const answer = await Promise.race([
      this.relqLogin_(rsp.data).catch((failure) => this.loginAfresh_(rsp.data, failure)),
      this.verifyProxy(proxy, PROXY_TEST_DELAY).then(never, () => {
        throw proxyFailure;
      }),
    ]);
    this.prepareUser_(answer.info, proxy);
    return answer;
  }

  /** Asks the login program to forget the account. */
  logout(): Promise<unknown> {
    this.isLeaving_ = true;
    return this.parts_.ipc.logout();
  }

  /** Asks the login program to end; it is asked once. */
  readonly quit = memorize((): Promise<unknown> => this.parts_.ipc.quit());

  /** Ends the engines, then the login program and its channel. */
  readonly close = memorize(async (): Promise<void> => {
    this.parts_.sdk.destroy();
    await this.quit();
    await this.parts_.ipc.ipcDestroy();
    if (this.emptiesCache_) await rm(enviroment.cachePath, { recursive: true, force: true });
  });

  forceQuit(): void {
    if (this.platform_ === 'darwin') return;
    void this.killChildProcess('ZyvoApp');
    this.download_?.forceQuit();
  }

  async killChildProcess(name: string): Promise<void> {
    for (const { pid, ppid, bin } of await findProcesses(name)) {
      if (ppid !== process.pid || !bin.includes('ZyvoApp')) continue;
      logger.info(`the app will kill the process ${bin}`);
      endProcess(pid);
    }
  }

  /** Until then the windows save what is under way, and need the engines for that. */
  emptyCacheAtEnd(): void {
    this.emptiesCache_ = true;
  }

  /** Typed requests, one object an area of the service. */
  sdk(): Invokers {
    const request = assert(this.sdkRequest_, 'sdk request is not initialize')!;
    return {
      user: new UserInvoker(request),
      disk: new DiskInvoker(request, this.parts_.cookies),
      team: new TeamInvoker(request),
      feed: new FeedInvoker(request),
      note: new NoteInvoker(request),
    };
  }

  relq(): RelqRequest {
    return assert(this.relqRequest_, 'relq request is not initialize')!;
  }

  upload(): UploadService {
    return assert(this.upload_, 'upload service is not initialize')!;
  }

  download(): DownloadService {
    return assert(this.download_, 'download service is not initialize')!;
  }

  loginInfo(): LoginInfo {
    return assert(this.loginInfo_, 'login info is not initialize')!;
  }

  loginType(): string {
    return this.loginInfo().loginType;
  }

  isSignedIn(): boolean {
    return this.loginInfo_ !== undefined;
  }

  /** Called when somebody else has signed in. */
  onLogOutCallback(callback: LogOut): void {
    this.logOutCallback_ = callback;
  }

  async loadProxy(): Promise<HttpProxy> {
    const { data } = await this.parts_.ipc.requestNetProxy();
    return toProxyRecord(data) ?? { ...noProxy };
  }

  saveProxy(proxy?: HttpProxy): Promise<unknown> {
    return this.parts_.ipc.netProxyChange({
      proxy_type: proxy ? 'http' : 'none',
      url: proxy?.proxyUrl ?? '',
      net_port: proxy?.proxyPort ?? '',
      user: proxy?.proxyUser ?? '',
      password: proxy?.proxyPassword ?? '',
    });
  }

  /** The proxy in force; until somebody has signed in, only the login program knows it. */
  async currentProxy(): Promise<HttpProxy | null> {
    return this.isSignedIn() ? this.proxy_ : this.loadProxy();
  }

  setProxy(proxy: HttpProxy): void {
    this.proxy_ = proxy;
    this.parts_.sdk.setProxy(proxy);
    this.parts_.setPagesProxy(proxy);
    this.download_?.setProxy(proxy);
    this.upload_?.setProxy(proxy);
  }

  /** Rejects, after the delay, when the proxy doesn't work; only macOS tests it. */
  async verifyProxy(proxy: HttpProxy | null, delay: number): Promise<void> {
    if (proxy?.netType !== 'http' || this.platform_ !== 'darwin') return;
    try {
      await this.parts_.verifyProxy(proxy);
    } catch (error) {
      await new Promise((resolve) => setTimeout(resolve, delay));
      throw error;
    }
  }

  /**
   * Asks the login program for fresh tickets until the service answers. Without any the user has to sign in,
   * and without the program nothing more can be asked of the service.
   */
  async refresh(): Promise<unknown> {
    for (let silences = 0; ;) {
      try {
        return await this.parts_.ipc.refresh(await this.parts_.findSignIn());
      } catch (error) {
        logger.error(`[relq login] no fresh tickets: ${String(error)}`);
        if (error instanceof SessionRefused) {
          if (!this.isLeaving_) await this.askToSignIn_();
          throw error;
        }
        silences = error instanceof LoginProgramSilent ? silences + 1 : 0;
        if (silences === MOST_SILENCES) {
          this.parts_.sdk.stopAwaitingTickets();
          throw error;
        }
        await delay(BETWEEN_REFRESHES, undefined, { ref: false });
      }
    }
  }

  /** Brings the login program's window forward. */
  orderFront(type: number): Promise<unknown> {
    return this.parts_.ipc.orderFront(type);
  }

  /**
   * Tickets that have ended, as on a machine that slept, are replaced. When fresh ones end at once as well,
   * only the user can help.
   */
  private async renewTickets_(): Promise<void> {
    if (this.isLeaving_) return;
    if (this.hasFreshTickets_) return this.askToSignIn_();
    await this.refresh().catch(() => {});
  }

  private askToSignIn_(): Promise<void> {
    // For a page that comes anew.
    if (this.loginInfo_) this.loginInfo_.loginState = SIGNED_OUT;
    return this.parts_.askToSignIn();
  }

  /** Tries once more with fresh tickets when the service refuses. */
  private async loginAfresh_(data: SignInData, failure: LoginFailureRecord): Promise<RelqLogin> {
    if (failure.mayTryAgain) throw failure;
    const fresh = await this.parts_.ipc.refresh().catch(() => {
      // The service is away now, or the login program asks the user next time.
      throw Object.assign(failure, { mayTryAgain: true });
    });
    return this.relqLogin_({ ...data, ...fresh.data });
  }

  private relqLogin_(data: SignInData): Promise<RelqLogin> {
    const info = { 23: data.st, 27: data.stkey, 2: String(data.uin), 13: data.tolli_code ?? '' };
    return new Promise((resolve, reject) => {
      this.parts_.sdk.login(
        loginTypes[data.login_type],
        info,
        (type, map) => {
          const record = loginInfoOf(map, data.login_type);
          resolve({ type, info: { ...record, web_st: data.web_st, account: data.account } });
        },
        (error, map) => {
          const description = describeLoginError(error);
          logger.error(`relq login err ${description}`);
          const failure: LoginFailureRecord = {
            from: 'relq',
            error: description,
            info: loginInfoOf(map, data.login_type),
            mayTryAgain: error.GetSdkCode() !== 0,
          };
          reject(failure);
        },
      );
    });
  }

  private prepareUser_(info: LoginInfo, proxy: HttpProxy | null): void {
    const { loginType, openid = '', uin, accessToken = '', refreshToken = '' } = info;
    this.sdkRequest_ ??= this.parts_.sdk.request(uin);
    this.sdkRequest_.setContext({ loginType, openid, uin });
    this.relqRequest_ ??= this.parts_.sdk.relqRequest();
    this.relqRequest_.setContext({ loginType, openid, uin, accessToken, refreshToken });
    this.upload_ ??= this.parts_.createUpload();
    this.upload_.setContext({ uin });
    this.download_ ??= this.parts_.createDownload();
    this.download_.setContext({ uin });
    this.loginInfo_ = info;
    if (!proxy) return;
    this.download_.setProxy(proxy);
    this.upload_.setProxy(proxy);
  }
}

const noProxy: HttpProxy = {
  proxyUrl: null,
  proxyPort: null,
  proxyUser: null,
  proxyPassword: null,
  netType: 'none',
};

const proxyFailure: LoginFailureRecord = {
  from: 'proxy',
  error: '网络代理异常，请检查您的代理配置',
};

function never(): Promise<never> {
  return new Promise(() => {});
}
