import { Agent, request as requestPlain, type IncomingMessage } from 'node:http';
import { Agent as SecureAgent, request as requestSecure } from 'node:https';
import type { Duplex } from 'node:stream';
import { connect as connectSecure } from 'node:tls';
import { isThisMachine, lookupAddress } from '@base/settings/localAddress';
import { proxyHeaders, type Proxy } from '@native/transfer/proxy';
import { CommandFailure, coreCodes } from '../coreCodes';
import { BodyReader } from './bodyReader';

export interface Answer {
  headers: IncomingMessage['headers'];
  body: Buffer;
}

/** Longest silence of the service before a request counts as lost. */
const PATIENCE = 30_000;
const IDLE_CONNECTIONS = 8;

/** Posts requests to the service over connections that are kept, through a proxy where one is set. */
export class ServiceConnection {
  private proxy_: Proxy | undefined;
  private agent_ = new Agent({ keepAlive: true, maxFreeSockets: IDLE_CONNECTIONS });
  private secureAgent_ = this.createSecureAgent_();

  constructor(
    private origin_: string,
    private readonly patience_ = PATIENCE,
  ) {}

  setOrigin(origin: string): void {
    this.origin_ = origin;
  }

  setProxy(proxy: Proxy | undefined): void {
    this.proxy_ = proxy;
    this.secureAgent_.destroy();
    this.secureAgent_ = this.createSecureAgent_();
  }

  /** Rejects with a `CommandFailure` when there is no answer. */
  async post(path: string, body: Uint8Array, headers: Record<string, string>): Promise<Answer> {
    try {
      return await this.send_(path, body, headers);
    } catch (error) {
      if (!(error instanceof StaleConnection)) throw error;
      return this.send_(path, body, headers);
    }
  }

  close(): void {
    this.agent_.destroy();
    this.secureAgent_.destroy();
  }

  private send_(path: string, body: Uint8Array, headers: Record<string, string>): Promise<Answer> {
    return new Promise((resolve, reject) => {
      const url = new URL(path, this.origin_);
      const isSecure = url.protocol === 'https:';
      const onTheWay = isThisMachine(url.hostname) ? undefined : this.proxy_;
      const proxy = isSecure ? undefined : onTheWay;
      const send = isSecure ? requestSecure : requestPlain;
      const request = send({
        method: 'POST',
        agent: isSecure ? this.secureAgent_ : this.agent_,
        host: proxy?.address ?? url.hostname,
        port: proxy?.port ?? url.port,
        path: proxy ? url.href : url.pathname,
        headers: {
          ...headers,
          ...(proxy && proxyHeaders(proxy)),
          host: url.host,
          'content-length': body.length,
        },
        timeout: this.patience_,
        lookup: lookupAddress as never,
      });
      request.on('timeout', () => request.destroy(new CommandFailure(coreCodes.timedOut)));
      request.on('error', (error: NodeJS.ErrnoException) => {
        if (error instanceof CommandFailure) return reject(error);
        const wasIdle = request.reusedSocket && error.code === 'ECONNRESET';
        reject(wasIdle ? new StaleConnection() : lostConnection(onTheWay));
      });
      request.on('response', (response) => {
        const body = new BodyReader(Number(response.headers['content-length']));
        response.on('data', (part: Buffer) => body.add(part));
        response.on('end', () => {
          if (response.statusCode === 407) reject(new CommandFailure(coreCodes.proxyFailed));
          else if (response.statusCode !== 200) reject(lostConnection(onTheWay));
          else resolve({ headers: response.headers, body: body.bytes() });
        });
        response.on('error', () => reject(new CommandFailure(coreCodes.notConnected)));
      });
      request.end(body);
    });
  }

  /** Secure connections pass through the proxy unread. */
  private createSecureAgent_(): SecureAgent {
    const proxy = this.proxy_;
    const agent = new SecureAgent({ keepAlive: true, maxFreeSockets: IDLE_CONNECTIONS });
    if (!proxy) return agent;
    type Connect = (options: { host: string; port: number }, done: Connected) => undefined;
    type Connected = (error: Error | null, socket?: Duplex) => void;
    const direct = agent.createConnection.bind(agent) as unknown as Connect;
    const tunnelled: Connect = (options, done) => {
      if (isThisMachine(options.host)) return direct(options, done);
      const target = `${options.host}:${options.port || 443}`;
      const tunnel = requestPlain({
        method: 'CONNECT',
        host: proxy.address,
        port: proxy.port,
        path: target,
        headers: { host: target, ...proxyHeaders(proxy) },
        timeout: PATIENCE,
      });
      tunnel.on('timeout', () => tunnel.destroy(new Error('The proxy does not answer')));
      tunnel.on('error', () => done(new CommandFailure(coreCodes.proxyFailed)));
      tunnel.on('connect', (answer, socket) => {
        if (answer.statusCode === 200) {
          done(null, connectSecure({ socket, servername: options.host }));
        } else {
          socket.destroy();
          done(new CommandFailure(coreCodes.proxyFailed));
        }
      });
      tunnel.end();
    };
    return Object.assign(agent, { createConnection: tunnelled });
  }
}

/** The service closed an idle connection at the moment it was used again: nothing has arrived. */
class StaleConnection extends CommandFailure {
  constructor() {
    super(coreCodes.notConnected);
  }
}

function lostConnection(proxy: Proxy | undefined): CommandFailure {
  return new CommandFailure(proxy ? coreCodes.proxyFailed : coreCodes.notConnected);
}
