/*
 * Sends real requests through one ProxyRelay, directly or by a test proxy, and expects a status or
 * a cut connection. The relay is shared, so each test sets the proxy it needs before asking.
 */
import { lookup } from 'node:dns';
import { once } from 'node:events';
import { createServer, request, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { isOfAnotherUser } from '@base/socketOwner';
import { startLoopbackProxy, type LoopbackProxy } from '@tests/e2e/harness/loopbackProxy';
import { ProxyRelay } from './proxyRelay';

vi.mock('@base/socketOwner', () => ({ isOfAnotherUser: vi.fn(() => false) }));
vi.mock(import('node:dns'), async (original) => {
  const actual = await original();
  const lookup = vi.fn((_name, _options, found) =>
    found(null, [{ address: '127.0.0.1', family: 4 }]),
  );
  return { ...actual, lookup: lookup as never };
});

/**
 * Listens on this machine: were the relay to lead back here, its 200 would show in place of 'cut
 * off'.
 */
const server = createServer((_request, response) => response.end('here'));
const reach = { servedOrigin: 'http://app.site.test', localServices: [] };
const relay = new ProxyRelay(reach);
let proxy: LoopbackProxy;
let address: URL;
let port: number;

beforeAll(async () => {
  proxy = await startLoopbackProxy();
  await once(server.listen(0, '127.0.0.1'), 'listening');
  port = (server.address() as AddressInfo).port;
  address = new URL(await relay.open());
});
afterAll(() => {
  for (const each of [relay, proxy, server]) each.close();
});

/** Answers the status with which the relay lets one through, by either of its roads. */
async function ask(host: string, method: 'GET' | 'CONNECT'): Promise<unknown> {
  const path = method === 'GET' ? `http://${host}:${port}/` : `${host}:${port}`;
  // Without an agent each request opens a new connection. The relay asks for the owner only when
  // one is opened, so the single true further down meets the very next request.
  const asked = request({ host: address.hostname, port: address.port, method, path, agent: false });
  asked.end();
  // An accepted CONNECT is told by 'connect', anything else by 'response'. An error rejects both,
  // which becomes 'cut off'.
  const answered = ['response', 'connect'].map((event) => once(asked, event));
  const answer = Promise.race(answered).then(([given]) => (given as IncomingMessage).statusCode);
  return answer.catch(() => 'cut off').finally(() => asked.destroy());
}

it.each(['GET', 'CONNECT'] as const)('leads nobody back to this machine by %s', async (method) => {
  const names = [
    '127.0.0.1',
    'localhost',
    'zyvo.localhost',
    '[::1]',
    '[::ffff:127.0.0.1]',
    '0.0.0.0',
  ];
  for (const setting of [undefined, proxy]) {
    relay.setProxy(setting);
    // The name is compared along with the result, so a failure tells which one got through.
    for (const name of names) expect([name, await ask(name, method)]).toEqual([name, 'cut off']);
  }
  // With a proxy set, the relay doesn't look up the host itself, so this case needs the direct
  // road.
  relay.setProxy(undefined);
  expect(await ask('rebound.test', method)).toBe('cut off');
  expect(lookup).toHaveBeenCalled();
});

it('serves no other user, with or without a proxy', async () => {
  const unprotected = await startLoopbackProxy('');
  for (const setting of [unprotected, proxy]) {
    relay.setProxy(setting);
    expect(await ask('site.test', 'GET')).toBe(200);
    vi.mocked(isOfAnotherUser).mockReturnValueOnce(true);
    expect(await ask('site.test', 'GET')).toBe('cut off');
  }
  unprotected.close();
});
