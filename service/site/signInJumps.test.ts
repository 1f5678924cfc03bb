/*
 * Tests the jumps from the client into a signed-in browser, over real HTTP. One service with two
 * accounts, mira and other, is shared by all tests, so each test asks for fresh jump addresses.
 * `visit` plays a browser without a memory: it returns the cookies it was given, and a test passes
 * them on by hand. `nameAt` then tells whose account such a cookie opens.
 */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import {
  browserCookie,
  jumpAddress,
  startTestService,
  type TestService,
  type TestUser,
} from '../testing';

let service: TestService;
let mira: TestUser;
let other: TestUser;

beforeAll(async () => {
  service = await startTestService();
  mira = await service.addUser('mira');
  other = await service.addUser('other');
});
afterAll(() => service.remove());

/**
 * Redirects aren't followed, as the target and the cookies of the first answer are what counts.
 * Each cookie is cut to its name and value, so `a=1; Path=/` becomes `a=1` and can be sent back as
 * it is. `headers` stands last in the call, or the headers in `options` would replace the merged
 * ones.
 */
async function visit(address: string, cookie = '', options: RequestInit = {}) {
  const headers = { cookie, 'sec-fetch-site': 'none', ...options.headers };
  const answer = await fetch(address, { redirect: 'manual', ...options, headers });
  const cookies = answer.headers.getSetCookie().map((each) => each.split(';')[0]);
  const to = answer.headers.get('location') ?? '';
  return { to, cookie: cookies.join('; '), text: await answer.text(), status: answer.status };
}

/**
 * Takes the first name that the drive page sets in `bdi`; undefined if the page shows none, as
 * when nobody is signed in.
 */
const nameAt = async (cookie: string) =>
  /<bdi>(\w+)/.exec((await visit(`${service.address}/disk`, cookie)).text)?.[1];

it('counts once, and for the browser that has used it', async () => {
  const page = `${service.address}/support`;
  const address = await jumpAddress(service, mira, page);
  const { to, cookie } = await visit(address);
  expect([to, await nameAt(cookie)]).toEqual([page, 'mira']);
  // The page is loaded anew.
  expect(await visit(address, cookie)).toMatchObject({ to: page, cookie: '' });
  // Without the cookie the spent ticket is worth nothing, and the login page comes instead.
  expect(await visit(address)).toMatchObject({ to: expect.stringMatching(/^\/login/), cookie: '' });
});

it('signs nobody in by a ticket that lasts', async () => {
  const { uin, web_st } = other.tickets;
  const jump = { clientuin: `${uin}`, clientkey: web_st, s_url: service.address };
  const refresh = { tl_tk: other.authorization.split(' ')[2]! };
  for (const [path, query] of Object.entries({
    '/zvclient_jump': jump,
    '/newcgi/tolli_refresh.fcg': refresh,
  })) {
    const address = `${service.address}${path}?${new URLSearchParams(query)}`;
    expect([path, (await visit(address)).cookie]).toEqual([path, '']);
  }
  // The same refresh address does keep a browser signed in that brings its own cookie.
  const kept = await visit(
    `${service.address}/newcgi/tolli_refresh.fcg`,
    await browserCookie(service, mira),
  );
  expect(await nameAt(kept.cookie)).toBe('mira');
});

it('asks who is signed in before the account changes', async () => {
  const cookie = await browserCookie(service, mira);
  const address = await jumpAddress(service, other);
  // Asking only looks the ticket up and doesn't spend it, so the same address can be posted below.
  const question = await visit(address, cookie);
  expect(question).toMatchObject({ status: 200, cookie: '' });
  expect(question.text).toMatch(/mira.*other/s);
  const answer = (origin: string) =>
    visit(address, cookie, { method: 'POST', headers: { origin } });
  // The origin lacks the service's port, which makes it a foreign one. This refusal must leave the
  // ticket unspent too, or the next post would fail.
  expect(await answer('http://127.0.0.1')).toMatchObject({ status: 403, cookie: '' });
  expect(await nameAt((await answer(service.address)).cookie)).toBe('other');
});

it('asks also where a forwarded port makes all machines look like one, until it knows the browser', async () => {
  // Through this forwarder the service sees a connection from its own machine, but the `Host`
  // header names the forwarder's port. `isUsual` compares that port with the local one and so
  // doesn't take the browser for a local one.
  const forward = createServer((near) => {
    const far = connect(service.port, '127.0.0.1');
    near.pipe(far).pipe(near);
    // A socket error without a listener would end the test process.
    for (const end of [near, far]) end.on('error', () => {});
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void forward.close());
  // Port 0 lets the system choose, so the number can be read only once the server listens.
  await once(forward, 'listening');
  const place = { address: `http://127.0.0.1:${(forward.address() as AddressInfo).port}` };
  const jump = () => jumpAddress(place, other);
  expect(await visit(await jump())).toMatchObject({ status: 200, cookie: '' });
  const { cookie } = await visit(await jump(), '', { method: 'POST' });
  const machine = cookie.split('; ').find((each) => each.startsWith('zyvo_machine'));
  // Only the machine's cookie is sent, not the sign-in, so it's the known machine that spares the
  // question.
  expect(await nameAt((await visit(await jump(), machine)).cookie)).toBe('other');
});
