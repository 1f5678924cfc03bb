import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import { HttpClient, ProxyFailure, proxyFor, Silence, type Proxy } from '@base/http';
import { CommandFailure, coreCodes } from '../coreCodes';
import { BodyReader } from './bodyReader';

export interface Answer {
  headers: IncomingMessage['headers'];
  body: Buffer;
}

/** Longest silence of the service before a request counts as lost. */
const PATIENCE = 30_000;

/** Posts requests to the service over connections that are kept, through a proxy where one is set. */
export class ServiceConnection {
  private proxy_: Proxy | undefined;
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

  /** Rejects with a `CommandFailure` when there is no answer. */
  async post(path: string, body: Uint8Array, headers: Record<string, string>): Promise<Answer> {
    const url = new URL(path, this.origin_);
    try {
      const request = { method: 'POST', headers, body, patience: this.patience_ };
      return await this.read_(url, await this.client_.request(url, request));
    } catch (error) {
      throw new CommandFailure(codeOf(error));
    }
  }

  close(): void {
    this.client_.close();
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
