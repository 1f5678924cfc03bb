/*
 * Drives the commands and web pages of links against one running service, whose clock the tests
 * move by hand. Before each test a new owner, guest and link are put into variables that the
 * helpers read when they are called, so a test that assigns `share_key` or `guest` turns the
 * helpers to the new one. The service, its store and the clock carry over from test to test, so
 * users get numbered names and time only moves forward.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { resultCodes, type ZyvoShareAddV2MsgReq, type ZyvoShareAuthInfo } from '@protocol';
import { archive, picture } from '../seed/contents';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';

const DAY = 24 * 60 * 60 * 1000;
const pwd = 'k7x2mq';

let service: TestService;
let now = Date.now();
let serial = 0;
let owner: TestUser;
let guest: TestUser;
let photo: Buffer;
/** The link holds "trip", which lies in "private", and "plan.txt". */
let keys: { outer: string; trip: string; photo: string; plan: string };
let share_key: string;

beforeAll(async () => {
  // The function reads `now` at each call, so adding to the variable moves the time of the running
  // service.
  service = await startTestService({ now: () => now });
  photo = await picture('png', 64, 48, ['#93c5fd', '#d8b4fe']);
});
afterAll(() => service.remove());

beforeEach(async () => {
  serial += 1;
  [owner, guest] = await Promise.all([
    service.addUser(`owner${serial}`),
    service.addUser(`guest${serial}`),
  ]);
  const outer = await makeFolder(owner.mainFolder, 'private');
  const trip = await makeFolder(outer, 'trip');
  const plan = service.addFile(outer, 'plan.txt', Buffer.from('north')).key;
  keys = { outer, trip, plan, photo: service.addFile(trip, '<b>sea.png', photo).key };
  // "private" itself is not in the link, so `keys.outer` serves the tests as a place beyond it.
  share_key = await share({ dir_list: [{ dir_key: trip }], file_list: [{ file_id: plan }] });
});

const makeFolder = async (pdir_key: string, dir_name: string) =>
  (await owner.command('DiskDirCreate', { pdir_key, dir_name })).dir_key!;
const share = async (request: ZyvoShareAddV2MsgReq) =>
  (await owner.command('ZyvoShareAddV2', request)).share_key!;
const lock = (share_pwd = pwd) => owner.command('ZyvoSharePwdCreate', { share_key, share_pwd });
const view = (share_pwd?: string) => guest.command('ZyvoShareView', { share_key, share_pwd });
const listTrip = () => guest.command('ZyvoShareDirList', { share_key, dir_key: keys.trip });
const listed = async () => (await owner.command('ZyvoShareList', {})).item!;
const refusal = (ret: number) => ({ ret });
/**
 * Redirects are handed back as they are, so that tests can read their `location` and cookies.
 * `fetch` keeps no cookies: without a `cookie` header each call comes as a stranger.
 */
const page = (query = '', init: RequestInit = {}) =>
  fetch(`${service.address}/s/${share_key}${query}`, { redirect: 'manual', ...init });
const keyOfPlan = async () =>
  (await owner.command('ZyvoDocGetDocKey', { file_id: keys.plan })).doc_item!.doc_key!;
/**
 * Cuts off the attributes after the first semicolon, as a request sends back only the name and
 * value.
 */
const cookieOf = (response: Response) => response.headers.get('set-cookie')!.split(';')[0];

/**
 * Sends the password even where the link has none. It asks on until the task stands at 100, and a
 * refusal of either command ends it with that error.
 */
async function save(): Promise<void> {
  const order = { share_key, pwd, dst_pdir_key: guest.mainFolder, is_save_all: true };
  const task = await guest.command('ZyvoSharePartSaveData', order);
  while ((await guest.command('ZyvoShareSaveProgressQuery', task)).status !== 100);
}

it('tells of nobody who only reads a note in which the link stands as a picture', async () => {
  const headers = {
    cookie: await browserCookie(service, guest),
    accept: 'image/avif,image/webp,*/*;q=0.8',
  };
  // The cookie names a known user, so a visit could be noted; the `accept` header is that of an
  // image request.
  for (const query of ['', '?picture=x']) expect((await page(query, { headers })).status).toBe(404);
  const visitors = () => owner.command('ZyvoShareTraceInfoList', { share_key, type: 1 });
  expect((await visitors()).view_user_list ?? []).toEqual([]);
  // The counterpart: the same cookie with a request for HTML is noted, so the empty list above is
  // not owed to a cookie that nobody recognises.
  await page('', { headers: { ...headers, accept: 'text/html' } });
  expect((await visitors()).view_user_list).toHaveLength(1);
});

