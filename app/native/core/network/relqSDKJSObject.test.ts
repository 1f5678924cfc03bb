/*
 * Runs the network object against a throwaway HTTP server on the loopback address, which plays
 * either the service or the proxy. Each case signs in, sends one command through the same object
 * and compares the two resulting codes, 0 meaning success. A failed sign-in leaves no session, so
 * the command after it ends with -106 without reaching the server.
 */
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { encodeAnswer } from '@protocol';
import { RelqSDKJSObject } from './relqSDKJSObject';

const info = [
  { key: 2, value: '10001' },
  { key: 39, value: 'session' },
];
const opened = encodeAnswer('RelqLogin', { login_type: 6, info });

async function serve(answer: RequestListener): Promise<number> {
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // Kept connections and requests left unanswered would otherwise hold the server open.
    server.closeAllConnections();
    server.close();
  });
  return (server.address() as AddressInfo).port;
}

/** Signs in and sends one command; answers the codes of both. */
async function use(relq: RelqSDKJSObject): Promise<number[]> {
  onTestFinished(() => relq.destroy());
  const signedIn = await new Promise<number>((resolve) =>
    relq.getLoginManager().loginMap(
      { 2: '10001', 23: 'st', 27: 'stkey' },
      () => resolve(0),
      (error) => resolve(error.GetSdkCode() || error.GetBizCode()),
      () => {},
      () => {},
    ),
  );
  const sent = await new Promise<number>((resolve) =>
    relq.sendRequest('zyvo.common.2201', new Uint8Array(), resolve),
  );
  return [signedIn, sent];
}

it('goes through the proxy, but not to this machine', async () => {
  const seen: unknown[] = [];
  const port = await serve((request, response) => {
    const { host, authorization, 'proxy-authorization': credentials } = request.headers;
    // For a proxied request `url` is the whole address, not just the path, which shows the route
    // taken.
    seen.push([request.url, host, authorization, credentials]);
    response.writeHead(200, { 'x-ret': '0' }).end(opened);
  });
  const relq = new RelqSDKJSObject('http://drive.example');
  relq.setHttpProxy('127.0.0.1', port, 'mira', 'secret');
  expect(await use(relq)).toEqual([0, 0]);
  const credentials = `Basic ${Buffer.from('mira:secret').toString('base64')}`;
  const base = 'http://drive.example/command';
  expect(seen).toEqual([
    [`${base}/300019`, 'drive.example', undefined, credentials],
    [`${base}/2201`, 'drive.example', 'Ticket 10001 session', credentials],
  ]);

  const local = new RelqSDKJSObject(`http://127.0.0.1:${port}`);
  // Port 1 stands for a proxy that can't be reached: success proves that loopback addresses bypass
  // it.
  local.setHttpProxy('127.0.0.1', 1, '', '');
  expect(await use(local)).toEqual([0, 0]);
});

it('tells a proxy that wants another password from a lost connection', async () => {
  const port = await serve((_, response) => void response.writeHead(407).end());
  const relq = new RelqSDKJSObject('http://drive.example');
  relq.setHttpProxy('127.0.0.1', port, 'mira', 'wrong');
  expect(await use(relq)).toEqual([-104, -106]);
});

it.each<{ what: string; answer: RequestListener; codes: number[] }>([
  { what: 'a service that never answers', answer: () => {}, codes: [-102, -106] },
  {
    what: 'a cut connection',
    // Sign-in carries no request id, so a cut request is sent just once more before it fails with
    // -101.
    answer: (request) => void request.socket.destroy(),
    codes: [-101, -106],
  },
  {
    what: 'an answer that is none',
    // `x-ret` 0 lets the body through to decoding, which fails there.
    answer: (_, response) => void response.writeHead(200, { 'x-ret': '0' }).end('<html>'),
    codes: [-103, -106],
  },
  {
    what: 'another server',
    // Without `x-ret` the code falls back to -103 before the body is decoded.
    answer: (_, response) => void response.writeHead(200).end('<html>'),
    codes: [-103, -106],
  },
  {
    what: 'a refusal',
    // A nonzero `x-ret` is passed on as the code itself, so the body may be empty.
    answer: (_, response) => void response.writeHead(200, { 'x-ret': '190074' }).end(),
    codes: [190074, -106],
  },
])('ends the sign-in with a code for $what', async ({ answer, codes }) => {
  const port = await serve(answer);
  // A patience of 200 ms replaces the default 30 seconds, so the silent service fails quickly.
  expect(await use(new RelqSDKJSObject(`http://127.0.0.1:${port}`, 200))).toEqual(codes);
});
