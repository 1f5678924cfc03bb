import { once } from 'node:events';
import { createServer, Socket, type AddressInfo } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { HttpConnection } from './httpConnection';

it('leaves the patience to the secure connection once the plain one below it stands', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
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
  await expect.poll(() => plain!.timeout).toBe(0);
  accepted.destroy();
  await expect(opened).rejects.toThrow();
});
