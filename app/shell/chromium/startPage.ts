import { createServer, type AddressInfo } from 'node:net';
import { isLocalName } from '@base/settings/localAddress';

const ANSWER = 'HTTP/1.1 200 OK\r\ncontent-type: text/html\r\nconnection: close\r\n\r\n';

/** The page of a window that is not shown yet. */
export const BLANK_ADDRESS = 'data:text/html,';

/**
 * Address of the empty page with which the browser comes up. Where the site of the program's own
 * pages is on this machine, it is served from there: the browser then goes on with them in the same
 * process, which saves the first window the start of another one. The port stays taken, as whoever had
 * it next would get the site's cookies.
 */
export async function serveStartPage(origin: string): Promise<string> {
  const { hostname } = new URL(origin);
  if (!isLocalName(hostname)) return BLANK_ADDRESS;
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.once('data', () => socket.end(ANSWER));
  });
  return new Promise((resolve) => {
    server.once('error', () => resolve(BLANK_ADDRESS));
    server.listen(0, '127.0.0.1', () => {
      resolve(`http://${hostname}:${(server.address() as AddressInfo).port}/`);
    });
    server.unref();
  });
}
