import { networkInterfaces } from 'node:os';
import { proxyFor, type Proxy } from '@base/http';
import { HttpConnection, type Server } from './httpConnection';

/** Shorter than servers keep a silent connection. */
const LONGEST_REST = 4_000;
/** The computer has slept when the clock leaps so far between two looks at it. */
const ASLEEP = 10_000;

/** Keeps connections between requests, so that small files need no new one each. */
export class ConnectionPool {
  proxy?: Proxy;
  private readonly resting = new Map<string, { connection: HttpConnection; since: number }[]>();
  private readonly opened = new Set<HttpConnection>();
  private lastLook = Date.now();
  private addresses = ownAddresses();

  async take(server: Server): Promise<HttpConnection> {
    const rested = this.resting.get(this.keyOf(server)) ?? [];
    while (rested.length > 0) {
      const { connection, since } = rested.pop()!;
      if (connection.isOpen && Math.abs(Date.now() - since) < LONGEST_REST) return connection;
      connection.close();
    }
    const connection = await HttpConnection.open(server, proxyFor(server.host, this.proxy));
    this.opened.add(connection);
    return connection;
  }

  /**
   * To be called every second or so. On a connection from before a sleep or from another network nothing
   * may ever come, nor does anything say so: what waits there is to begin anew.
   */
  closeStranded(): void {
    const [now, addresses] = [Date.now(), ownAddresses()];
    const hasSlept = now - this.lastLook > ASLEEP;
    const isLost = (address = '') => this.addresses.has(address) && !addresses.has(address);
    for (const connection of this.opened) {
      if (hasSlept || isLost(connection.localAddress)) connection.close();
      if (!connection.isOpen) this.opened.delete(connection);
    }
    this.lastLook = now;
    this.addresses = addresses;
  }

  /** Lends a connection, which a stop closes. Unless the work fails, it is kept for what comes next. */
  async use<Answer>(
    server: Server,
    stopped: AbortSignal,
    work: (connection: HttpConnection) => Promise<Answer>,
  ): Promise<Answer> {
    stopped.throwIfAborted();
    const connection = await this.take(server);
    const stop = () => connection.close();
    stopped.addEventListener('abort', stop);
    try {
      // While it was being connected.
      stopped.throwIfAborted();
      const answer = await work(connection);
      this.giveBack(server, connection);
      return answer;
    } catch (error) {
      connection.close();
      throw error;
    } finally {
      stopped.removeEventListener('abort', stop);
    }
  }

  private giveBack(server: Server, connection: HttpConnection): void {
    if (!connection.isOpen) return;
    const key = this.keyOf(server);
    const rested = (this.resting.get(key) ?? []).filter((each) => each.connection.isOpen);
    this.resting.set(key, [...rested, { connection, since: Date.now() }]);
  }

  private keyOf(server: Server): string {
    return JSON.stringify([server, this.proxy]);
  }
}

function ownAddresses(): Set<string> {
  return new Set(
    Object.values(networkInterfaces()).flatMap((each) => each!.map((of) => of.address)),
  );
}
