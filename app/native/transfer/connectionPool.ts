import { proxyFor, type Proxy } from '@base/http';
import { HttpConnection, type Server } from './httpConnection';

/** Shorter than servers keep a silent connection. */
const LONGEST_REST = 4_000;

/** Keeps connections between requests, so that small files need no new one each. */
export class ConnectionPool {
  proxy?: Proxy;
  private readonly resting = new Map<string, { connection: HttpConnection; since: number }[]>();

  async take(server: Server): Promise<HttpConnection> {
    const rested = this.resting.get(this.keyOf(server)) ?? [];
    while (rested.length > 0) {
      const { connection, since } = rested.pop()!;
      if (connection.isOpen && Date.now() - since < LONGEST_REST) return connection;
      connection.close();
    }
    return HttpConnection.open(server, proxyFor(server.host, this.proxy));
  }

  giveBack(server: Server, connection: HttpConnection): void {
    if (!connection.isOpen) return;
    const key = this.keyOf(server);
    const rested = (this.resting.get(key) ?? []).filter((each) => each.connection.isOpen);
    this.resting.set(key, [...rested, { connection, since: Date.now() }]);
  }

  private keyOf(server: Server): string {
    return JSON.stringify([server, this.proxy]);
  }
}
