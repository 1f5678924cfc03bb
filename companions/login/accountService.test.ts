/*
 * Checks what `AccountService` sends and how it reads answers, mostly against one bare HTTP server
 * that plays both the service and the proxy. The server notes each request in `seen` and replies
 * with `answer`, which a test may replace before it calls. Both are set anew for each test. The
 * registration test uses the real test service instead, because it needs accounts that last from
 * one call to the next.
 */
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest';
import { Faults } from '@service/faults';
import { startTestService } from '@service/testing';
import { AccountService, ServiceUnreachable } from './accountService';
import type { Credentials, NetProxyData } from './records';

const lin: Credentials = { login_type: 'kesh', account: 'lin', password: 'secret' };

let server: Server;
let port: number;
let answer: { status: number; body: string };
let seen: { url?: string; headers: IncomingHttpHeaders }[];

beforeEach(async () => {
  seen = [];
  answer = { status: 200, body: '{"uin":7,"refresh_ticket":"r"}' };
  server = createServer(({ url, headers }, response) => {
    seen.push({ url, headers });
    response.writeHead(answer.status).end(answer.body);
  });
  // Whatever host a tunnel is asked for, it leads back to this same server. A plain request sent
  // through it would therefore show up in `seen` as a second entry.
  server.on('connect', ({ url, headers }, socket) => {
    seen.push({ url, headers });
    const target = connect(port, '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      socket.pipe(target).pipe(socket);
    });
    // A socket's error without a listener would be thrown and end the test run, and a failed
    // handshake may well break either end.
    target.on('error', () => socket.destroy());
    socket.on('error', () => target.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  port = (server.address() as AddressInfo).port;
});

afterEach(() => {
  server.closeAllConnections();
  server.close();
});

/**
 * A function, since the port is known once the server listens.
 */
const proxy = (): NetProxyData => ({
  proxy_type: 'http',
  url: '127.0.0.1',
  net_port: port,
  user: 'u',
  password: 'p',
});

it('goes through the proxy, with its user', async () => {
  const accounts = new AccountService('http://drive.example', proxy);
  await expect(accounts.signIn(lin)).resolves.toMatchObject({ uin: 7, account: 'lin' });
  // A full URL in the request line is how a client speaks to a proxy. `dTpw` is `u:p` in base64.
  expect(seen[0]).toMatchObject({
    url: 'http://drive.example/account/sign-in',
    headers: { host: 'drive.example', 'proxy-authorization': 'Basic dTpw' },
  });
});

it('keeps the password for a service on this machine away from the proxy', async () => {
  const accounts = new AccountService(`http://zyvo.localhost:${port}`, proxy);
  await accounts.signIn(lin);
  // The bare path shows that the request came directly, though the proxy listens on the same port.
  expect(seen.map(({ url }) => url)).toEqual(['/account/sign-in']);
});

it('asks the proxy for a tunnel to a secure service, and speaks nothing in the clear', async () => {
  const accounts = new AccountService('https://drive.example', proxy);
  // The server behind the tunnel speaks no TLS, so the handshake fails before any request with the
  // password is written.
  await expect(accounts.signIn(lin)).rejects.toThrow(ServiceUnreachable);
  expect(seen.map(({ url }) => url)).toEqual(['drive.example:443']);
});

// Of these answers only the 401 is a refusal by the service, as it has a numeric `ret`, and its
// `msg` is passed on. The 403 has a `msg` but no `ret`, so its text isn't shown. The captive 200
// parses, but has no `refresh_ticket`.
it.each([
  [401, '{"ret":1,"msg":"账号或密码错误"}', '账号或密码错误'],
  [407, '', '代理服务器需要正确的用户名和密码'],
  [403, '{"msg":"blocked by the firewall"}', '无法连接服务器，请检查网络后重试'],
  [200, '{"captive":true}', '无法连接服务器，请检查网络后重试'],
  [502, '<html>', '无法连接服务器，请检查网络后重试'],
  [200, '<html>sign in to the hotel', '无法连接服务器，请检查网络后重试'],
])('turns an answer of %i %s into a text for the user', async (status, body, text) => {
  answer = { status, body };
  const accounts = new AccountService(`http://127.0.0.1:${port}`, () => undefined);
  await expect(accounts.signIn(lin)).rejects.toThrow(text);
});

it('signs in to the account that a registration made whose answer was lost', async () => {
  const noah = { ...lin, account: 'noah', nick_name: '' };
  const faults = new Faults();
  const service = await startTestService({ intercept: faults.intercept });
  onTestFinished(() => service.remove());
  const accounts = new AccountService(service.address, () => undefined);
  faults.plan('/account/register', { kind: 'lose answer' });
  await expect(accounts.register(noah)).rejects.toThrow(ServiceUnreachable);
  // The account exists by now, so the service refuses the name, and `register` signs in with the
  // same credentials instead.
  await expect(accounts.register(noah)).resolves.toMatchObject({
    account: 'noah',
  });
  // The second call cleared the note of the unanswered registration, so this refusal is final.
  await expect(accounts.register(noah)).rejects.toThrow('该账号已被注册');

  await service.addUser('taken');
  faults.plan('/account/register', { kind: 'cut' });
  const taken = { ...noah, account: 'taken' };
  await expect(accounts.register(taken)).rejects.toThrow(ServiceUnreachable);
  // This name belongs to somebody else. The sign-in tried after the refusal fails too, and the
  // user gets the refusal of the registration, not that of the sign-in.
  await expect(accounts.register(taken)).rejects.toThrow('该账号已被注册');
});