it('breaks off an archive when its link ends', async () => {
  // 32 MiB, so that much of the archive is still to come when the first piece has been read.
  service.addFile(keys.outer, 'film', Buffer.alloc(1 << 25));
  service.addFile(keys.outer, 'last words', Buffer.from('the end'));
  share_key = await share({ dir_list: [{ dir_key: keys.outer }] });
  const sent = (await page('?download=')).body!.getReader();
  // Waits for the first piece, so that the link ends in the middle of the download and not before
  // it.
  await sent.read();
  await owner.command('ZyvoShareDelete', { share_key_list: [share_key] });
  const rest = async () => {
    while (!(await sent.read()).done);
  };
  // The stream has to fail. A plain end would let the browser keep a cut archive as if it were
  // whole.
  await expect(rest()).rejects.toThrow();
});

it('opens a protected link for a day to who gave its password, and counts their uses', async () => {
  await lock();
  // Asking without a password is no error: the answer says that one is needed and lists nothing.
  // Only a wrong password is refused here.
  expect(await view()).toMatchObject({ need_pwd: true, file_list: [] });
  await expect(view('wrong1')).rejects.toMatchObject(refusal(resultCodes.wrongSharePassword));
  await expect(listTrip()).rejects.toMatchObject(refusal(resultCodes.wrongSharePassword));
  const file_list = [{ dir_name: 'trip' }, { filename: 'plan.txt' }];
  expect(await view(pwd)).toMatchObject({ pwd, file_list });
  // No password is sent along this time; the guest's entry just before is remembered.
  expect(await listTrip()).toMatchObject({
    file_list: [{ file_id: keys.photo }],
    finish_flag: true,
  });
  expect(await guest.command('ClipBoardView', { trans_key: share_key })).toMatchObject({ pwd });
  // Two downloads by the same guest, which `down_cnt` below still counts as one use. In the same
  // way the guest's views make one visit, and the owner's own view adds none.
  for (const file_id of [keys.photo, keys.plan]) {
    await guest.command('ZyvoShareBatchDownload', { share_key, pwd, file_list: [{ file_id }] });
  }
  expect(await owner.command('ZyvoShareView', { share_key })).toMatchObject({
    is_share_owner: true,
  });
  expect(await listed()).toMatchObject([{ type: 0, share_pwd: pwd, view_cnt: 1, down_cnt: 1 }]);
  // The owner is shown the password above, yet the stored record must not hold it in plain text.
  expect(JSON.stringify(service.store.shares.byKey(share_key))).not.toContain(pwd);

  now += DAY;
  // The guest signs in anew, and the refusal is still the one about the link's password: a new
  // session does not bring back an entry that has run out.
  guest = await service.signInUser(`guest${serial}`);
  await expect(listTrip()).rejects.toMatchObject(refusal(resultCodes.wrongSharePassword));
});

it('goes on with a download that began with an older password once the new one was given', async () => {
  const file_list = [{ file_id: keys.plan }];
  // `pwd` stays the first password in every call. It is refused after the change, and passes again
  // once the guest has entered with the new one, since that entry then counts and not the old word
  // in the request.
  const take = () => guest.command('ZyvoShareBatchDownload', { share_key, pwd, file_list });
  await lock();
  await view(pwd);
  await take();
  await lock('n3wpwd');
  await expect(take()).rejects.toMatchObject(refusal(resultCodes.wrongSharePassword));
  await view('n3wpwd');
  expect((await take()).file_list).toHaveLength(1);
});

it('counts all who come, and keeps the names of the latest', () => {
  const { shares } = service.store;
  const { id } = shares.byKey(share_key)!;
  service.store.transaction(() => {
    // Each round raises the counter and notes a name, which are two separate things: the counter
    // has to reach 12,000, while the list of names may be cut.
    for (let number = 1; number <= 12_000; number += 1) {
      shares.countUse(id, 'visits');
      shares.noteVisitor(id, 'visits', `${number}`);
    }
  });
  const visitors = shares.visitors(id, 'visits', 0, -1);
  expect([shares.byKey(share_key)!.visits, visitors[0].name]).toEqual([12_000, '12000']);
  // Fewer than the 12,000 noted, so old names must have been dropped; the check above shows that
  // the newest stands first.
  expect(visitors.length).toBeLessThanOrEqual(11_000);
});

