import { lookup } from 'node:dns';
import { once } from 'node:events';
import { Agent, createServer, request, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect, type AddressInfo, type LookupFunction, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { openTunnel, proxyHeaders, type Proxy } from '@base/http';
import { isLoopback, isThisMachine, lookupAddress } from '@base/settings/localAddress';
import { isOfAnotherUser } from '@base/socketOwner';
import { isInReach, type Reach } from './reach';

const hopHeaders = /^(connection|keep-alive|proxy-.*)$/;

/**
 * The browser's road to all that is not this machine. It learns of a proxy only at its start, so it
 * is given this one, which passes everything on: to the user's proxy with its password, or directly.
 */
export class ProxyRelay {
  private proxy?: Proxy;
  private readonly agent = new Agent({ keepAlive: true });
  private readonly connections = new Set<Socket>();
  private readonly server = createServer({ requestTimeout: 0 })
    .on('connection', (socket) => this.admit(socket))
    .on('request', (asked, answer) => this.forward(asked, answer))
    .on('connect', (asked, socket: Socket, head) => {
      this.tunnel(asked, socket, head).catch(() => socket.destroy());
    });

  constructor(readonly reach: Reach) {}

  /** Answers the address to tell the browser. */
  async open(): Promise<string> {
    await once(this.server.listen(0, '127.0.0.1').unref(), 'listening');
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Connections that took the former road are ended. */
  setProxy(proxy: Proxy | undefined): void {
    if (JSON.stringify(proxy) === JSON.stringify(this.proxy)) return;
    this.proxy = proxy;
    this.endConnections();
  }

  close(): void {
    this.server.close();
    this.endConnections();
  }

  private endConnections(): void {
    for (const socket of this.connections) socket.destroy();
    this.agent.destroy();
  }

  /** Others would pass for this user, and be lent the password. */
  private admit(socket: Socket): void {
    if (isOfAnotherUser(socket)) return void socket.destroy();
    this.connections.add(socket);
    socket.on('error', () => {}).on('close', () => this.connections.delete(socket));
  }

  /** A failure is a cut connection, as without a relay. Asked for a password, the browser would ask the user. */
  private forward(asked: IncomingMessage, answer: ServerResponse): void {
    const { url = '', method } = asked;
    if (!url.startsWith('http://') || !this.leadsTo(url)) return void answer.destroy();
    const { proxy } = this;
    const onward = request(url, {
      method,
      agent: this.agent,
      ...(proxy && { hostname: proxy.address, port: proxy.port, path: url }),
      headers: { ...endToEndHeaders(asked), ...(proxy && proxyHeaders(proxy)) },
      lookup: proxy ? (lookupAddress as LookupFunction) : lookupElsewhere,
    });
    onward.on('error', () => answer.destroy());
    onward.on('response', (given) => {
      const { statusCode = 0 } = given;
      if (statusCode < 200 || statusCode === 407) return void answer.destroy();
      pipeline(given, answer.writeHead(statusCode, endToEndHeaders(given)), () => {});
    });
    answer.on('close', () => answer.writableFinished || onward.destroy());
    asked.pipe(onward);
  }

  private async tunnel({ url }: IncomingMessage, socket: Socket, head: Buffer): Promise<void> {
    const address = `https://${url}`;
    if (!this.leadsTo(address)) return void socket.destroy();
    const { hostname, port } = new URL(address);
    const onward = await (this.proxy
      ? openTunnel(this.proxy, hostname, Number(port) || 443)
      : connectDirectly(hostname, Number(port) || 443));
    socket.write('HTTP/1.1 200 OK\r\n\r\n');
    onward.write(head);
    pipeline(socket, onward, socket, () => onward.destroy());
  }

  /** The browser asks this machine by itself. From here, others' pages would reach it as this user. */
  private leadsTo(address: string): boolean {
    if (!URL.canParse(address) || isThisMachine(new URL(address).hostname)) return false;
    return isInReach(this.reach, address);
  }
}

async function connectDirectly(host: string, port: number): Promise<Socket> {
  const socket = connect({
    host: host.replace(/^\[|\]$/g, ''),
    port,
    noDelay: true,
    lookup: lookupElsewhere,
  });
  await once(socket, 'connect');
  return socket;
}

/** A name of elsewhere may lead back to this machine all the same. */
const lookupElsewhere: LookupFunction = (hostname, options, found) => {
  lookup(hostname, { ...options, all: true }, (error, addresses = []) => {
    const elsewhere = addresses.filter(({ address }) => !isLoopback(address));
    const problem = error ?? (elsewhere[0] ? null : new Error(`${hostname} is this machine`));
    if (options.all) found(problem, elsewhere);
    else found(problem, elsewhere[0]?.address ?? '', elsewhere[0]?.family);
  });
};

function endToEndHeaders({ headers }: IncomingMessage): IncomingMessage['headers'] {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !hopHeaders.test(name)));
}
