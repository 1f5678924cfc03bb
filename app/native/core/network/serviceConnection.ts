import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { HttpClient, ProxyFailure, proxyFor, Silence, wasCut, type Proxy } from '@base/http';
import { CommandFailure, coreCodes } from '../coreCodes';
import { BodyReader } from './bodyReader';

export interface Answer {
  headers: IncomingMessage['headers'];
  body: Buffer;
}

/** Longest silence of the service before a request counts as lost. */
const PATIENCE = 30_000;
/** So long may a network change or the service's new start take before a cut request counts as lost. */
const LONGEST_CUT = 15_000;
const FIRST_PAUSE = 100;
const LONGEST_PAUSE = 1000;

/** Posts requests to the service over connections that are kept, through a proxy where one is set. */
export class ServiceConnection {
  private proxy_: Proxy | undefined;
  private isClosed_ = false;
  private readonly client_ = new HttpClient({ proxy: () => this.proxy_, keepsConnections: true });

  constructor(
    private origin_: string,
    private readonly patience_ = PATIENCE,
  ) {}

  setOrigin(origin: string): void {
    this.origin_ = origin;
  }

  setProxy(proxy: Proxy | undefined): void {
    this.proxy_ = proxy;
  }

  /**
   * Rejects with a `CommandFailure` when there is no answer. A request that was cut off is sent once
   * more, as its connection may have been an old one; nothing may be posted here that acts twice then.
   * With `insists` that goes on for a while: whoever changes something has to know what came of it.
   */
  async post(
    path: string,
    body: Uint8Array,
    headers: Record<string, string>,
    insists = false,
  ): Promise<Answer> {
    const url = new URL(path, this.origin_);
    const request = { method: 'POST', headers, body, patience: this.patience_ };
    const send = async () => this.read_(url, await this.client_.request(url, request));
    try {
      return await send().catch((error: unknown) => {
        const isOpen = wasCut(error) || (insists && error instanceof Silence);
        if (!isOpen || this.isClosed_) throw error;
        return insists ? this.insist_(send) : send();
      });
    } catch (error) {
      throw new CommandFailure(codeOf(error));
    }
  }

  close(): void {
    this.isClosed_ = true;
    this.client_.close();
  }

  private async insist_(send: () => Promise<Answer>): Promise<Answer> {
    const end = performance.now() + LONGEST_CUT;
    for (let pause = FIRST_PAUSE; ; pause = Math.min(2 * pause, LONGEST_PAUSE)) {
      try {
        return await send();
      } catch (error) {
        if (this.isClosed_ || performance.now() + pause > end) throw error;
        await wait(pause);
      }
    }
  }

  private async read_(url: URL, response: IncomingMessage): Promise<Answer> {
    const body = new BodyReader(Number(response.headers['content-length']));
    await finished(response.on('data', (part: Buffer) => body.add(part)));
    const { statusCode, headers } = response;
    if (statusCode === 200) return { headers, body: body.bytes() };
    const isProxy = statusCode === 407 || proxyFor(url.hostname, this.proxy_);
    throw new (isProxy ? ProxyFailure : Error)(`The answer has the status ${statusCode}`);
  }
}

function codeOf(error: unknown): number {
  if (error instanceof Silence) return coreCodes.timedOut;
  return error instanceof ProxyFailure ? coreCodes.proxyFailed : coreCodes.notConnected;
}