it('gives a long folder page by page, or whole as it is at one moment', async () => {
  const names = Array.from({ length: 1200 }, (_, number) => `page ${number}`);
  service.store.transaction(() => {
    for (const name of names) service.addFile(keys.trip, name, 1);
  });
  // Lies two folders deep, so the size of 7 expected for "day" below shows that sizes are summed
  // through all levels.
  service.addFile(await makeFolder(await makeFolder(keys.trip, 'day'), 'night'), 'stars', 7);
  await view();
  const list = (more: object) =>
    guest.command('ZyvoShareDirList', { share_key, dir_key: keys.trip, count: 500, ...more });
  const page = await list({ start: 1000 });
  // The folder holds 1201 files, the photo among them, and the folder "day". That makes 1202
  // entries, of which 202 are left after the first 1000.
  expect([page.file_list!.length, page.finish_flag]).toEqual([202, true]);
  const whole = await list({ is_whole: true });
  // `is_whole` overrides the count of 500. The 1201 are the files alone, as the folder stands in
  // `dir_list`.
  expect([whole.file_list!.length, whole.finish_flag]).toEqual([1201, true]);
  expect(whole.dir_list).toMatchObject([{ dir_detail_info: { total_file_size: 7 } }]);
});

it('takes few guesses in an hour by all roads together, and keeps nobody else out', async () => {
  await lock();
  // Entered before the guessing starts; the cookie is used at the end to show that who is already
  // in stays in.
  const cookie = cookieOf(await page(`?pwd=${pwd}`));
  const file_list = [{ file_id: keys.plan }];
  const isJudged = (error: { ret: number }) => error.ret === resultCodes.wrongSharePassword;
  let guesses = 100_000;
  // Each guess is a new number, so none is repeated and none is the password.
  const guess = () => String((guesses += 1));
  // Each road gives true only if the guess was compared and found wrong. A refusal for too many
  // tries gives false, and so is not counted as judged.
  const roads = [
    () => view(guess()).catch(isJudged),
    () =>
      guest
        .command('ZyvoShareBatchDownload', { share_key, pwd: guess(), file_list })
        .catch(isJudged),
    async () => (await page(`?pwd=${guess()}`)).status === 403,
  ];
  let judged = 0;
  // Three guesses a minute make 180 in the hour, of which more than 5 but fewer than 30 may be
  // judged.
  for (let minute = 0; minute < 60; minute += 1) {
    now += 60_000;
    for (const ask of roads) if ((await ask()) === true) judged += 1;
  }
  expect(judged).toBeGreaterThan(5);
  expect(judged).toBeLessThan(30);
  await roads[0]();
  // Even the right password is turned away while the wait lasts; otherwise a refusal would tell a
  // guesser something.
  await expect(view(pwd)).rejects.toMatchObject(refusal(resultCodes.tooManyTries));
  expect(await (await page('', { headers: { cookie } })).text()).toContain('plan.txt');
  // Comes from another local address, which `fetch` cannot choose, hence `get` of Node. A cookie
  // in the answer shows that the password was accepted there.
  const entered = new Promise((resolve) => {
    const address = `${service.address}/s/${share_key}?pwd=${pwd}`;
    get(address, { localAddress: '127.0.0.2' }, (answer) => resolve(answer.headers['set-cookie']));
  });
  expect(await entered).toBeDefined();
});

it('lets in whose account is older than the link, whoever guesses in the same network', async () => {
  // Puts the making of the link a second after that of the accounts, which is what gives the guest
  // an allowance apart from the network's.
  now += 1000;
  share_key = await share({ file_list: [{ file_id: keys.plan }] });
  await lock();
  for (let count = 0; count < 5; count += 1) await page(`?pwd=wrong${count}`);
  // Without a cookie the right password has to wait, as the five wrong ones came from the same
  // network. The signed-in guest on the next line does not.
  expect(await (await page(`?pwd=${pwd}`)).text()).toContain('请在 1 秒后重试');
  expect(await view(pwd)).toMatchObject({ pwd });
});

