/*
 * Checks which addresses the external service opens with a login jump, what the jump carries, and
 * what happens when a ticket, an account or the browser is lacking. `create` builds the service on
 * small fakes that write down opened addresses, dialog texts and cookies, and the tests compare
 * these records. The last test uses a running test service instead of made-up tickets, so the
 * cookies it collects have to work in a real request.
 */
import { release } from 'node:os';
import { expect, it, onTestFinished } from 'vitest';
import type { LoginInfo } from '@bridge';
import type { Cookie, ShellWindow } from '@shell/api';
import { startTestService } from '@service/testing';
import { enviroment } from '../common';
import { createExternalService } from './externalService';

const service = 'http://zyvo.localhost:21080';
/**
 * As long as the service expects such a key to be, so on macOS this account gets key index 18 and
 * not 19.
 */
const web_st = 'w'.repeat(224);
const kesh = { loginType: 'kesh', uin: '10001', web_st } as const;
const tolli = { loginType: 'tolli', uin: '28', openid: 'open', accessToken: 'secret' } as const;

/**
 * Each call has records of its own, so nothing carries over between tests. The defaults describe a
 * Linux client whose ticket request succeeds.
 */
function create(
  info: LoginInfo | undefined,
  platform: NodeJS.Platform = 'linux',
  uid = '77',
  serviceAddress = service,
  takeTicket = async () => 'ticket',
) {
  const cookies: Cookie[] = [];
  const opened: string[] = [];
  const said: string[] = [];
  const window = {} as ShellWindow;
  const external = createExternalService({
    system: {
      openExternal: async (address) => {
        // The jump address keeps this word inside its `s_url`, so opening fails with and without a
        // login jump.
        if (address.includes('unopened')) throw new Error('There is no browser');
        opened.push(address);
      },
    },
    dialogs: {
      showErrorBox: async (_title, text, parent) =>
        void said.push(parent === window ? text : 'behind the window'),
    },
    windowInSight: () => window,
    account: () => ({
      // May be undefined in spite of the type. Reading the login type then throws, which is how
      // the tests stand in for nobody being signed in.
      loginInfo: () => info!,
      sdk: () => ({ user: { fetchTlLoginTicket: async () => ({ ticket: 'ticket' }) } }),
      relq: () => ({
        invoke: async ({ name }) =>
          (name === 'TlLoginTicketGet' ? { ticket: await takeTicket() } : { tl_uid: uid }) as never,
      }),
    }),
    cookies: { set: async (cookie) => void cookies.push(cookie) },
    serviceAddress,
    trustedSites: ['docs.example'],
    feedbackSite: 'feedback.example',
    tolliAppId: '99',
    platform,
  });
  return { external, opened, said, cookies };
}

const version = enviroment.version_;

// A trusted name must be the host itself or stand above it. Being the start of a longer host name,
// or appearing in the query, doesn't count.
it.each([
  [`${service}/disk?a=b c`, true],
  ['http://www.zyvo.localhost:21080', true],
  ['https://docs.example/x', true],
  ['http://zyvo.localhost.evil.example/', false],
  ['http://zyvo.localhost.evil.example/', false],
  ['http://evil.example/?http://zyvo.localhost:21080/', false],
])('%s opens signed in: %s', async (address, isSignedIn) => {
  const { external, opened } = create(kesh);
  await external.open(address);
  if (!isSignedIn) return expect(opened).toEqual([address]);
  const { origin, pathname, searchParams } = new URL(opened[0]!);
  expect(origin + pathname).toBe(`${service}/zvclient_jump`);
  // The first address has a space in its query, which shows that the page comes back from `s_url`
  // unchanged.
  expect(Object.fromEntries(searchParams)).toMatchObject({
    s_url: address,
    clientuin: '10001',
    clientkey: 'ticket',
    keyindex: '18',
  });
  await external.open(address, 'NotLogin');
  expect(opened[1]).toBe(address);
});

it('opens one page for the clicks that come while its ticket is awaited', async () => {
  const { external, opened } = create(kesh);
  // The first call notes the address before it awaits anything, so the second returns at once. The
  // note is gone after the ticket has come, and the third call opens a second page.
  await Promise.all([external.open(service), external.open(service)]);
  expect(opened).toHaveLength(1);
  await external.open(service);
  expect(opened).toHaveLength(2);
});

it('tells the address, without any ticket, when no browser opens it', async () => {
  const { external, said } = create(kesh);
  await external.open(`${service}/unopened`);
  // The pattern ends right after the plain address, so a text with the jump address and its ticket
  // would not match.
  expect(said).toEqual([expect.stringMatching(new RegExp(`\\n${service}/unopened$`))]);
});

it('tells the feedback and support pages which client asks', async () => {
  const { external } = create(kesh);
  const query = `clientVersion=${version}&osVersion=${release()}`;
  const build = external.buildExternalUrl;
  expect(await build('https://feedback.example/')).toBe(`https://feedback.example/?${query}`);
  expect(await build('feedback.example/?a=1')).toBe(`feedback.example/?a=1&${query}`);
  // The version is added to the support page within `s_url`, not to the jump around it.
  const support = new URL(await build(`${service}/support`)).searchParams.get('s_url');
  expect(support).toBe(`${service}/support?version=${version}&source=linux_desktop`);
});

it('signs a Tolli account in with a ticket of its own', async () => {
  const read = async (uid: string) =>
    new URL(await create(tolli, 'linux', uid).external.buildExternalUrl(service)).searchParams;
  expect(Object.fromEntries(await read('77'))).toMatchObject({
    tl_login_ticket: 'ticket',
    zv_appid: '99',
    tl_uid: '77',
  });
  expect(String(await read('77'))).not.toContain(tolli.accessToken);
  // A uid of -1 means that the parameter is left out altogether.
  expect((await read('-1')).has('tl_uid')).toBe(false);
});

it('opens the page as it is when nobody is signed in, and only pages of the web', async () => {
  const { external, opened } = create(undefined);
  await external.open(`${service}/disk`);
  await external.open('file:///etc/passwd');
  // The web page still opens, without a jump, although building one failed. The `file:` address is
  // turned away before that.
  expect(opened).toEqual([`${service}/disk`]);
});

// The length of `web_st` matters on macOS alone: the same short key gives 19 there and 18 on
// Windows.
it.each([
  ['darwin', web_st, '18'],
  ['darwin', 'short', '19'],
  ['win32', 'short', '18'],
] as const)('names the kind of key on %s', async (platform, web_st, keyindex) => {
  const { external } = create({ ...kesh, web_st }, platform);
  const address = await external.buildExternalUrl(service);
  expect(new URL(address).searchParams.get('keyindex')).toBe(keyindex);
});

it('signs its own windows in beforehand, whoever was there before', async () => {
  const drive = await startTestService();
  // Registered right after the start, so the service is removed even when an expectation below
  // fails.
  onTestFinished(() => drive.remove());
  const { tickets, openid, command } = await drive.addUser('mira');
  const info = { loginType: 'kesh', uin: String(tickets.uin), web_st } as const;
  const takeTicket = async () => (await command('TlLoginTicketGet', { openid })).ticket!;
  const { external, cookies } = create(info, 'linux', '77', drive.address, takeTicket);
  const page = `${drive.address}/disk`;
  // The ticket is used up by the client's own request, so the window gets the bare page and relies
  // on the cookies.
  expect(await external.buildOwnUrl(page)).toBe(page);
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
  expect(await (await fetch(page, { headers: { cookie } })).text()).toContain('mira');
  expect(cookies[0]).toMatchObject({ path: '/', httpOnly: true, sameSite: 'lax', secure: false });
});
