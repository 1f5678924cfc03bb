/*
 * Gives a torrent program a small HTTP server on this machine that stands in for its trackers and
 * web seeds. `withRelay` opens the server, runs the work and closes everything afterwards. An
 * announcement goes to all trackers at once; for each peer that they name a local port, a gate, is
 * opened, and the program is told only those ports. A connection to a gate is piped to the peer,
 * and a request for a seed is passed on with its range. The gates gather over the relay's life, so
 * a later announcement also lists what slower trackers brought.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createGate, type AddressInfo, type Server, type Socket } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { resultCodes } from '@protocol';
import { readBody } from '../http/bodies';
import type { Outside } from '../outside';
import { Refusal } from '../refusal';
import { newKey } from '../store/keys';
import { answerWithPorts, peersOf, type Peer } from './compactPeers';
import { askUdpTracker } from './udpTracker';

const HERE = '127.0.0.1';
/**
 * Holds for the whole life of a relay, not for one announcement, as gates leave the map at no
 * time.
 */
const MOST_PEERS = 60;
const LONGEST_ANSWER = 1 << 20;
const TRACKER_PATIENCE = 15_000;
const PEER_PATIENCE = 10_000;
/** Seconds until trackers are asked again. */
const INTERVAL = 120;

export interface Sources {
  trackers: string[];
  webSeeds: string[];
}

export function checkSources({ trackers, webSeeds }: Sources): void {
  if (trackers.length + webSeeds.length > 0) return;
  throw new Refusal(resultCodes.torrentWithoutTracker);
}

export async function withRelay(
  outside: Outside,
  sources: Sources,
  work: (relay: TorrentRelay) => Promise<void>,
): Promise<void> {
  checkSources(sources);
  const relay = new TorrentRelay(outside, sources);
  await relay.open();
  // The relay is closed when the work fails too, and the failure still reaches the caller.
  await work(relay).finally(() => relay.close());
}

/**
 * All that the torrent program gets to see of the world. It is bound to this machine and knows
 * trackers, web seeds and peers only as addresses here; the relay carries each connection on by
 * `Outside`, whose rule thus holds also for what trackers and redirects name.
 */
