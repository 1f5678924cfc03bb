/*
 * Tests that a cookie or ticket counts only for whoever it was given to: a user of the service's
 * own machine, or an address elsewhere. `comeFrom` sets who the service believes is at the far
 * end, through the mocked `ownerOfFarEnd` and a replaced `remoteAddress`. It has to be called
 * before the requests it is meant for, and holds until the next call.
 */
import { hash } from 'node:crypto';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ownerOfFarEnd } from '@base/socketOwner';
import {
  browserCookie,
  jumpAddress,
  startTestService,
  type TestService,
  type TestUser,
} from '../testing';

vi.mock(import('@base/socketOwner'), async (original) => ({
  ...(await original()),
  ownerOfFarEnd: vi.fn(),
}));

let service: TestService;
let user: TestUser;
let link: string;
let far: string;

/** As somebody at that machine, or as a user of the service's own. */
function comeFrom(place: number | string | undefined): void {
  // A number is a local user's id, and a string is a remote address with no known owner.
  // `undefined` is a local visitor whose owner can't be found.
  vi.mocked(ownerOfFarEnd).mockReturnValue(typeof place === 'number' ? place : undefined);
  far = typeof place === 'string' ? place : '127.0.0.1';
}

beforeAll(async () => {
  service = await startTestService({
    async intercept({ socket }) {
      // The getter reads `far` at each access, so a connection that is kept open also follows a
      // later `comeFrom`.
      Object.defineProperty(socket, 'remoteAddress', { get: () => far, configurable: true });
      return false;
    },
  });
  // `far` has no value until this call, and `addUser` and the commands below already need a
  // visitor.
  comeFrom(1000);
  user = await service.addUser('lin');
  const file_list = [{ file_id: service.addFile(user.mainFolder, 'plan.txt').key }];
  const { share_key } = await user.command('ZyvoShareAddV2', { file_list });
  await user.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'k7x2mq' });
  link = `${service.address}/s/${share_key}`;
});
afterAll(() => service.remove());

/**
 * Each way answers with a cookie and an address whose page shows `plan.txt` when that cookie
 * counts.
 */
const ways = {
  'a sign-in': async () => [await browserCookie(service, user), `${service.address}/disk`],
  "a link's password": async () => {
    const entered = await fetch(`${link}?pwd=k7x2mq`, { redirect: 'manual' });
    return [entered.headers.get('set-cookie')!.split(';')[0], link];
  },
};

/** What others can make of a cookie that their own port was sent. */
const forgeries = (cookie: string, place: number | string | undefined) => {
  // Cuts after the last `=` or `.`: `name=a.b` becomes `name=a.` and `b`. The second cookie
  // carries a hash of the place and `b` where `b` stood, as somebody would try who guessed that
  // the place is hashed in.
  const [start, secret] = cookie.split(/(?<=[=.])(?=[^=.]*$)/);
  return [cookie, `${start}${hash('sha256', `${place ?? ''} ${secret}`, 'base64url')}`];
};

it.each([
  { given: 1000, shown: 1000, counts: true },
  { given: 1000, shown: 1001, counts: false },
  { given: 1000, shown: undefined, counts: false },
  { given: undefined, shown: undefined, counts: true },
  { given: '192.168.1.20', shown: '192.168.1.20', counts: true },
  { given: '192.168.1.20', shown: '192.168.1.21', counts: false },
  { given: '192.168.1.20', shown: undefined, counts: false },
])('what a browser of $given got counts for $shown: $counts', async ({ given, shown, counts }) => {
  // The cookie is fetched as `given` and used as `shown`; the order of the two `comeFrom` calls
  // makes the case.
  for (const [what, prove] of Object.entries(ways)) {
    comeFrom(given);
    const [cookie, address] = await prove();
    comeFrom(shown);
    const open = async (cookie: string) =>
      (await (await fetch(address!, { headers: { cookie } })).text()).includes('plan.txt');
    const opened = await Promise.all(forgeries(cookie!, given).map(open));
    // The first result is the cookie as it was sent, which counts only where the row says so. The
    // second is the reworked one, which must fail even for the visitor who was given the original.
    expect([what, ...opened]).toEqual([what, counts, false]);
  }
});

it.each([1001, '192.168.1.20'])(
  'leads %s to the form by a link with a ticket that another has asked for',
  async (visitor) => {
    comeFrom(1000);
    const address = await jumpAddress(service, user);
    comeFrom(visitor);
    const jump = await fetch(address, {
      redirect: 'manual',
      headers: { 'sec-fetch-site': 'none' },
    });
    // The ticket itself is good, but its follower isn't the one who asked for it, so they get the
    // sign-in form and no cookie.
    expect(jump.headers.get('location')).toMatch(/^\/login\?/);
    expect(jump.headers.has('set-cookie')).toBe(false);
  },
);

// Here the same address asks for the ticket and follows the link, and still the answer is a
// question, with no cookie set before it is answered.
it('asks first who follows a link with a ticket of somebody in their network', async () => {
  comeFrom('192.168.1.20');
  const address = await jumpAddress(service, user);
  const jump = await fetch(address, { redirect: 'manual' });
  expect([jump.status, jump.headers.has('set-cookie')]).toEqual([200, false]);
  expect(await jump.text()).toContain('要登录此账号吗');
});
