import { EventEmitter } from 'node:events';
import { readFileSync } from 'node:fs';
import { readSettings } from '@base/settings';
import type { HttpProxy } from '@bridge/records';
import {
  loadCoreSdk,
  type CoreModule,
  type LoginError,
  type LoginInfoMap,
  type RelqLoginManager,
  type RelqSdk,
} from '@native/api/core';
import { enviroment, logger, memorize, type Enviroment } from '../common';
import { RelqAppType, RelqLoginInfoType } from './enumerations';
import { RelqRequest } from './relqRequest';
import { SDKRequest } from './sdkRequest';

const APPLICATION_ID = 1000269;
const CHANNEL = 'release';
const DEBUG_PORT = 80;

export interface Tickets {
  st: string;
  stkey: string;
  web_st: string;
}

type Core = InstanceType<CoreModule['ZyvoSDKV8']>;

/**
 * Owns the network-service object and the core SDK of the one signed-in user.
 *
 * Events: "relogin" when the login is no longer valid, "updated" (access token, its end) when the
 * access token was renewed, "serviceBack" when the service answers again after an outage.
 */
export class SDKService extends EventEmitter {
  static readonly singleton = memorize(() => new SDKService());

  private readonly relq_: RelqSdk;
  private sdk_: Core | null = null;
  private loginManager: RelqLoginManager | undefined;
  private initUin_ = false;

  constructor(
    private readonly native_: CoreModule = loadCoreSdk(),
    private readonly enviroment_: Enviroment = enviroment,
  ) {
    super();
    this.relq_ = new native_.RelqSDKJSObject();
    this.relq_.init(this.applicationInfo_());
    this.relq_.serviceBack = () => this.emit('serviceBack');
    this.useDebugAddress_();
  }

  login(
    loginType: number | undefined,
    info: LoginInfoMap,
    succeeded: (loginType: number, info: LoginInfoMap) => void,
    failed: (error: LoginError, info: LoginInfoMap) => void,
  ): void {
    logger.trace(`[relq login] type:${loginType}`);
    this.relq_.clearConfigCookie();
    this.relq_.setLoginType(loginType);
    this.getRelqLoginManager().loginMap(
      info,
      succeeded,
      failed,
      (...args) => {
        this.emit('relogin', ...args);
        logger.info('relq need relogin');
      },
      (...args) => this.emit('updated', ...args),
    );
  }

  request(uin: number | string): SDKRequest {
    return new SDKRequest(this.prepare_(uin), this.enviroment_.cachePath);
  }

  relqRequest(): RelqRequest {
    return new RelqRequest(this.relq_, this.prepare_());
  }

  updateST({ st, stkey, web_st }: Tickets): void {
    const length = (ticket: string | undefined) => ticket?.length ?? 0;
    logger.error(
      `[relq login] refresh tickets st(${length(st)}), stkey(${length(stkey)}), web_st(${length(web_st)})`,
    );
    this.getRelqLoginManager().setLoginInfoByType(RelqLoginInfoType.ST, st);
    this.getRelqLoginManager().setLoginInfoByType(RelqLoginInfoType.STKEY, stkey);
  }

  /** No fresh tickets will come: the commands that wait for them fail. */
  stopAwaitingTickets(): void {
    this.getRelqLoginManager().stopAwaitingTickets();
  }

  setProxy(proxy: HttpProxy): void {
    this.prepare_();
    const port = Number.parseInt(String(proxy.proxyPort), 10) || 0;
    this.relq_.setHttpProxy(
      proxy.netType === 'http' ? (proxy.proxyUrl ?? '') : '',
      port,
      proxy.proxyUser ?? '',
      proxy.proxyPassword ?? '',
    );
  }

  /** By which requests beside the commands show who sends them. */
  get authorization(): string | undefined {
    const { session } = this.getRelqLoginManager();
    return session && `Ticket ${session.uin} ${session.ticket}`;
  }

  getRelqLoginManager(): RelqLoginManager {
    return (this.loginManager ??= this.relq_.getLoginManager());
  }

  destroy(): void {
    this.sdk_?.destroy();
    this.relq_.destroy();
  }

  private prepare_(uin?: number | string): Core {
    const sdk = (this.sdk_ ??= this.createSdk_());
    if (uin && !this.initUin_) {
      this.initUin_ = true;
      sdk.setUin(Number(uin));
      sdk.setCachePath(this.enviroment_.cachePath);
      sdk.presetLocalServices();
    }
    return sdk;
  }

  private createSdk_(): Core {
    const context = new this.native_.ZyvoContextV8();
    context.SetRelqSDK(this.relq_);
    const globalContext = new this.native_.ZyvoGlobalContextV8((message, level) => {
      const write = level === 3 ? logger.error : level === 2 ? logger.warn : logger.trace;
      write(`[zyvosdk] ${message}`);
    });
    const sdk = new this.native_.ZyvoSDKV8();
    sdk.registerContext(context);
    sdk.registerGlobalContext(globalContext);
    return sdk;
  }

  private applicationInfo_() {
    const info = new this.native_.AppInfoObject();
    info.SetAppId(APPLICATION_ID);
    info.SetAppName('zyvo');
    info.SetAppType(RelqAppType.OWN);
    info.SetAppVersion(this.enviroment_.relqAppVersion);
    info.SetKua(this.enviroment_.relqKua);
    info.SetChannel(CHANNEL);
    return info;
  }

  /** In development mode a setting, else a file in the local data folder may name another service. */
  private useDebugAddress_(): void {
    try {
      const { devMode, relqPath } = this.enviroment_;
      const address = (devMode && readSettings().debugService) || readDebugAddress(relqPath);
      if (address) this.relq_.setDebugIP(address, DEBUG_PORT);
      this.enviroment_.reqDebugEnv = address ? `${address}:${DEBUG_PORT}` : null;
    } catch (error) {
      logger.error(`set relq Debug IP ${error}`);
    }
  }
}

function readDebugAddress(path: string): string {
  try {
    return readFileSync(path, 'utf8').trim();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}
