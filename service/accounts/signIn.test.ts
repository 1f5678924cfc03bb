/*
 * Tests registering, signing in, renewing and signing out against a running service, mostly over
 * HTTP. The service reads its time from `now`, so the tests move that variable instead of waiting.
 * Service and clock are shared by all tests here and the clock is never set back, which is why
 * each test uses account names of its own.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { openSession, post, startTestService, TEST_PASSWORD, type TestService } from '../testing';

const hour = 60 * 60 * 1000;
/**
 * Far enough apart for one kind of ticket to end while another holds: after an hour the session is
 * over, but the refresh ticket has 99 hours left.
 */
const lifetimes = { signIn: 10 * hour, refresh: 100 * hour, session: hour };
let now = Date.now();
let service: TestService;

beforeAll(async () => {
  service = await startTestService({ now: () => now, lifetimes });
});
afterAll(() => service.remove());

async function account(action: string, fields: object, type = 'application/json') {
  const answer = await post(`${service.address}/account/${action}`, JSON.stringify(fields), {
    'content-type': type,
  });
  // An answer that is not JSON yields its status alone, so refusals of another type can be checked
  // too.
  const isJson = answer.headers['content-type']?.includes('json');
  return { status: answer.status, ...(isJson ? JSON.parse(answer.body.toString()) : {}) };
}

// Each row breaks one rule: a space in the name, five characters where six are needed, no
// password, a name that is no string, an unknown kind of account.
it.each([
  [{ account: 'a b', password: TEST_PASSWORD }, 400],
  [{ account: 'short', password: '12345' }, 400],
  [{ account: 'noPassword' }, 400],
  [{ account: ['list'], password: TEST_PASSWORD }, 400],
  [{ account: 'kind', password: TEST_PASSWORD, login_type: 'other' }, 400],
])('refuses to register %j', async (fields, status) => {
  expect(await account('register', fields)).toMatchObject({ status, msg: expect.any(String) });
});

it('lets no page of another site send anything without asking', async () => {
  const fields = { account: 'stranger', password: TEST_PASSWORD };
  // Browsers let a page post `text/plain` to another site without a preflight request, but not
  // `application/json`. Refusing the former is what forces the question.
  expect((await account('register', fields, 'text/plain')).status).toBe(415);
});

it('keeps Kesh and Tolli accounts of one name apart', async () => {
  const fields = { account: 'Both', password: TEST_PASSWORD };
  const kesh = await account('register', fields);
  const tolli = await account('register', { ...fields, login_type: 'tolli' });
  expect(tolli).toMatchObject({ status: 200, tolli_code: expect.stringMatching(/./) });
  expect(tolli.uin).not.toBe(kesh.uin);
  // Names are compared without regard to case within one kind, so `both` is already taken by
  // `Both`.
  expect((await account('register', { ...fields, account: 'both' })).status).toBe(409);
});

it('slows down who guesses a password, and nobody who signs in elsewhere or has done so here', async () => {
  await service.addUser('guarded');
  const right = { account: 'guarded', password: TEST_PASSWORD };
  const own = { ...right, machine: 'a secret of this machine' };
  // This success makes the machine known for the account, which gives it a count of its own later
  // on.
  expect((await account('sign-in', own)).status).toBe(200);
  const signInAt = (cookie: string) =>
    fetch(`${service.address}/login`, {
      method: 'POST',
      body: new URLSearchParams(right),
      headers: { cookie },
      redirect: 'manual',
    });
  // The second cookie that the login page sets is the one by which the browser is known again.
  const [, machine] = (await signInAt('')).headers.getSetCookie();

  const guess = { account: 'guarded', password: 'wrong password' };
  // The clock stands still, so no wait runs out. The fifth wrong try is still checked and gets
  // 401; only the next one has to wait.
  for (let tries = 0; tries < 5; tries += 1) {
    expect((await account('sign-in', guess)).status).toBe(401);
  }
  // Even the right password is refused, as the wait is looked up before any password is checked.
  // An unknown machine counts as part of its network, so naming one does not help.
  expect((await account('sign-in', right)).status).toBe(429);
  expect((await account('sign-in', { ...right, machine: 'another' })).status).toBe(429);
  expect((await account('sign-in', own)).status).toBe(200);
  // Without the cookie the form is not accepted and there is no redirect; with it, 303 shows that
  // the sign-in went through.
  expect([(await signInAt('')).status, (await signInAt(machine)).status]).toEqual([200, 303]);
  const elsewhere = { network: '192.0.2.1' };
  await service.signIn.signIn('kesh', 'guarded', TEST_PASSWORD, elsewhere);
  // Longer than the one second that five tries cost. The refused tries in between were not
  // counted, so they did not lengthen it.
  now += 2000;
  expect((await account('sign-in', right)).status).toBe(200);
});

it('ends sessions with their time, and renews them without the password', async () => {
  const user = await service.addUser('returning');
  // One millisecond past the session's lifetime.
  now += hour + 1;
  const ended = expect.objectContaining({ ret: resultCodes.sessionEnded });
  await expect(user.command('DiskUserInfoGet', {})).rejects.toEqual(ended);

  const { uin, refresh_ticket } = user.tickets;
  const renewed = await account('refresh', { uin, refresh_ticket });
  expect(renewed).toMatchObject({ status: 200, uin });
  expect(renewed.st).not.toBe(user.tickets.st);
  expect((await account('refresh', { uin: uin + 1, refresh_ticket })).status).toBe(401);
  // Renewing has not prolonged the old ticket: about 102 hours have passed since it was issued,
  // and it holds for 100.
  now += 101 * hour;
  expect((await account('refresh', { uin, refresh_ticket })).status).toBe(401);
});

it('ends everything of one sign-in, and only that, when its owner signs out', async () => {
  const here = await service.addUser('leaving');
  const there = await service.signInUser('leaving');
  await account('sign-out', here.tickets);
  await expect(here.command('DiskUserInfoGet', {})).rejects.toEqual(
    expect.objectContaining({ ret: resultCodes.sessionEnded }),
  );
  // No `expect` is needed, since a rejected command would fail the test.
  await there.command('DiskUserInfoGet', {});
});

it('takes no ticket for another account or purpose', async () => {
  const [mine, other] = [await service.addUser('mine'), await service.addUser('other')];
  // No ticket at all, a valid session ticket under another account's number, and a refresh ticket
  // where a session ticket belongs.
  const headers = [
    '',
    `Ticket ${other.tickets.uin} ${mine.authorization.split(' ')[2]}`,
    `Ticket ${mine.tickets.uin} ${mine.tickets.refresh_ticket}`,
  ];
  for (const authorization of headers) {
    const answer = await post(`${service.address}/command/2201`, '', { authorization });
    expect(answer.headers['x-ret']).toBe(String(resultCodes.sessionEnded));
  }
  await expect(openSession(service.address, 'sign-in', 'mine', 'wrong password')).rejects.toThrow(
    '401',
  );
});
