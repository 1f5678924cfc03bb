import { hash } from 'node:crypto';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ownerOfFarEnd } from '@base/socketOwner';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';

vi.mock(import('@base/socketOwner'), async (original) => ({
  ...(await original()),
  ownerOfFarEnd: vi.fn(),
}));

let service: TestService;
let user: TestUser;
let link: string;

beforeAll(async () => {
  service = await startTestService();
  user = await service.addUser('lin');
  const file_list = [{ file_id: service.addFile(user.mainFolder, 'plan.txt').key }];
  const { share_key } = await user.command('ZyvoShareAddV2', { file_list });
  await user.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'k7x2mq' });
  link = `${service.address}/s/${share_key}`;
});
afterAll(() => service.remove());

const ways = {
  'a sign-in': async () => [await browserCookie(service, user), `${service.address}/disk`],
  "a link's password": async () => {
    const entered = await fetch(`${link}?pwd=k7x2mq`, { redirect: 'manual' });
    return [entered.headers.get('set-cookie')!.split(';')[0], link];
  },
};

/** What others can make of a cookie that their own port was sent. */
const forgeries = (cookie: string, owner: number | undefined) => {
  const [start, secret] = cookie.split(/(?<=[=.])(?=[^=.]*$)/);
  return [cookie, `${start}${hash('sha256', `${owner ?? ''} ${secret}`, 'base64url')}`];
};

it.each([
  { given: 1000, shown: 1000, counts: true },
  { given: 1000, shown: 1001, counts: false },
  { given: 1000, shown: undefined, counts: false },
  { given: undefined, shown: undefined, counts: true },
])('what a browser of the system user $given got counts for $shown: $counts', async (each) => {
  for (const [what, prove] of Object.entries(ways)) {
    vi.mocked(ownerOfFarEnd).mockReturnValue(each.given);
    const [cookie, address] = await prove();
    vi.mocked(ownerOfFarEnd).mockReturnValue(each.shown);
    const open = async (cookie: string) =>
      (await (await fetch(address!, { headers: { cookie } })).text()).includes('plan.txt');
    const opened = await Promise.all(forgeries(cookie!, each.given).map(open));
    expect([what, ...opened]).toEqual([what, each.counts, false]);
  }
});

it('signs a browser in for who has asked for the ticket, and others only by their own hand', async () => {
  const { openid } = service.store.accounts.byUin(user.tickets.uin)!;
  const isSignedIn = async (owner: number, headers = {}) => {
    vi.mocked(ownerOfFarEnd).mockReturnValue(1000);
    const { ticket } = await user.command('TlLoginTicketGet', { openid });
    vi.mocked(ownerOfFarEnd).mockReturnValue(owner);
    const query = new URLSearchParams({
      openid: openid!,
      tl_login_ticket: ticket!,
      s_url: service.address,
    });
    const jump = await fetch(`${service.address}/?${query}`, { redirect: 'manual', headers });
    return jump.headers.has('set-cookie');
  };
  expect([await isSignedIn(1000), await isSignedIn(1001)]).toEqual([true, false]);
  expect(await isSignedIn(1001, { 'sec-fetch-site': 'none' })).toBe(true);
  expect(await isSignedIn(1001, { 'sec-fetch-site': 'same-site' })).toBe(false);
});
