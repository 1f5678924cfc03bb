import { randomBytes } from 'node:crypto';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { HttpClient } from '@base/http';

/** Where a stream comes from. */
export interface Source {
  address: string;
  /** "name=value"; empty for none. */
  cookie: string;
}

export interface StreamFinder {
  /** Nothing for a stream that is no longer played. */
  find(path: string): Source | undefined;
  /** Fetches an address that holds again. Rejects when there is none. */
  renew(path: string): Promise<void>;
}

const expired = new Set([401, 403, 410]);
const passedOn = ['content-type', 'content-length', 'content-range', 'accept-ranges', 'etag'];

/**
 * Gives the player's page the streams of other hosts with the cookies that they need. It listens
 * on this machine only, and only who knows its secret gets anything. When a stream's address has
 * expired, the request waits for a fresh one, so that the page notices nothing.
 */
export class StreamRelay {
  private readonly secret = randomBytes(16).toString('hex');
  private readonly server = http.createServer((request, response) => {
    this.serve(request, response).catch(() => response.destroy());
  });

  private constructor(
    private readonly streams: StreamFinder,
    private readonly client: HttpClient,
  ) {}

  static async open(streams: StreamFinder, client = new HttpClient()): Promise<StreamRelay> {
    const relay = new StreamRelay(streams, client);
    await new Promise<void>((resolve, reject) => {
      relay.server.once('error', reject);
      relay.server.listen(0, '127.0.0.1', resolve);
    });
    return relay;
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  addressOf(path: string): string {
    return `${this.origin}/${this.secret}/${path}`;
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, secret, ...rest] = (request.url ?? '').split('/');
    const path = rest.join('/');
    const source = this.streams.find(path);
    if (secret !== this.secret || !source) {
      response.writeHead(404).end();
      return;
    }
    let answer = await this.ask(source, request, response);
    if (expired.has(answer.statusCode ?? 0)) {
      answer.destroy();
      const fresh = await this.renewed(path, source);
      if (!fresh) {
        response.writeHead(410).end();
        return;
      }
      answer = await this.ask(fresh, request, response);
    }
    response.writeHead(answer.statusCode ?? 502, {
      ...Object.fromEntries(
        passedOn.flatMap((name) => (answer.headers[name] ? [[name, answer.headers[name]]] : [])),
      ),
      'cache-control': 'no-store',
    });
    answer.on('error', () => response.destroy());
    answer.on('aborted', () => response.destroy());
    answer.pipe(response);
  }

  /** Another request may have brought a fresh address meanwhile. Nothing when there is none. */
  private async renewed(path: string, old: Source): Promise<Source | undefined> {
    if (this.streams.find(path) === old) {
      try {
        await this.streams.renew(path);
      } catch {
        return undefined;
      }
    }
    return this.streams.find(path);
  }

  private ask(
    source: Source,
    { method, headers: { range } }: IncomingMessage,
    response: ServerResponse,
  ): Promise<IncomingMessage> {
    const unwanted = new AbortController();
    response.on('close', () => unwanted.abort());
    return this.client.follow(source.address, {
      method: method === 'HEAD' ? 'HEAD' : 'GET',
      headers: {
        'accept-encoding': 'identity',
        ...(range && { range }),
        ...(source.cookie && { cookie: source.cookie }),
      },
      signal: unwanted.signal,
    });
  }
}
