/*
 * Checks two rules of opening a connection against plain local servers: which socket counts the
 * silence during a secure handshake, and that nothing is sent to a port that isn't the own
 * service's. The second rule is tried both with `HttpClient` and with `HttpConnection`.
 */
import { once } from 'node:events';
import { createServer, Socket, type AddressInfo } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { HttpClient, KEPT_SERVICE } from '@base/http';
import { isOwnPlace } from '@base/socketOwner';
import { HttpConnection } from './httpConnection';

vi.mock('@base/socketOwner', () => ({ isOwnPlace: vi.fn(() => true) }));

it('leaves the patience to the secure connection once the plain one below it stands', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // The spy still calls the real method. The plain socket is the first to use it, so the first
  // context below is that socket.
  const limited = vi.spyOn(Socket.prototype, 'setTimeout');
  onTestFinished(() => limited.mockRestore());
  const opened = HttpConnection.open({
    isSecure: true,
    host: 'localhost',
    address: '127.0.0.1',
    port,
  });
  const [accepted] = (await once(server, 'connection')) as [Socket];
  const [plain] = limited.mock.contexts as Socket[];
  // The server never answers the handshake, so `opened` is still pending here. A timeout of 0
  // shows that the plain socket has stopped counting.
  await expect.poll(() => plain!.timeout).toBe(0);
  accepted.destroy();
  await expect(opened).rejects.toThrow();
});

it.each<[string, (port: number) => Promise<unknown>]>([
  ['request', (port) => new HttpClient().request(`http://zyvo.localhost:${port}/?secret`)],
  [
    'transfer',
    async (port) => {
      const server = { isSecure: false, host: 'zyvo.localhost', address: '127.0.0.1', port };
      const connection = await HttpConnection.open(server);
      await connection.send({ method: 'GET', path: '/?secret' }, () => {});
    },
  ],
])('no %s reaches another user who has taken the port of the own service', async (_kind, ask) => {
  let heard = '';
  const server = createServer((socket) => {
    socket
      .on('error', () => {})
      .on('data', (data) => {
        heard += String(data);
        socket.end('HTTP/1.1 200 OK\r\ncontent-length: 0\r\n\r\n');
      });
  });
  onTestFinished(() => void server.close());
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  vi.stubEnv(KEPT_SERVICE, `http://127.0.0.1:${port}`);
  onTestFinished(() => void vi.unstubAllEnvs());

  // The first round proves that the secret does arrive when the owner is right; without it the
  // silence checked below would mean little.
  await ask(port);
  expect(heard).toContain('secret');
  heard = '';
  vi.mocked(isOwnPlace).mockReturnValueOnce(false);
  // Listens before the request starts, so the connection isn't missed. Waiting for its close lets
  // late bytes still show up in `heard`.
  const isClosed = once(server, 'connection').then(([socket]) => once(socket as Socket, 'close'));
  await expect(ask(port)).rejects.toThrow();
  await isClosed;
  expect(heard).toBe('');
});
