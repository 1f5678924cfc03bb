import type { HttpProxy } from '@bridge';
import { logger } from '../common';
import type { LoginEntry } from './loginEntry';

/** Where a proxy is kept and where it works. */
export interface ProxyRoads {
  loadProxy(): Promise<HttpProxy>;
  saveProxy(proxy?: HttpProxy): Promise<unknown>;
  setProxy(proxy: HttpProxy): void;
}

/** Two settings of the client: whether it starts at login, and its proxy. */
export class AutoLauncherService {
  private enabled_ = false;
  private proxy_: HttpProxy = noProxy();
  private lastProxy_: HttpProxy | undefined;

  constructor(
    private readonly entry_: LoginEntry,
    private readonly roads_: () => ProxyRoads,
  ) {}

  async getAutoLaunchASync(): Promise<boolean> {
    this.enabled_ = await this.entry_.isEnabled();
    return this.enabled_;
  }

  getIsEnable(): boolean {
    return this.enabled_;
  }

  /** The flag changes at once; the system's own change is not waited for. */
  setAutoLaunch(enabled: boolean): void {
    this.enabled_ = enabled === true;
    const change = this.enabled_ ? this.entry_.enable() : this.entry_.disable();
    change.catch((error: unknown) => {
      logger.error(`[autoLaunch] the system refused the change: ${String(error)}`);
    });
  }

  getHttpProxy(): HttpProxy {
    return { ...this.proxy_ };
  }

  setHttpProxy({ netType, proxyUrl, proxyPort, proxyUser, proxyPassword }: HttpProxy): void {
    this.proxy_ =
      netType === 'none'
        ? noProxy()
        : { proxyUrl, proxyPort, proxyUser, proxyPassword, netType: 'http' };
  }

  /** The record that the settings window edits. */
  getLastHttpProxy(): HttpProxy {
    return (this.lastProxy_ ??= this.getHttpProxy());
  }

  setLastHttpProxy(proxy: HttpProxy): void {
    this.lastProxy_ = proxy;
  }

  loadProxy(): Promise<HttpProxy> {
    return this.roads_().loadProxy();
  }

  async saveCurrentProxy(): Promise<void> {
    await this.roads_().saveProxy(this.proxy_.netType === 'http' ? this.getHttpProxy() : undefined);
  }

  setProxyToProcess(proxy: HttpProxy): void {
    this.roads_().setProxy(proxy);
  }
}

function noProxy(): HttpProxy {
  return { proxyUrl: '', proxyPort: '', proxyUser: '', proxyPassword: '', netType: 'none' };
}
