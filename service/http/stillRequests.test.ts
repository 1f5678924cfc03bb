/*
 * Sends a request byte by byte over a real connection while the minutes of the watching interval
 * are faked.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { endStillRequests } from './stillRequests';

const MINUTE = 60_000;

it('lets a request take its time while it comes, and ends one that stands still', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  // With these limits Node itself would end the request within milliseconds, unless
  // `endStillRequests` lifts the one for whole requests.
  const server = createServer({ requestTimeout: 1, connectionsCheckingInterval: 1 });
  endStillRequests(server);
  server.headersTimeout = 0;
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close().closeAllConnections());

  const socket = connect((server.address() as AddressInfo).port, '127.0.0.1').resume();
  socket.write('POST / HTTP/1.1\r\nhost: a\r\ncontent-length: 9\r\n\r\n');
  const [request] = (await once(server, 'request')) as [IncomingMessage];
  // The cut at the end raises an error on the request, which would be thrown without a listener.
  request.on('error', () => {});
  // Eight of nine announced bytes: the request never gets complete, so the watch goes on.
  for (let part = 0; part < 8; part += 1) {
    socket.write('x');
    await once(request, 'data');
    // Node looks at its own limits meanwhile.
    await wait(5);
    expect(request.destroyed).toBe(false);
    vi.advanceTimersByTime(MINUTE);
  }
  vi.advanceTimersByTime(MINUTE);
  await once(socket, 'close');
});
