/*
 * Checks that the pool gives up a request whose answer never comes, once the clock has leapt or
 * the computer's addresses are gone. The first `closeStranded` comes before the event and must
 * leave the connection open.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import * as os from 'node:os';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ConnectionPool } from './connectionPool';

// Still calls the real function until a case replaces it, so the connection starts out on an
// address the pool knows.
vi.mock('node:os', async (original) => {
  const actual = await original<typeof os>();
  return { ...actual, networkInterfaces: vi.fn(actual.networkInterfaces) };
});

it.each([
  ['a sleep', () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 20_000)],
  ['a change of the network', () => vi.mocked(os.networkInterfaces).mockReturnValue({})],
])('gives up after %s what waits on a connection of before', async (_event, happen) => {
  onTestFinished(() => void vi.restoreAllMocks());
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  onTestFinished(() => void silent.close());
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;

  const pool = new ConnectionPool();
  const connection = await pool.take({ isSecure: false, host: '127.0.0.1', port });
  const answer = connection.send({ method: 'GET', path: '/' }, () => {});
  pool.closeStranded();
  expect(connection.isOpen).toBe(true);
  happen();
  pool.closeStranded();
  await expect(answer).rejects.toThrow('closed');
});
