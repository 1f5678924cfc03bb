/*
 * Checks that the cookies of a sign-in and of a link's password count only for the system user
 * whose browser got them. Each case obtains a cookie while the mocked `ownerOfFarEnd` gives one
 * user, then shows it under the other and looks for the file's name in the page.
 */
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
    // Following the redirect would lose the first answer, whose `set-cookie` is wanted here.
    const entered = await fetch(`${link}?pwd=k7x2mq`, { redirect: 'manual' });
    return [entered.headers.get('set-cookie')!.split(';')[0], link];
  },
};

it.each([
  { given: 1000, shown: 1000, counts: true },
  { given: 1000, shown: 1001, counts: false },
  { given: 1000, shown: undefined, counts: false },
  { given: undefined, shown: undefined, counts: true },
])('what a browser of the system user $given got counts for $shown: $counts', async (each) => {
  for (const [what, prove] of Object.entries(ways)) {
    // Has to be set before `prove` runs, since the cookie is made in there. 1000 and then 1001
    // must hide the file, while undefined both times shows it.
    vi.mocked(ownerOfFarEnd).mockReturnValue(each.given);
    const [cookie, address] = await prove();
    vi.mocked(ownerOfFarEnd).mockReturnValue(each.shown);
    const page = await (await fetch(address, { headers: { cookie } })).text();
    expect([what, page.includes('plan.txt')]).toEqual([what, each.counts]);
  }
});
