import { createSocket, type Socket as Datagrams } from 'node:dgram';
import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { get as getHttp, type IncomingMessage, type OutgoingHttpHeaders } from 'node:http';
import { get as getHttps } from 'node:https';
import { BlockList, connect, type Socket } from 'node:net';
import { RequestFilteringHttpAgent, useAgent } from 'request-filtering-agent';

const MOST_REDIRECTS = 5;
const LONGEST_SILENCE = 15_000;
const REDIRECTS = [301, 302, 303, 307, 308];

export interface OutsideRequest {
  headers?: OutgoingHttpHeaders;
  /** Also ends an answer that is being read. */
  signal?: AbortSignal;
}

export interface OutsideAnswer {
  /** Where the redirects led. */
  url: URL;
  /** Of any status. The caller reads it or destroys it. */
  response: IncomingMessage;
}

/** The agent that checks other connections knows no datagrams. */
const notPublic = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.88.99.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 3],
] as const) {
  notPublic.addSubnet(network, prefix);
}

/** The host is not public, and not allowed by name. */
export class HostForbidden extends Error {}

/**
 * Fetches addresses that users give. Only from public hosts and those that are allowed by name: each
 * connection is checked by the number that it really goes to, anew at each redirect.
 */
export class Outside {
  constructor(private readonly allowedHosts: readonly string[] = []) {}

  async get(address: string, request: OutsideRequest = {}): Promise<OutsideAnswer> {
    let url = new URL(address);
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects += 1) {
      const response = await this.getOnce(url, request);
      const { location } = response.headers;
      if (!location || !REDIRECTS.includes(response.statusCode!)) return { url, response };
      response.destroy();
      url = new URL(location, url);
    }
    throw new Error('The address redirects too often');
  }

  /** A plain connection under the same rule. What is wrong with it comes as its "error". */
  connect(host: string, port: number): Socket {
    if (this.isAllowed(`${host}:${port}`, host)) return connect({ host, port });
    return new RequestFilteringHttpAgent().createConnection({ host, port }) as Socket;
  }

  /** A socket that exchanges datagrams with that host alone, under the same rule. */
  async datagrams(host: string, port: number): Promise<Datagrams> {
    const { address } = await lookup(host, { family: 4 });
    const isAllowed = this.isAllowed(`${host}:${port}`, host);
    if (!isAllowed && notPublic.check(address)) throw new HostForbidden();
    const socket = createSocket('udp4');
    socket.connect(port, address);
    await once(socket, 'connect');
    return socket;
  }

  /** Not by `fetch`, which ignores agents. */
  private getOnce(url: URL, { headers, signal }: OutsideRequest): Promise<IncomingMessage> {
    const agent = this.isAllowed(url.host, url.hostname) ? false : useAgent(url.href);
    const get = url.protocol === 'https:' ? getHttps : getHttp;
    return new Promise((resolve, reject) => {
      const request = get(url, { agent, headers, signal, timeout: LONGEST_SILENCE }, resolve);
      request.on('timeout', () => request.destroy(new Error('The host does not answer')));
      request.on('error', (error) => reject(isForbidden(error) ? new HostForbidden() : error));
    });
  }

  private isAllowed(...names: string[]): boolean {
    return names.some((name) => this.allowedHosts.includes(name));
  }
}

/** The agent tells it only by its text. */
function isForbidden({ message }: Error): boolean {
  return /^DNS lookup .* is not allowed/.test(message);
}