it('takes fifty guesses in all of accounts that were made in time, and lets their neighbours in soon', async () => {
  const names = Array.from({ length: 11 }, (_, place) => `sleeper${place}`);
  const sleepers = await Promise.all(names.map((name) => service.addUser(name)));
  now += 1000;
  share_key = await share({ file_list: [{ file_id: keys.plan }] });
  await lock();
  const refusals: number[] = [];
  // Collects the code of each refusal instead of throwing, so that the order of the answers can be
  // checked as one list.
  const guess = (sleeper: TestUser, share_pwd: string) =>
    sleeper
      .command('ZyvoShareView', { share_key, share_pwd })
      .catch(({ ret }) => refusals.push(ret));
  // The guesses go one after another, as the order matters: eleven accounts with five each make
  // 55, and the five of the last account are the ones past fifty.
  for (const sleeper of sleepers) {
    for (const wrong of ['wrong1', 'wrong2', 'wrong3', 'wrong4', 'wrong5'])
      await guess(sleeper, wrong);
  }
  const { wrongSharePassword, tooManyTries } = resultCodes;
  expect(refusals).toEqual([...Array(50).fill(wrongSharePassword), ...Array(5).fill(tooManyTries)]);
  // This guest has not guessed at all, but the shared fifty are spent, so the account is held to
  // the wait of its network.
  await expect(view(pwd)).rejects.toThrow('你所在的网络中');

  // Whoever has guessed, too, waits for the longer of both times, and hears that one.
  for (const wrong of ['wrong6', 'wrong7']) {
    // `pop` takes the eleventh account and then the tenth. `guest` stays the tenth, so the views
    // after the loop come from somebody with wrong guesses of their own.
    guest = sleepers.pop()!;
    now += 2000;
    await guess(guest, wrong);
  }
  await expect(view(pwd)).rejects.toThrow('请在 4 秒后重试');
  now += 4000;
  // Exactly at the end of the announced four seconds the right password is taken.
  expect(await view(pwd)).toMatchObject({ pwd });
});

it.each<[string, () => Promise<unknown>]>([
  ['it is cancelled', () => owner.command('ZyvoShareDelete', { share_key_list: [share_key] })],
  ['its password changes', () => lock('other1')],
  [
    'the folder above is deleted',
    () => owner.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: keys.outer }] }),
  ],
  [
    'the file is moved out',
    () =>
      owner.command('DiskDirFileBatchMove', {
        file_list: [{ file_id: keys.photo }],
        dst_pdir_key: keys.outer,
      }),
  ],
])('ends all addresses of a file once %s', async (_what, end) => {
  await lock();
  await view(pwd);
  const file_list = [{ file_id: keys.photo }];
  const [item] = (await guest.command('ZyvoShareBatchDownload', { share_key, pwd, file_list }))
    .file_list!;
  const played = await guest.command('ZyvoSharePartDownload', { share_key, file_list });
  // Some addresses ask for the entry to the link and others for the download cookie. Both are sent
  // with every request, so that a refusal later cannot come from a missing cookie.
  const cookie = `${cookieOf(await page(`?pwd=${pwd}`))}; ${item.cookie_name}=${item.cookie_value}`;
  const folderPage = await (await page(`?dir=${keys.trip}`, { headers: { cookie } })).text();
  // Five kinds of address for one photo: download, playing, the thumbnails of the list and of the
  // page, and the page's own download. The expression leaves out the query of the page's
  // thumbnail.
  const addresses = [
    item.download_url!,
    played.cloud_play_url!,
    (await listTrip()).file_list![0].ext_info!.thumb_url!,
    service.address + /src="(\/thumb\/[^?]+)/.exec(folderPage)![1],
    `${service.address}/s/${share_key}?download=${keys.photo}`,
  ];
  // Compares the bytes with the photo instead of looking at the status, so a page with an error or
  // a form never passes for the file. It also expects the thumbnail addresses to give the photo
  // unchanged.
  const areOpen = () =>
    Promise.all(
      addresses.map(async (address) =>
        photo.equals(
          Buffer.from(await (await fetch(address, { headers: { cookie } })).arrayBuffer()),
        ),
      ),
    );
  // All five have to work first, or the check after the end would prove nothing.
  expect(await areOpen()).not.toContain(false);
  await end();
  expect(await areOpen()).not.toContain(true);
});

