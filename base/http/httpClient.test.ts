import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { expect, it, onTestFinished } from 'vitest';
import { HttpClient, ProxyFailure, readProxy, readText, Silence } from '.';

async function serve(listener?: RequestListener): Promise<{ server: Server; port: number }> {
  // Port 0 lets the system choose a free one, which is known once the server listens.
  const server = createServer(listener).listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Open connections are ended too, as the half answer below would hold one open.
  onTestFinished(() => void server.close().closeAllConnections());
  return { server, port: (server.address() as AddressInfo).port };
}

const through = (port: number) =>
  new HttpClient({ proxy: () => readProxy('127.0.0.1', port, 'u', 'p') });

it('follows redirects, and keeps the cookie from other origins', async () => {
  const seen: unknown[] = [];
  const next: Record<string, string> = {
    'http://a.example/1': '/2',
    'http://a.example/2': 'http://b.example/3',
  };
  const { port } = await serve(({ url = '', headers }, response) => {
    seen.push([url, headers.cookie, headers.range]);
    response.writeHead(next[url] ? 302 : 200, { location: next[url] ?? '' }).end('here');
  });
  const headers = { Cookie: 'c', range: 'r' };
  const answer = await through(port).follow('http://a.example/1', { headers });
  expect(await readText(answer)).toBe('here');
  // The first redirect stays on a.example and keeps the cookie; the second changes the origin,
  // which costs the cookie but not the range.
  expect(seen).toEqual([
    ['http://a.example/1', 'c', 'r'],
    ['http://a.example/2', 'c', 'r'],
    ['http://b.example/3', undefined, 'r'],
  ]);
});

it('tells a proxy that refuses a tunnel or is gone from a failure of the server', async () => {
  const { server, port } = await serve();
  server.on('connect', (_request, socket: Duplex) => socket.end('HTTP/1.1 407 No\r\n\r\n'));
  await expect(through(port).request('https://a.example')).rejects.toMatchObject({ status: 407 });
  await expect(through(1).request('http://a.example')).rejects.toThrow(ProxyFailure);
  // The same unreachable proxy is set, but localhost is this machine, so the request goes straight
  // there and fails with the network's own error.
  await expect(through(1).request('http://localhost:1')).rejects.not.toThrow(ProxyFailure);
});

it('gives up on a body that stops coming', async () => {
  const { port } = await serve((_request, response) => response.write('half'));
  const asked = new HttpClient().request(`http://127.0.0.1:${port}`, { patience: 200 });
  // The head has come by then, so the silence destroys the answer and shows up while its body is
  // read.
  await expect(asked.then(readText)).rejects.toThrow(Silence);
});

it('waits longer for the answer to a long body, which a slow line may still be taking', async () => {
  const { port } = await serve((_request, response) => void setTimeout(() => response.end(), 300));
  // 100,000 bytes at 2 a millisecond add 50,000 ms to the patience of 50, so an answer after 300
  // ms is in time.
  const request = { method: 'POST', body: Buffer.alloc(100_000), patience: 50 };
  const answer = await new HttpClient().request(`http://127.0.0.1:${port}`, request);
  expect(answer.statusCode).toBe(200);
});
