import { Agent, request as requestPlain, type IncomingMessage } from 'node:http';
import { Agent as SecureAgent, request as requestSecure } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import type { Duplex } from 'node:stream';
import { connect as connectSecure } from 'node:tls';
import { lookupAddress } from '../settings/localAddress';
import { ProxyFailure, Silence } from './failures';
import { shunReplacedService } from './keptService';
import { proxyFor, proxyHeaders, type Proxy } from './proxy';
import { openTunnel } from './tunnel';

export interface HttpClientOptions {
  /** Asked for every request that leaves this machine. */
  proxy?: () => Proxy | undefined | Promise<Proxy | undefined>;
  /** Keeps connections between requests, until `close`. */
  keepsConnections?: boolean;
}

export interface HttpRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: Uint8Array | string;
  /** Longest silence in milliseconds, before the answer and within its body. A long body of the request adds to it. */
  patience?: number;
  signal?: AbortSignal;
}

const PATIENCE = 30_000;
/** Bytes of a body that the system may take at once: on a slow line nothing more is seen of them for long. */
const MOST_UNSEEN = 256 << 10;
/** Bytes a millisecond. */
const SLOWEST = 2;
const IDLE_CONNECTIONS = 8;
const MOST_REDIRECTS = 5;
const privateHeaders = new Set(['cookie', 'authorization']);

/** Requests to http and https addresses. Those to this machine never go through the proxy. */
export class HttpClient {
  private readonly agents = new Map<string, Agent>();

  constructor(private readonly options: HttpClientOptions = {}) {}

  /**
   * Answers as soon as the head is there, whatever its status; the body is a stream that fails when
   * it is cut off. Rejects with a `ProxyFailure`, a `Silence` or the network's own error. Nothing is
   * sent again: the other side may have acted on what it never answered (`wasCut`).
   */
  async request(address: string | URL, request: HttpRequest = {}): Promise<IncomingMessage> {
    const url = new URL(address);
    return this.send(url, request, await proxyFor(url.hostname, this.options.proxy)?.());
  }

  /** Like `request`, and follows redirects. Another origin gets no cookie and no authorization. */
  async follow(address: string | URL, request: HttpRequest = {}): Promise<IncomingMessage> {
    let url = new URL(address);
    const { origin } = url;
    const fields = Object.entries(request.headers ?? {});
    const harmless = fields.filter(([name]) => !privateHeaders.has(name.toLowerCase()));
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
      const headers = Object.fromEntries(url.origin === origin ? fields : harmless);
      const answer = await this.request(url, { ...request, headers });
      const { statusCode = 0 } = answer;
      if (statusCode < 300 || statusCode >= 400 || !answer.headers.location) return answer;
      answer.destroy();
      url = new URL(answer.headers.location, url);
    }
    throw new Error('The address is redirected too often');
  }

  /** Ends every connection, also those in use. */
  close(): void {
    for (const agent of this.agents.values()) agent.destroy();
    this.agents.clear();
  }

  private send(url: URL, request: HttpRequest, proxy?: Proxy): Promise<IncomingMessage> {
    const { method, headers, body, patience = PATIENCE, signal } = request;
    const isSecure = url.protocol === 'https:';
    const forwarder = isSecure ? undefined : proxy;
    const length = Buffer.byteLength(body ?? '');
    return new Promise((resolve, reject) => {
      const sent = (isSecure ? requestSecure : requestPlain)(url, {
        method,
        agent: this.agentFor(isSecure, proxy),
        ...(forwarder && { hostname: forwarder.address, port: forwarder.port, path: url.href }),
        headers: {
          ...headers,
          ...(forwarder && proxyHeaders(forwarder)),
          ...(body !== undefined && { 'content-length': length }),
          host: url.host,
        },
        lookup: lookupAddress as LookupFunction,
        timeout: patience + Math.min(length, MOST_UNSEEN) / SLOWEST,
        signal,
      });
      sent.on('socket', (socket) => {
        if (socket.connecting) shunReplacedService(socket, url.hostname, Number(url.port) || 80);
      });
      let answer: IncomingMessage | undefined;
      sent.on('timeout', () => (answer ?? sent).destroy(new Silence()));
      sent.on('error', (error) => {
        const isOfProxy = forwarder && !(error instanceof Silence || signal?.aborted);
        reject(isOfProxy ? new ProxyFailure(error.message, undefined, { cause: error }) : error);
      });
      sent.on('response', (response) => resolve((answer = response)));
      sent.end(body);
    });
  }

  private agentFor(isSecure: boolean, proxy: Proxy | undefined): Agent {
    const key = JSON.stringify([isSecure, proxy]);
    let agent = this.agents.get(key);
    if (agent) return agent;
    const options = { keepAlive: this.options.keepsConnections, maxFreeSockets: IDLE_CONNECTIONS };
    agent = isSecure ? new SecureAgent(options) : new Agent(options);
    if (isSecure && proxy) Object.assign(agent, { createConnection: connectThrough(proxy) });
    this.agents.set(key, agent);
    return agent;
  }
}

function connectThrough(proxy: Proxy) {
  return (
    { host, port }: { host: string; port: number },
    done: (error: Error | null, socket?: Duplex) => void,
  ): void => {
    const servername = isIP(host) ? undefined : host;
    openTunnel(proxy, host, port).then(
      (socket) => done(null, connectSecure({ socket, host, servername })),
      done,
    );
  };
}