it.each([
  ['the list', () => ''],
  ['the page of a document', () => `?view=${keys.plan}`],
])(
  'resumes no download of %s with another content, or the form for the password',
  async (_, from) => {
    // Matches only an address with something after the file's key, since that further part is what
    // ties it to one content. In the page the ampersand stands as `&#38;`, which begins with one
    // and so matches; it is turned back afterwards.
    const link = new RegExp(`(\\?(?:download|view)=${keys.plan}&[^"]*)"`);
    const address = async () =>
      link.exec(await (await page(from())).text())![1].replaceAll('&#38;', '&');
    const get = async (query: string, range?: string) => {
      const answer = await page(query, { headers: range ? { range } : {} });
      return answer.ok ? answer.text() : answer.status;
    };
    const before = await address();
    // Byte 3 of "north" is its fourth letter, so "th" is left.
    expect(await get(before, 'bytes=3-')).toBe('th');
    const { files } = service.store;
    const newer = service.addFile(keys.outer, 'newer.txt', Buffer.from('southward'));
    // Changes the content under the same key, so the address read before still leads to this file.
    files.replace(files.byKey(keys.plan)!.id, { ...newer, details: {} });
    // A range on the old address is refused with 412, since its bytes would be joined to the start
    // of "north". Without a range the new content comes whole, and a newly read address can
    // resume: "southward" from byte 3 is "thward".
    expect(await get(before, 'bytes=3-')).toBe(412);
    expect(await get(before)).toBe('southward');
    expect(await get(await address(), 'bytes=3-')).toBe('thward');
    await lock();
    // An error status and not the form with 200, which a download manager would store as the file.
    expect(await get(before)).toBe(428);
  },
);

it('shows names as text, and no folder above the shared one', async () => {
  const text = await (await page(`?dir=${keys.trip}`)).text();
  expect(text).toContain('&#60;b&#62;sea.png');
  // "private" is the folder around the shared one; its name would tell visitors how the owner's
  // drive is arranged.
  expect(text).not.toMatch(/<b>|private/);
});

it('lists a link whose items are deleted as ended, and pages newest first', async () => {
  const newer = await share({ file_list: [{ file_id: keys.photo }] });
  await owner.command('DiskDirFileBatchDelete', { file_list: [{ file_id: keys.photo }] });
  // The owner has two links by now, so a page of one gives the newer and says that more follow.
  // Its only file is deleted, which ends the link but does not take it off the list.
  expect(await owner.command('ZyvoShareList', { size: 1 })).toMatchObject({
    item: [{ share_key: newer, result: resultCodes.sharedItemsGone }],
    total: 2,
    done: false,
  });
  await expect(guest.command('ZyvoShareView', { share_key: newer })).rejects.toMatchObject(
    refusal(resultCodes.sharedItemsGone),
  );
  const [today] = (await owner.command('GetRecentFeedDayList', {})).feed_list!;
  expect(today.feed_items![0].feed_detail!.share_list).toMatchObject([{ share_key: newer }]);
});

it('saves everything under free names, as copies that outlive the link', async () => {
  await lock();
  await save();
  // The second save meets the names of the first in the same folder and must neither fail nor
  // replace them.
  await save();
  const record = await guest.command('ZyvoShareGetRecord', { share_key });
  expect(record.file).toMatchObject({ pdir_key: guest.mainFolder, file_size: 5 });
  expect(await listed()).toMatchObject([{ store_cnt: 2 }]);
  await owner.command('ZyvoShareDelete', { share_key_list: [share_key] });
  // Two copies each of the photo and of the five bytes of "north" still count after the link is
  // gone.
  expect(await guest.command('DiskUserInfoGet', {})).toMatchObject({
    used_space: 2 * (photo.length + 5),
  });
});

it('refuses to save what does not fit, and the question about a task of somebody else', async () => {
  // Ten bytes are too few for the photo and the text together; the larger space below lets a task
  // start, so that there is one to ask about.
  service.store.accounts.setTotalSpace(guest.tickets.uin, 10);
  await expect(save()).rejects.toMatchObject(refusal(resultCodes.noSpaceLeft));
  service.store.accounts.setTotalSpace(guest.tickets.uin, 2 ** 30);
  const task = await guest.command('ZyvoSharePartSaveData', {
    share_key,
    dst_pdir_key: guest.mainFolder,
  });
  // The owner made the link but not the task, and gets the same answer as for a task that does not
  // exist.
  await expect(owner.command('ZyvoShareSaveProgressQuery', task)).rejects.toMatchObject(
    refusal(resultCodes.shareSaveGone),
  );
});

