import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { within } from '@base/functions';
import { isOfAnotherUser } from '@base/socketOwner';

/** The browser may be slow to start, and its user may load the page anew while that is on its way. */
const ANSWERS_FOR = 5 * 60 * 1000;
const BROWSER_STARTS_WITHIN = 15_000;

let allFetched: Promise<unknown> = Promise.resolve();

/** Settles when the browser has fetched what it was started for, or takes too long. */
export function browserHasCome(): Promise<unknown> {
  return allFetched;
}

/**
 * An address of this machine from which the user's own browser is sent on. Everybody can read the
 * command line that starts the browser, and use what stands there before the browser is up. Only Linux
 * tells whose a connection is; elsewhere it is the address itself.
 */
export function handOver(address: string): Promise<string> {
  if (process.platform !== 'linux') return Promise.resolve(address);
  const path = `/${randomUUID()}`;
  const server = createServer(({ url, socket }, response) => {
    if (url !== path || isOfAnotherUser(socket)) return void socket.destroy();
    const headers = { 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' };
    response.writeHead(302, { ...headers, location: address, connection: 'close' });
    response.end(() => server.emit('fetched'));
  });
  const fetched = new Promise((resolve) => server.once('fetched', resolve));
  const started = within(fetched, BROWSER_STARTS_WITHIN);
  allFetched = allFetched.then(() => started);
  setTimeout(() => server.close(), ANSWERS_FOR).unref();
  return new Promise((resolve) => {
    server.once('error', () => resolve(address));
    server.listen(0, '127.0.0.1', () => {
      resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`);
    });
    server.unref();
  });
}