class TorrentRelay {
  /**
   * Once the headers are out the status can no longer change, so cutting the connection is the one
   * way left to show the failure.
   */
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch(() => {
      if (response.headersSent) response.destroy();
      else response.writeHead(404).end();
    });
  });
  /**
   * First part of each path that the relay serves. A program that merely finds the port gets a
   * 404.
   */
  private readonly secret = newKey();
  private readonly closing = new AbortController();
  /** By the peer's own address. */
  private readonly gates = new Map<string, Server>();
  /**
   * Both ends of each peer connection. Closing a gate only stops new connections, so `close` has
   * to destroy these itself.
   */
  private readonly sockets = new Set<Socket>();

  constructor(
    private readonly outside: Outside,
    private readonly sources: Sources,
  ) {}

  async open(): Promise<void> {
    this.server.listen(0, HERE);
    await once(this.server, 'listening');
  }

  /** One tracker that speaks for all. */
  get tracker(): string {
    return `${this.address}/tracker`;
  }

  get webSeeds(): string[] {
    // The index stands for the seed's address. A final slash is kept because torrent programs add
    // the file's name to such an address: a first seed ending in "/" becomes ".../seed/0/", and
    // "/seed/0/a.bin" is then asked for.
    return this.sources.webSeeds.map(
      (seed, index) => `${this.address}/seed/${index}${seed.endsWith('/') ? '/' : ''}`,
    );
  }

  close(): void {
    // Comes first, so that requests on their way end and an `openGate` that is still waiting sees
    // that it must close its gate.
    this.closing.abort();
    this.server.close();
    this.server.closeAllConnections();
    for (const gate of this.gates.values()) gate.close();
    for (const socket of this.sockets) socket.destroy();
  }

  private get address(): string {
    return `http://${HERE}:${(this.server.address() as AddressInfo).port}/${this.secret}`;
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // "/key/tracker?info_hash=x" gives the key, "tracker" and "?info_hash=x". A path that does not
    // match leaves `secret` undefined, which equals no key and ends in the 404.
    const [, secret, road, rest] = /^\/(\w+)\/(\w+)(.*)$/.exec(request.url!) ?? [];
    if (secret !== this.secret) response.writeHead(404).end();
    else if (road === 'tracker') response.end(await this.announce(rest));
    else await this.passSeed(rest, request, response);
  }

  /** Answers as soon as one tracker has told of peers; what the others tell comes the next time. */
  private async announce(query: string): Promise<Buffer> {
    // An empty answer counts as a failure, since `Promise.any` would otherwise settle on a tracker
    // that knows nobody while others are still being asked.
    const asked = this.sources.trackers.map(async (tracker) => {
      const peers = await this.askTracker(tracker, query);
      if (peers.length === 0) throw new Error('The tracker knows nobody');
      await Promise.all(peers.map((peer) => this.openGate(peer)));
    });
    // It rejects when every tracker has failed or there is none. The program then still gets the
    // gates opened earlier, or an empty list.
    await Promise.any(asked).catch(() => {});
    // Gates are in the map before they listen, and until then they have no address to read a port
    // from.
    const open = [...this.gates.values()].filter((gate) => gate.listening);
    const ports = open.map((gate) => (gate.address() as AddressInfo).port);
    return answerWithPorts(ports, INTERVAL);
  }

  private async askTracker(tracker: string, query: string): Promise<Peer[]> {
    const patience = AbortSignal.timeout(TRACKER_PATIENCE);
    const signal = AbortSignal.any([this.closing.signal, patience]);
    if (/^udp:/i.test(tracker)) return askUdpTracker(this.outside, tracker, query, signal);
    // `query` starts with "?", which has to become "&" where the tracker's address already has a
    // query of its own.
    const address = tracker.includes('?') ? `${tracker}&${query.slice(1)}` : tracker + query;
    const { response } = await this.outside.get(address, { signal });
    return peersOf(await readBody(response, LONGEST_ANSWER));
  }

  /** A port of this machine behind which the peer answers. */
  private async openGate({ host, port }: Peer): Promise<void> {
    const name = `${host}:${port}`;
    // Nothing is awaited between this check and `set`, so parallel calls can neither pass the
    // limit nor open two gates for one peer.
    if (this.gates.has(name) || this.gates.size >= MOST_PEERS || this.closing.signal.aborted)
      return;
    const gate = createGate((near) => this.join(near, this.outside.connect(host, port)));
    // It counts from now on: a tracker may name thousands at once.
    this.gates.set(name, gate);
    gate.listen(0, HERE);
    await once(gate, 'listening');
    // `close` may have run during the wait, when this gate was not yet bound.
    if (this.closing.signal.aborted) gate.close();
  }

  private join(near: Socket, far: Socket): void {
    // Limits only the time to connect. Zero turns the timeout off afterwards, as a connected peer
    // may rightly be silent for longer.
    far.setTimeout(PEER_PATIENCE, () => far.destroy());
    far.once('connect', () => far.setTimeout(0));
    for (const [socket, other] of [
      [near, far],
      [far, near],
    ]) {
      this.sockets.add(socket);
      // Without a listener an error event would be thrown and could end the process. Either end
      // takes the other down with it.
      socket.on('error', () => other.destroy());
      socket.on('close', () => {
        this.sockets.delete(socket);
        other.destroy();
      });
      socket.pipe(other);
    }
  }

  private async passSeed(rest: string, request: IncomingMessage, response: ServerResponse) {
    // "/0/a.bin" gives index "0" and path "/a.bin". A `rest` of another form, or an index without
    // a seed, throws here or below and is answered with a 404.
    const [, index, path] = /^\/(\d+)(.*)$/.exec(rest)!;
    const seed = this.sources.webSeeds[Number(index)];
    const { range } = request.headers;
    const answer = await this.outside.get(seed.replace(/\/$/, '') + path, {
      headers: { 'accept-encoding': 'identity', ...(range && { range }) },
      signal: this.closing.signal,
    });
    const { statusCode, headers } = answer.response;
    const passed = ['content-length', 'content-range', 'content-type'] as const;
    for (const name of passed) if (headers[name]) response.setHeader(name, headers[name]);
    response.writeHead(statusCode!);
    await pipeline(answer.response, response);
  }
}