it('saves from the page only by a form of somebody who is signed in', async () => {
  expect((await page('?save', { method: 'POST' })).headers.get('location')).toMatch(/^\/login/);
  const headers = { cookie: await browserCookie(service, guest) };
  // A plain GET, even with the cookie, saves nothing; otherwise merely following an address would
  // fill somebody's drive.
  await page('?save', { headers });
  expect(await listed()).toMatchObject([{ store_cnt: 0 }]);
  const sendForm = async () => {
    // `sent` has the same value each time, as when a browser sends one form twice. The second
    // answer has to lead to the task of the first and not start another.
    const body = new URLSearchParams({ sent: '0.1' });
    return (await page('?save', { method: 'POST', headers, body })).headers.get('location')!;
  };
  const next = await sendForm();
  expect(await sendForm()).toBe(next);
  const progress = async () => (await fetch(service.address + next, { headers })).text();
  // Saving goes on after the form was answered, so the progress page is asked repeatedly for up to
  // 20 seconds.
  await expect.poll(progress, { timeout: 20_000 }).toContain('转存成功');
});

it('gives a document one key, whose address asks for the password of its link', async () => {
  share_key = await keyOfPlan();
  expect(await keyOfPlan()).toBe(share_key);
  // The address of a document has its key right after the host, without the `/s/` of the other
  // pages.
  const read = async () => (await fetch(`${service.address}/${share_key}`)).text();
  expect(await read()).toContain('<pre><div>north');
  await lock();
  expect(await read()).toContain('请输入分享密码');
});

it('lists an archive of the link, and none beside it', async () => {
  const zip = await archive({ 'inner.txt': Buffer.from('x') });
  const list = (folder: string) =>
    guest.command('ZyvoShareCompressedFileListGet', {
      share_key,
      file_preview_compressed_file_list_get_msgreq: {
        file_id: service.addFile(folder, 'a.zip', zip).key,
      },
    });
  await expect(list(keys.trip)).resolves.toHaveProperty(
    'file_preview_compressed_file_list_get_msgrsp',
  );
  // The same archive outside the shared folder is answered like a deleted file, so the guest does
  // not learn that it is there.
  await expect(list(keys.outer)).rejects.toMatchObject(refusal(resultCodes.fileGone));
});

it('opens what a user put on the clipboard to them alone, for a day', async () => {
  const items = { dir_list: [{ dir_key: keys.trip }], file_list: [{ file_id: keys.plan }] };
  const key = await owner.command('ClipBoardTrans', items);
  const answer = await owner.command('ClipBoardView', key);
  expect(answer).toMatchObject(items);
  expect(answer.is_zyvo_share).toBeUndefined();
  const gone = refusal(resultCodes.shareGone);
  await expect(guest.command('ClipBoardView', key)).rejects.toMatchObject(gone);
  // The guest may not put items of the owner on a clipboard either, even though the key alone is
  // already refused.
  await expect(guest.command('ClipBoardTrans', items)).rejects.toThrow();
  await owner.command('DiskDirFileBatchDelete', { file_list: items.file_list });
  // The clipboard refers to the items and holds no copies: a deleted file drops out while the key
  // still opens.
  expect((await owner.command('ClipBoardView', key)).file_list).toEqual([]);
  now += DAY;
  await expect(owner.command('ClipBoardView', key)).rejects.toMatchObject(gone);
});

it('mails only in the own name and to addresses, which then stand in the address book', async () => {
  const { uin } = owner.tickets;
  const send = (from_user: string, ...to_user_list: string[]) =>
    owner.command('KeshmailSendMail', {
      from_user,
      to_user_list,
      subject: 'trip',
      content: 'look',
    });
  await expect(send(`${guest.tickets.uin}@a.org`, 'li@b.org')).rejects.toMatchObject(
    refusal(resultCodes.notAllowed),
  );
  // A line break in an address would start a header line of its own in the mail, here a hidden
  // recipient.
  await expect(send(`${uin}@a.org`, 'li@b.org', 'x\nBcc: y')).rejects.toMatchObject(
    refusal(resultCodes.badMailAddress),
  );
  // Without a mail server nothing leaves the outbox, which the user has to know.
  expect(await send(`${uin}@bank.org`, 'li@b.org')).toMatchObject({ is_held: true });
  const outbox = join(service.dataFolder, 'outbox');
  // One mail in the outbox shows that the two refused ones left nothing behind. Of the given
  // sender only the part before the @ is kept, and the service puts its own host after it.
  expect(readdirSync(outbox).map((name) => readFileSync(join(outbox, name), 'utf8'))).toEqual([
    `From: ${uin}@127.0.0.1\nTo: li@b.org\nSubject: trip\n\nlook\n`,
  ]);
  const bookOf = async (user: TestUser) =>
    (await user.command('KeshmailGetAddrList', {})).keshmail_addr_list;
  expect(await bookOf(owner)).toEqual([{ user_name: 'li', mail_addr: 'li@b.org' }]);
  expect(await bookOf(guest)).toEqual([]);
});

