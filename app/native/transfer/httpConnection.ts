import { connect as connectPlain, type Socket } from 'node:net';
import { connect as connectSecure } from 'node:tls';
import { openTunnel, proxyHeaders, shunReplacedService, Silence, type Proxy } from '@base/http';
import { lookupAddress } from '@base/settings/localAddress';
import { ResponseReader, type ResponseHead } from './responseReader';

export interface Server {
  isSecure: boolean;
  /** Name for which the server is asked, also when an address is given. */
  host: string;
  port: number;
  /** Where to connect; without it the name is looked up. */
  address?: string;
}

export interface Request {
  method: 'GET' | 'POST';
  path: string;
  headers?: Record<string, string>;
  body?: Uint8Array;
  /** Longest silence in milliseconds before the connection counts as lost. */
  patience?: number;
}

const CONNECT_PATIENCE = 15_000;
const ANSWER_PATIENCE = 60_000;
const READ_SIZE = 256 * 1024;

/**
 * One kept connection to an HTTP server, for one request at a time. Bytes are read into one buffer
 * that is used again and again, which is what makes it fast. Every failure ends the connection.
 */
export class HttpConnection {
  private reader?: ResponseReader;
  private fail?: (error: Error) => void;
  private succeed?: () => void;
  private isLost = false;
  private socket!: Socket;

  private constructor(
    private readonly server: Server,
    private readonly proxy?: Proxy,
  ) {}

  static async open(server: Server, proxy?: Proxy): Promise<HttpConnection> {
    const connection = new HttpConnection(server, proxy);
    await connection.connect();
    return connection;
  }

  get isOpen(): boolean {
    return !this.isLost;
  }

  get localAddress(): string | undefined {
    return this.socket.localAddress;
  }

  /**
   * Answers the head once the body has passed. `take` gets the body's parts, whose bytes are only
   * valid during the call; an error it throws ends the request.
   */
  send(request: Request, take: (part: Buffer, head: ResponseHead) => void): Promise<ResponseHead> {
    return new Promise((resolve, reject) => {
      if (this.isLost) throw new Error('The connection is closed');
      const reader = new ResponseReader(take);
      this.reader = reader;
      this.fail = reject;
      this.succeed = () => resolve(reader.head!);
      this.socket.setTimeout(request.patience ?? ANSWER_PATIENCE);
      this.write(request);
    });
  }

  close(): void {
    this.lose(new Error('The connection was closed'));
  }

  private write({ method, path, headers, body }: Request): void {
    const { host, port, isSecure } = this.server;
    const origin = port === (isSecure ? 443 : 80) ? host : `${host}:${port}`;
    const isForwarded = this.proxy && !isSecure;
    const fields = {
      Host: origin,
      ...(body ? { 'Content-Length': String(body.length) } : {}),
      ...(isForwarded ? proxyHeaders(this.proxy!) : {}),
      ...headers,
    };
    this.socket.cork();
    this.socket.write(headText(method, isForwarded ? `http://${origin}${path}` : path, fields));
    if (body) this.socket.write(body);
    this.socket.uncork();
  }

  private async connect(): Promise<void> {
    const { server, proxy } = this;
    if (!server.isSecure) {
      const target = proxy ?? { address: server.address || server.host, port: server.port };
      this.socket = await this.openPlain(target.address, target.port, true);
      return;
    }
    const socket = proxy
      ? await openTunnel(proxy, server.host, server.port)
      : await this.openPlain(server.address || server.host, server.port, false);
    this.socket = connectSecure({ socket, servername: server.host });
    this.watch(this.socket);
    this.socket.on('data', (bytes: Buffer) => this.receive(bytes));
    await this.settled(this.socket, 'secureConnect');
  }

  private async openPlain(host: string, port: number, readsHere: boolean): Promise<Socket> {
    const buffer = readsHere ? Buffer.allocUnsafeSlow(READ_SIZE) : undefined;
    const onread = buffer && {
      buffer,
      callback: (length: number) => {
        this.receive(buffer.subarray(0, length));
        return true;
      },
    };
    const socket = connectPlain({ host, port, lookup: lookupAddress as never, onread });
    shunReplacedService(socket, host, port);
    // From here on it can be given up.
    this.socket = socket;
    socket.setNoDelay(true);
    this.watch(socket);
    await this.settled(socket, 'connect');
    return socket;
  }

  private settled(socket: Socket, event: string): Promise<void> {
    return new Promise((resolve, reject) => {
      this.fail = reject;
      socket.setTimeout(CONNECT_PATIENCE);
      // Below a secure connection the plain one would go on counting, with less patience.
      socket.once(event, () => resolve(void socket.setTimeout(0)));
    });
  }

  private watch(socket: Socket): void {
    socket.on('error', (error) => this.lose(error));
    socket.on('close', () => this.lose(new Error('The connection was cut')));
    socket.on('end', () => this.lose(new Error('The connection was cut')));
    socket.on('timeout', () => this.lose(new Silence()));
  }

  private receive(bytes: Buffer): void {
    const { reader } = this;
    if (!reader) return;
    try {
      reader.read(bytes);
    } catch (error) {
      this.lose(error as Error);
      return;
    }
    if (!reader.isDone) return;
    this.reader = undefined;
    this.fail = undefined;
    this.socket.setTimeout(0);
    if (reader.head!.headers.get('connection')?.toLowerCase() === 'close') this.close();
    this.succeed!();
  }

  private lose(error: Error): void {
    if (this.isLost) return;
    this.isLost = true;
    this.reader = undefined;
    this.socket?.destroy();
    this.fail?.(error);
  }
}

function headText(method: string, target: string, headers: Record<string, string>): string {
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
  if (lines.some((line) => /[\r\n]/.test(line)) || /\s/.test(target)) {
    throw new Error('A request may not hold line breaks');
  }
  return `${method} ${target} HTTP/1.1\r\n${lines.join('\r\n')}\r\n\r\n`;
}
