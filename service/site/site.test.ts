/*
 * Tests the service's web pages from outside, by the answers that a browser or a program gets.
 * Every test has a service of its own with the user mira, whose sign-in lies in `cookie`. `visit`
 * sends it along unless a test gives other headers, and a test may add to it, as the one on the
 * independent password does. Where the answer doesn't tell enough, tests look into the store
 * behind the service.
 */
import { hash } from 'node:crypto';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { AccountStatus } from '@protocol/accountStatus';
import {
  browserCookie,
  startTestService,
  TEST_PASSWORD,
  type TestService,
  type TestUser,
} from '../testing';

let service: TestService;
let user: TestUser;
let cookie: string;

beforeEach(async () => {
  service = await startTestService();
  onTestFinished(() => service.remove());
  user = await service.addUser('mira');
  cookie = await browserCookie(service, user);
});

/**
 * With a form it posts, without one it gets. The given headers come after the cookie and can
 * replace it: `{ cookie: '' }` visits as somebody who isn't signed in. Redirects are left to the
 * test, which reads their `location`.
 */
function visit(path: string, form?: Record<string, string>, headers: object = {}) {
  return fetch(service.address + path, {
    redirect: 'manual',
    headers: { cookie, ...headers },
    ...(form && { method: 'POST', body: new URLSearchParams(form) }),
  });
}
const textOf = async (path: string) => (await visit(path)).text();

it('shows and deletes files only for their owner, and only from its own pages', async () => {
  // The name begins with a tag, to show further down that the drive page escapes it.
  const { key } = service.addFile(user.mainFolder, '<i>diary.txt', Buffer.from('dear diary'));
  const stranger = { cookie: await browserCookie(service, await service.addUser('other')) };
  for (const path of [`/disk/folder/${user.mainFolder}`, `/disk/file/${key}`]) {
    expect((await visit(path, undefined, stranger)).status).toBe(410);
    expect((await visit(path, undefined, { cookie: '' })).headers.get('location')).toMatch(
      /^\/login\?/,
    );
    // Who asks for the rest of a file expects bytes, so a redirect to the login page would be of
    // no use; a plain error status comes instead.
    expect((await visit(path, undefined, { cookie: '', range: 'bytes=5-' })).status).toBe(428);
  }
  // Neither answer is looked at. That the file is still listed and readable at the end of the test
  // proves that both attempts deleted nothing.
  await visit('/disk/cleardir', { file: key }, stranger);
  await visit('/disk/cleardir', { file: key }, { origin: 'https://elsewhere.test' });

  expect((await visit('/')).headers.get('location')).toBe('/disk');
  const drive = await textOf('/disk');
  expect(drive).toContain('&#60;i&#62;diary.txt');
  // Takes the first picture that the page refers to and checks that its address really leads to an
  // SVG.
  const [, picture] = /url\('([^']*)'\)/.exec(drive)!;
  expect(await textOf(picture!)).toMatch(/^<svg/);
  expect(await textOf(`/disk/file/${key}`)).toBe('dear diary');
});

it('lets whoever is frozen for the sake of notes make room by deleting these', async () => {
  const { store } = service;
  const { uin } = user.tickets;
  // The paragraph has 8 characters, so the note comes to 8000 and exceeds the total space of 5000
  // that is set below.
  const content = { note_html_content: '<p>a</p>'.repeat(1000) };
  await user.command('NoteAdd', { note_title: '旅行', item_htmltext: content });
  store.accounts.setTotalSpace(uin, 5000);
  store.accountStates.set(uin, AccountStatus.frozen);
  // Reads the value of a form field out of the page, as a browser would send it. The name must
  // stand directly before the value; if the field isn't there, the `!` lets the test fail with an
  // error.
  const valueIn = async (query: string, name: string) =>
    new RegExp(`name="${name}"\\s+value="(\\w+)"`).exec(
      await textOf(`/disk/cleardir?${query}`),
    )![1]!;

  expect(await textOf('/disk/cleardir?order=notes')).toContain('旅行');
  // Deleting the note doesn't lift the freeze yet; that takes the second step, which clears the
  // deleted notes.
  await visit('/disk/cleardir', { note: await valueIn('order=notes', 'note') });
  expect(store.accountStates.isFrozen(uin)).toBe(true);
  await visit('/disk/cleardir', { clear: '0', clearNotes: await valueIn('ask', 'clearNotes') });
  expect(store.accountStates.isFrozen(uin)).toBe(false);
});

it('tells people by a page that nothing is there, and programs by a line', async () => {
  const open = (headers: object) => visit('/no-such-page', undefined, headers);
  const page = await open({ accept: 'text/html,*/*;q=0.8' });
  expect([page.status, await page.text()]).toEqual([404, expect.stringContaining('页面不存在')]);
  expect(await (await open({ accept: '*/*' })).text()).toBe('There is nothing here');
});

it('pages a long folder without losing or repeating an item', async () => {
  const { folders } = service.store;
  // One transaction holds all 300 additions, instead of one for each.
  service.store.transaction(() => {
    for (let count = 0; count < 150; count += 1) {
      folders.add(folders.byKey(user.mainFolder)!, `folder ${count}`);
      service.addFile(user.mainFolder, `file ${count}`);
    }
  });
  const pages = (await textOf('/disk')) + (await textOf('/disk?page=2'));
  const names = pages.match(/(folder|file) \d+/g)!;
  // 150 folders and 150 files make 300 names. A lost item lowers the first number, and one that
  // comes twice makes the second smaller than the first. So a name may also stand only once in the
  // markup of its row.
  expect([names.length, new Set(names).size]).toEqual([300, 300]);
});