describe('settings of a link', () => {
  const set = (zyvo_share_auth_info: ZyvoShareAuthInfo) =>
    owner.command('ZyvoShareModify', { share_key, zyvo_share_auth_info });
  const status = async (query: string) => (await page(query)).status;
  // Makes true or false of any outcome, so that many ways in can be compared in one list. The
  // reason for a refusal is lost here.
  const isTaken = (work: Promise<unknown>) =>
    work.then(
      () => true,
      () => false,
    );

  // Uploads in two steps: the name and size are announced, then the three bytes are sent to the
  // given id. Gives undefined when the announcement was accepted and otherwise the message of the
  // refusal.
  async function upload(folder: string, name: string): Promise<string | undefined> {
    const body = new URLSearchParams({ name, size: '3', sender: 'tom' });
    const announced = await page(`?upload=${folder}`, { method: 'POST', body });
    const { id, msg } = (await announced.json()) as { id?: string; msg?: string };
    if (!id) return msg;
    await fetch(`${service.address}/piece/${id}?offset=0`, { method: 'PUT', body: 'new' });
    return undefined;
  }

  it('stay as they are where a change leaves them out', async () => {
    await set({ auth_level: 50, pass_word: pwd, limit_visit_count: 3 });
    const expired_time = Math.floor(now / 1000) + 86400;
    const kept = { auth_level: 50, pass_word: pwd, limit_visit_count: 3, expired_time };
    expect((await set({ expired_time })).zyvo_share_auth_info).toMatchObject(kept);
    // An empty password takes the protection away, whereas a missing one leaves it as it was.
    expect((await set({ pass_word: '' })).zyvo_share_auth_info).toMatchObject({
      ...kept,
      pass_word: '',
    });
  });

  it.each([
    { auth_level: 10, sees: true, takes: true, adds: true },
    { auth_level: 20, sees: true, takes: false, adds: true },
    { auth_level: 30, sees: false, takes: false, adds: true },
    { auth_level: 40, sees: true, takes: true, adds: false },
    { auth_level: 50, sees: true, takes: false, adds: false },
  ])('let visitors do what the level $auth_level says', async ({ auth_level, ...allowed }) => {
    const file_list = [{ file_id: keys.photo }];
    // Fetched before the level changes, so the test also shows that a new level rules addresses
    // handed out earlier.
    const pictureAddress = (await listTrip()).file_list![0].ext_info!.thumb_url!;
    await set({ auth_level });
    const top = await (await page()).text();
    const original = await fetch(pictureAddress);
    // The last part of the thumbnail's path is a key that is tried on the other roads too, as a
    // visitor might do by hand.
    const key = new URL(pictureAddress).pathname.split('/').at(-1)!;
    const { cookie_name, cookie_value } = await guest.command('DiskFilePackageDownload', {});
    const headers = { cookie: `${cookie_name}=${cookie_value}` };
    const isOriginalAt = async (road: string) => {
      const response = await fetch(`${service.address}/${road}`, { headers });
      return photo.equals(Buffer.from(await response.arrayBuffer()));
    };
    // All outcomes are compared as one object, so a failure shows every road at once. Where
    // visitors may see but not take, as at 20 and 50, the picture still opens with 200 but must
    // not be the original bytes.
    expect({
      sees: [
        top.includes('plan.txt'),
        await isTaken(view()),
        await isTaken(listTrip()),
        await isTaken(guest.command('ClipBoardView', { trans_key: share_key })),
      ],
      opens: [await status(`?view=${keys.plan}`), original.status],
      takes: [
        top.includes('?download'),
        photo.equals(Buffer.from(await original.arrayBuffer())),
        await isOriginalAt(`download?key=${key}`),
        await isOriginalAt(`play?key=${key}`),
        await isOriginalAt(`zyvo_previewer.html?key=${key}&content`),
        (await status(`?download=${keys.plan}`)) === 200,
        (await status(`?view=${keys.plan}&content`)) === 200,
        await isTaken(guest.command('ZyvoShareBatchDownload', { share_key, file_list })),
        await isTaken(guest.command('ZyvoSharePartDownload', { share_key, file_list })),
        await isTaken(save()),
      ],
      adds: [(await upload(keys.trip, 'new.txt')) === undefined],
    }).toEqual({
      sees: Array(4).fill(allowed.sees),
      opens: allowed.sees ? [200, 200] : [404, 404],
      takes: Array(10).fill(allowed.takes),
      adds: [allowed.adds],
    });
  });

  it('take uploads into the shared folders alone, and tell who came and what they did', async () => {
    await set({ auth_level: 30 });
    expect(await upload(keys.trip, 'plan.txt')).toBeUndefined();
    // The folder belongs to the same owner but lies outside the link, so it is said not to exist.
    expect(await upload(keys.outer, 'plan.txt')).toBe('文件夹不存在或已被删除');
    const visitors = (type: number) => owner.command('ZyvoShareTraceInfoList', { share_key, type });
    expect(await visitors(3)).toMatchObject({
      upload_user_list: [{ nickname: 'tom', op_time: now }],
      finish_flag: true,
    });
    // Demands exactly two visitors, the first of them anonymous; the empty object leaves the
    // second open.
    expect((await visitors(1)).view_user_list).toMatchObject([{ nickname: '匿名' }, {}]);
    await expect(
      guest.command('ZyvoShareTraceInfoList', { share_key, type: 1 }),
    ).rejects.toMatchObject(refusal(resultCodes.notAllowed));
    const { trip } = keys;
    const listing = await owner.command('DiskDirBatchList', { dir_list: [{ dir_key: trip }] });
    // The photo and the one upload; the refused one has left nothing here.
    expect(listing.dir_list![0].file_list).toHaveLength(2);
  });

  it.each([{ expired_time: 1 }, { limit_visit_count: 1 }])(
    'leave a document without its key at %o, so that it gets another',
    async (limits) => {
      share_key = await keyOfPlan();
      await set(limits);
      // Uses up the single visit where that is the limit. The next call has no cookie and so
      // counts as another person. An `expired_time` of 1 is one second after the start of 1970 and
      // long over.
      await page();
      expect((await page()).status).not.toBe(200);
      const another = await keyOfPlan();
      expect(another).not.toBe(share_key);
      expect(await keyOfPlan()).toBe(another);
    },
  );

  it('let in no more people than the limit says, and keep those who are in', async () => {
    await set({ limit_visit_count: 1 });
    await view();
    // The same guest again: let in though the limit is reached, and not counted a second time.
    await view();
    expect(await listed()).toMatchObject([{ view_cnt: 1, result: resultCodes.shareUsedUp }]);
    expect(await (await page()).text()).toContain('访问次数已用完');
    // A higher limit opens the used-up link again, without a new key.
    await set({ limit_visit_count: 2 });
    expect(await (await page()).text()).toContain('plan.txt');
  });

  it('let who is in take files for days, though nobody else may come', async () => {
    await set({ limit_visit_count: 1 });
    await view();
    const order = { share_key, file_list: [{ file_id: keys.plan }] };
    for (let day = 0; day < 3; day += 1) {
      // Each step stays below a day, but the three make 2.7 days. A single entry that lasted one
      // day from the first view would have run out on the second step.
      now += 0.9 * DAY;
      guest = await service.signInUser(`guest${serial}`);
      expect((await guest.command('ZyvoShareBatchDownload', order)).file_list).toHaveLength(1);
    }
  });

  it('let in no more people than the limit says when all come at once', async () => {
    await set({ limit_visit_count: 1 });
    // Eight strangers at once. If checking the limit and counting the visit were apart, several
    // could find the one place still free.
    const pages = await Promise.all(Array.from({ length: 8 }, () => page()));
    expect(pages.filter(({ status }) => status === 200)).toHaveLength(1);
  });

  it('end a link and all its addresses at its time', async () => {
    // The end is given in whole seconds. Rounded up, it lies at least 60 and less than 61 seconds
    // ahead, so the 61,000 milliseconds below are sure to pass it.
    await set({ expired_time: Math.ceil(now / 1000) + 60 });
    const thumbnail = (await listTrip()).file_list![0].ext_info!.thumb_url!;
    expect((await fetch(thumbnail)).status).toBe(200);
    now += 61_000;
    expect((await fetch(thumbnail)).status).toBe(404);
    await expect(view()).rejects.toMatchObject(refusal(resultCodes.shareExpired));
    expect(await listed()).toMatchObject([{ remain_time: 0, result: resultCodes.shareExpired }]);
  });
});