it('asks for the independent password before it shows or deletes a file', async () => {
  const { key } = service.addFile(user.mainFolder, 'diary.txt');
  // The command takes the MD5 hash of the password, while the form further down takes the password
  // as typed.
  await user.command('PwdAdd', { pwd_md5: hash('md5', 'opensesame') });
  // Tried while still locked; the last line of the test shows that the file has survived it.
  await visit('/disk/cleardir', { file: key });
  const viewer = `/trans?fileId=${key}`;
  const own = ['/disk', '/disk/cleardir', `/disk/file/${key}`, '/appeal/my_appeal'];
  for (const path of [...own, viewer, `${viewer}&content`, `/office?fid=${key}`]) {
    expect(await textOf(path)).toContain('输入独立密码');
  }
  expect((await visit('/disk', { independent: 'openbarley' })).status).toBe(403);
  const unlocked = await visit('/disk', { independent: 'opensesame' });
  // The unlocking lives in a cookie of its own, which joins the sign-in. The next test starts with
  // a new `cookie`.
  cookie += `; ${unlocked.headers.get('set-cookie')!.split(';')[0]}`;
  expect(await textOf('/disk')).toContain('diary.txt');
});

// Each case gives the wished address and the one expected, both as functions, because the
// service's address is known only once it runs. The second case must stay a full address:
// shortened to its path it would be `//b.test/`, which browsers read as another host. In the
// third, the service's own address is shortened to path and query.
it.each([
  ['a foreign site', () => 'https://elsewhere.test/', () => '/disk'],
  ['one that looks like a path', ({ address }) => `${address}//b.test/`, (from) => from],
  [
    'the page, by the name by which they came',
    ({ address }) => `${address}/disk?a=1`,
    () => '/disk?a=1',
  ],
] as [string, (from: TestService) => string, (from: string) => string][])(
  'sends people on after the login: %s',
  async (_what, wished, reached) => {
    const login = { account: 'mira', password: TEST_PASSWORD };
    const query = new URLSearchParams({ s_url: wished(service) });
    const answer = await visit(`/login?${query}`, login);
    expect(answer.headers.get('location')).toBe(reached(wished(service)));
  },
);

it('leads from the sign-in to a new account and back, without losing where people wanted to go', async () => {
  const wished = '?s_url=%2Fdisk%2Fcleardir';
  // The query is compared letter by letter, so the links must carry the wish on in the same
  // encoding.
  expect(await textOf(`/login${wished}`)).toContain(`href="/register${wished}"`);
  expect(await textOf(`/register${wished}`)).toContain(`href="/login${wished}"`);
});

it('tells from whom feedback comes, also when the page is not signed in', async () => {
  // By a page of the client, which has another origin.
  const origin = 'http://app.zyvo.localhost';
  // The nickname holds `;` and `=`, which have a meaning in cookies. It must come back whole from
  // the cookie that this answer sets.
  const told = await visit('/product/16980', { nickname: '林一; A=b' }, { origin });
  const [writer] = told.headers.get('set-cookie')!.split(';');
  // The writer's cookie replaces mira's, so this message and the next come without an account. The
  // third is sent with her sign-in.
  await visit('/feedback.html', { text: 'one' }, { cookie: writer });
  await visit('/feedback.html', { text: 'two', contact: 'a@b.test' }, { cookie: writer });
  await visit('/feedback.html', { text: 'three' });
  // The newest comes first, so the expected list runs against the order of sending. A contact
  // typed into the form is joined to the nickname.
  const senders = service.store.feedback.newest().map(({ uin, contact }) => uin ?? contact);
  expect(senders).toEqual([Number(user.tickets.uin), '林一; A=b, a@b.test', '林一; A=b']);
});

it('makes one thing of a form that a browser sends again, as its answer was lost', async () => {
  // The `location` is part of the result, so that equal strings mean that both sendings led to the
  // same place.
  const send = async (path: string, form: Record<string, string>) => {
    const { status, headers } = await visit(path, form);
    return `${status} ${headers.get('location')}`;
  };
  const team = { name: '设计部', phone: '13800138000' };
  const first = await send('/team/new', { ...team, sent: '0.1' });
  expect(await send('/team/new', { ...team, sent: '0.1' })).toBe(first);
  expect(await send('/team/new', { ...team, sent: '0.2' })).not.toBe(first);

  const account = { account: 'newcomer', password: TEST_PASSWORD };
  for (const sent of ['0.1', '0.1']) {
    expect(await send('/register', { ...account, sent })).toBe('303 /disk');
  }
  // Another `sent` makes it a new request, for which the name is taken by now.
  expect(await send('/register', { ...account, sent: '0.2' })).toMatch(/^400/);

  // Three sendings with two different values of `sent` make two appeals.
  for (const sent of ['0.1', '0.1', '0.2']) await send('/appeal', { reason: 'my own work', sent });
  expect((await textOf('/appeal/my_appeal')).match(/my own work/g)).toHaveLength(2);

  // These forms carry no `sent`; here the repeated text itself is counted once.
  for (const text of ['slow', 'slow', 'still slow']) {
    expect(await send('/feedback.html', { text })).toBe('303 /feedback.html?sent');
  }
  expect(service.store.feedback.newest().map(({ text }) => text)).toEqual(['still slow', 'slow']);
});
