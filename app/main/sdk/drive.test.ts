/*
 * Runs the drive's disk client against one test service that is started once and shared by the
 * tests, and checks what comes back from folders, libraries, the local database, sessions and raw
 * commands. A test usually signs in a new account, changes its main folder through the client, the
 * account or the service itself, and then compares the names that are listed. Lists can answer
 * more than once, first from the local database and then from the service, so the helpers take the
 * number of answers to wait for. Clients are closed when their test ends, while accounts stay on
 * the service.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { ListingRecord } from '@bridge';
import { resultCodes, resultText, type FileItem } from '@protocol';
import { startTestService, type TestService, type TestUser } from '@service/testing';
import { RelqRequest } from './index';
import { answers, parsed, signInClient, type TestClient } from './testing';

let service: TestService;
/**
 * Numbers the accounts user1, user2 and so on, since tests that share a service must not share an
 * account by accident.
 */
let accounts = 0;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.remove());

/**
 * Without a user a new account is made. The same user again gives a second client of one account,
 * and a folder from an earlier client lets the new one start with the data kept there. It has to
 * be called while a test runs, because the closing is registered with that test.
 */
async function signIn(user?: TestUser, folder?: string) {
  const account = user ?? (await service.addUser(`user${++accounts}`));
  const client = await signInClient(service.address, account.tickets, folder);
  onTestFinished(() => client.close());
  return { account, client, main: account.mainFolder };
}

/**
 * Names run from a to z with sortReverse set to true; the paging cases below show that false gives
 * c, b, A.
 */
const byName = { start: 0, count: 100, sortField: 2, sortReverse: true };

/**
 * The given params override the default page and order. A count of 2 waits for the kept list and
 * then for the one from the service.
 */
async function list(client: TestClient, dirKey: string, params = {}, count = 1) {
  const pages = client.disk.fetchDirFileList(dirKey, { ...byName, ...params });
  return answers(pages, count);
}

/**
 * Folders are put before files, so comparing with a plain array also checks which of the two a
 * name came from.
 */
function names({ dir_list, file_list }: ListingRecord) {
  return [...dir_list.map((dir) => dir.dir_name), ...file_list.map((file) => file.filename)];
}

/** The local database answers this after it has written all that came before. */
const allKept = (client: TestClient) => client.disk.searchFileFromDB('', 1);

/**
 * Goes through the account and not through the client under test, which therefore has to learn of
 * the folder by listing.
 */
const makeFolder = (account: TestUser, parent: string, name: string) =>
  account.command('DiskDirCreate', { pdir_key: parent, dir_name: name });

describe('a folder', () => {
  it('is listed first as it was, then as another client has changed it', async () => {
    const { account, client, main } = await signIn();
    const { client: other } = await signIn(account);
    expect((await list(client, main)).map(names)).toEqual([[]]);
    const created = await other.disk.createDirReqRsp({ pdir_key: main, dir_name: 'First' });
    // The list kept so far is empty, so the first answer that is given already holds the new
    // folder.
    expect((await list(client, main)).map(names)).toEqual([['First']]);
    await other.disk.modifyDir(created, { ...created, dir_name: 'Second' });
    // Now there is something to show early: the kept name comes first and the changed one follows.
    expect((await list(client, main, {}, 2)).map(names)).toEqual([['First'], ['Second']]);
    await client.disk.deleteDirFile([created], []);
    expect((await list(other, main)).map(names)).toEqual([[]]);
  });

  // Three folders and five files count as one run of eight entries, so a page may begin among the
  // folders and end among the files.
  it('is cut into pages of folders and then files', async () => {
    const { account, client, main } = await signIn();
    for (const name of ['b', 'A', 'c']) await makeFolder(account, main, name);
    // The numbers are added out of order, and File10 is expected after File4, which an order by
    // single characters would not give.
    for (const number of [10, 2, 1, 3, 4]) service.addFile(main, `File${number}`);
    // Each case holds the page, its names and whether it reaches the end. From 4 with a count of 4
    // gives 8 of 8, so true; from 3 with a count of 2 gives 5 of 8, so false. A page that begins
    // behind the last entry is empty and also counts as the end.
    const cases = [
      [{ count: 4 }, ['A', 'b', 'c', 'File1'], false],
      [{ start: 4, count: 4 }, ['File2', 'File3', 'File4', 'File10'], true],
      [{ start: 3, count: 2 }, ['File1', 'File2'], false],
      [{ start: 2, count: 1 }, ['c'], false],
      [{ start: 8, count: 5 }, [], true],
      [{ sortReverse: false, count: 4 }, ['c', 'b', 'A', 'File10'], false],
    ] as const;
    await list(client, main);
    for (const [params, expected, reachesEnd] of cases) {
      const page = (await list(client, main, params))[0];
      expect({ names: names(page), finish_flag: page.finish_flag }).toEqual({
        names: expected,
        finish_flag: reachesEnd,
      });
      // The totals describe the whole folder, whatever part of it the page shows.
      expect(page).toMatchObject({ total_dir_count: 3, total_file_count: 5 });
    }
  });

  // With neither start nor count the folders come in the order of their keys, which is why the
  // keys are sorted before they are compared.
  it('gives all its folders by key, and no files, to one who names no page', async () => {
    const { account, client, main } = await signIn();
    const keys = [];
    for (const name of ['b', 'A', 'c']) keys.push((await makeFolder(account, main, name)).dir_key);
    service.addFile(main, 'File');
    const [answer] = await answers(client.disk.fetchDirFileBatchList(main, {}), 1);
    const [{ dir_list, file_list }] = parsed(answer).dir_list;
    expect([dir_list.map((dir) => dir.dir_key), file_list]).toEqual([keys.sort(), []]);
  });

  it('and its files are looked up as plain records, which a window can be given', async () => {
    const { client, main } = await signIn();
    service.addFile(main, 'File');
    const [{ file_list }] = await list(client, main);
    // structuredClone throws on functions and drops prototypes, so a field that is still there
    // afterwards was plain data.
    const [files] = structuredClone(await client.disk.fetchFileInfo(file_list));
    expect(files).toMatchObject([{ filename: 'File' }]);
    // fetchDir may find nothing until the folder has reached the local database, hence the polling
    // and the optional dir_item.
    await expect
      .poll(async () => structuredClone(await client.disk.fetchDir(main)).dir_item?.dir_key)
      .toBe(main);
  });

  it('gives names back exactly as they were, whatever they look like', async () => {
    const { client, main } = await signIn();
    // These hold a quote, parent folder steps, markup and the wildcards of SQL patterns.
    const strange = [`'; DROP TABLE lists; --`, '..\\..\\x', '<img src=x onerror=alert(1)>', '%_'];
    for (const dir_name of strange) await client.disk.createDirReqRsp({ pdir_key: main, dir_name });
    const [page] = await list(client, main);
    // Sets are compared because the order of such names is not what matters here.
    expect(new Set(names(page))).toEqual(new Set(strange));
    // Read as a pattern, %_ would match all four names; a single hit shows that the search takes
    // it literally.
    expect((await client.disk.searchDirFromDB('%_', 10)).dir_list).toHaveLength(1);
  });

  it('knows its path once it was opened, and asks nobody for unknown ones', async () => {
    const { account, client, main } = await signIn();
    const parent = await makeFolder(account, main, 'Parent');
    const child = await makeFolder(account, parent.dir_key!, 'Child');
    // Neither folder has been listed by this client, so the path is empty and no error is raised.
    expect(await client.disk.fetchDirPath(child.dir_key!)).toEqual({ items: [] });
    // Opening the child is enough for the folders above it to become known too.
    await list(client, child.dir_key!);
    await expect
      .poll(async () =>
        (await client.disk.fetchDirPath(child.dir_key!)).items.map((dir) => dir.dir_key),
      )
      .toEqual([main, parent.dir_key, child.dir_key]);
  });

  it('is given whole to those who walk through it', async () => {
    const { account, client, main } = await signIn();
    await makeFolder(account, main, 'Inner');
    // The quotes must survive the JSON envelope that the whole listing is packed in.
    service.addFile(main, '"quoted".txt');
    const all = parsed(await client.disk.fetchDirFileListAll(main));
    expect(names(all)).toEqual(['Inner', '"quoted".txt']);
    expect(all).toMatchObject({ dir_key: main, total_dir_count: 1, finish_flag: true });
    const [folders] = await answers(client.disk.fetchDirList(main), 1);
    expect(names(parsed(folders))).toEqual(['Inner']);
  });

  it('that is gone fails with a text for people', async () => {
    const { client } = await signIn();
    // No folder has this key. The error's from names the native operation that failed, not the
    // method that was called.
    await expect(list(client, 'ffff')).rejects.toMatchObject({
      ret: 1019,
      msg: '文件夹不存在或已被删除',
      from: 'fetchDirFilePage',
    });
  });
});

// Both ways bring the file c back into a folder that was listed before, and the page from entry 1
// on must then contain it.
it.each([
  {
    what: 'a copy',
    // The file is first moved out to a new folder, so the c found later in the main folder can
    // only be the copy.
    bring: async ({ disk }: TestClient, file: FileItem, main: string) => {
      const { dir_key } = await disk.createDirReqRsp({ pdir_key: main, dir_name: 'Folder' });
      await disk.moveDirFile([], [file], main, dir_key!);
      await disk.copyDirFile([], [file], dir_key!, main);
    },
  },
  {
    what: 'what comes from the recycle bin',
    bring: async ({ disk }: TestClient, file: FileItem) => {
      await disk.deleteDirFile([], [file]);
      // The id the file had before it was deleted also serves as its id in the recycle bin.
      await disk.restoreRecycleItem({ file_list: [{ recycle_file_id: file.file_id }] });
    },
  },
])('shows $what also on the later pages of its folder', async ({ bring }) => {
  const { client, main } = await signIn();
  for (const name of ['a', 'b', 'c']) service.addFile(main, name);
  const [{ file_list }] = await list(client, main);
  await bring(client, file_list[2], main);
  // Polled, because the page may be answered before the change has arrived. After the restore, the
  // page from 1 on holds b and c.
  await expect.poll(async () => names((await list(client, main, { start: 1 }))[0])).toContain('c');
});

describe('changes of several items', () => {
  // One call meets three outcomes: Outer cannot go into its own descendant, Other is moved, and
  // Gone does not exist. The promise still resolves, and each item carries its own code and text.
  it('tell for every item whether it was done', async () => {
    const { account, client, main } = await signIn();
    const outer = await makeFolder(account, main, 'Outer');
    const inner = await makeFolder(account, outer.dir_key!, 'Inner');
    const other = await makeFolder(account, main, 'Other');
    const gone = { dir_key: 'ffff', dir_name: 'Gone' };
    await list(client, main);
    const moved = await client.disk.moveDirFile([outer, other, gone], [], main, inner.dir_key!);
    expect(moved.dir_list).toMatchObject([
      { dir_name: 'Outer', retcode: 400107, retmsg: expect.stringContaining('自身') },
      { dir_name: 'Other', retcode: 0, retmsg: '' },
      { dir_name: 'Gone', retcode: 1019, retmsg: '文件夹不存在或已被删除' },
    ]);
    // The earlier of the two answers already lacks Other, so the move has changed the kept list as
    // well.
    const early = (await list(client, main, {}, 2))[0];
    expect(names(early)).toEqual(['Outer']);
  });
});

describe('the local database', () => {
  it('answers after a restart, also without the service', async () => {
    // This test closes its service, so it cannot use the shared one.
    const own = await startTestService();
    onTestFinished(() => own.remove());
    const account = await own.addUser('offline');
    own.addFile(account.mainFolder, 'kept.txt');
    const first = await signInClient(own.address, account.tickets);
    await list(first, account.mainFolder);
    // Closing before the writes are done could leave the next client without the list.
    await allKept(first);
    first.close(true);
    const second = await signInClient(own.address, account.tickets, first.folder);
    onTestFinished(() => second.close());
    // Signing in needs the service, so it is closed only after the second client is ready.
    await own.close();
    const failures: unknown[] = [];
    // The kept page arrives first and the failure after it. Resolving on the failure lets the test
    // see both, where awaiting the list directly would end with one of them.
    const pages = await new Promise<ListingRecord[]>((resolve) => {
      const received: ListingRecord[] = [];
      second.disk.fetchDirFileList(account.mainFolder, byName).then(
        (page) => received.push(page),
        (error) => {
          failures.push(error);
          resolve(received);
        },
      );
    });
    expect(pages.map((page) => names(page as never))).toEqual([['kept.txt']]);
    expect(failures).toMatchObject([{ ret: -101, msg: '网络连接失败，请检查网络设置' }]);
  });

  it('is made anew when it is damaged', async () => {
    const { account, client, main } = await signIn();
    service.addFile(main, 'safe.txt');
    await list(client, main);
    await allKept(client);
    client.close(true);
    const cache = join(client.folder, 'Morvane/ZyvoApp/relq');
    // Every file in the cache folder is overwritten, so nothing of the old database can be read.
    for (const file of readdirSync(cache)) writeFileSync(join(cache, file), 'x'.repeat(50_000));
    const { client: next } = await signIn(account, client.folder);
    // A single answer here comes from the service; the two answers of the next call show that the
    // new database keeps lists again.
    expect((await list(next, main)).map(names)).toEqual([['safe.txt']]);
    expect((await list(next, main, {}, 2)).map(names)).toEqual([['safe.txt'], ['safe.txt']]);
  });

  it('shows nobody the lists of another account', async () => {
    const { account, client, main } = await signIn();
    service.addFile(main, 'private.txt');
    await list(client, main);
    client.close(true);
    // No user is given, so this is a new account, but it works in the folder where the first one
    // left its lists.
    const { client: stranger } = await signIn(undefined, client.folder);
    expect(account.tickets.uin).not.toBe(stranger.user.getUin());
    // An early page from the kept list would fulfil the call, so the rejection shows that none was
    // given.
    await expect(list(stranger, main)).rejects.toMatchObject({ from: 'fetchDirFilePage' });
  });
});

it('asks for a picture group page by page, each behind the one before', async () => {
  const { client, main } = await signIn();
  for (const name of ['b', 'c', 'd']) service.addFile(main, `${name}.jpg`);
  const groupPage = async (start: number) => {
    const pages = client.disk.fetchLibFileList(2, 1, {}, { ...byName, start, count: 2 });
    return parsed((await answers(pages, 1))[0]).FileItem_items.map((file) => file.filename);
  };
  // Watches how many files the service is asked for on each page.
  const listed = vi.spyOn(service.store.libraries, 'list');
  expect(await groupPage(0)).toEqual(['b.jpg', 'c.jpg']);
  // The new picture sorts before those already shown. The page from 1 on must still continue the
  // old run with c and d, without showing b again; a page from 0 starts afresh and finds a.
  service.addFile(main, 'a.jpg');
  expect(await groupPage(1)).toEqual(['c.jpg', 'd.jpg']);
  expect(await groupPage(0)).toEqual(['a.jpg', 'b.jpg']);
  // One more than wanted, to know whether any follow.
  expect(listed.mock.calls.map(([{ count }]) => count)).toEqual([3, 2, 3]);
});

// The last argument of addFile is the size. With this field, sortReverse false puts the smallest
// first, while for names it gives z to a.
it('pages a library by its endings, sizes and times', async () => {
  const { client, main } = await signIn();
  service.addFile(main, 'Report.DOCX', 3);
  service.addFile(main, 'letter.doc', 1);
  service.addFile(main, 'table.xlsx', 2);
  const libraryPage = async (suffixList: string[], params: object) => {
    const pages = client.disk.fetchLibFileList(1, 0, { suffixList }, { ...byName, ...params });
    const record = parsed((await answers(pages, 1))[0]);
    const files = record.FileItem_items.map((file) => file.filename);
    return [files, record.finish_flag];
  };
  const smallestFirst = { sortField: 4, sortReverse: false };
  expect(await libraryPage([], smallestFirst)).toEqual([
    ['letter.doc', 'table.xlsx', 'Report.DOCX'],
    1,
  ]);
  // Two files match, whatever the case of their endings, and the page takes the second. Its flag
  // is 0 since 1 + 1 does not exceed the total of 2; above, 0 + 100 exceeds 3.
  expect(await libraryPage(['doc', 'docx'], { start: 1, count: 1, ...smallestFirst })).toEqual([
    ['Report.DOCX'],
    0,
  ]);
});

describe('a session that has ended', () => {
  it('is opened again with the tickets, and the command goes on', async () => {
    const { account, client, main } = await signIn();
    // Listened for before the session is ended, so the event cannot be missed.
    const updated = new Promise((resolve) => client.sdk.once('updated', resolve));
    service.store.tickets.endAll('session', account.tickets.uin);
    expect((await list(client, main)).map(names)).toEqual([[]]);
    expect(await updated).toEqual(expect.any(String));
  });

  it('waits with all that is asked for until the user has signed in again', async () => {
    const { account, client, main } = await signIn();
    const relogin = new Promise<void>((resolve) => client.sdk.once('relogin', () => resolve()));
    // Ending one kind of ticket would leave another to open the session with; with all three gone
    // the user has to sign in.
    for (const purpose of ['session', 'st', 'stkey'] as const) {
      service.store.tickets.endAll(purpose, account.tickets.uin);
    }
    const listed = list(client, main);
    // The list is still pending at this point, and goes on once updateST has brought new tickets.
    await relogin;
    client.sdk.updateST((await service.signInUser(account.tickets.account)).tickets);
    expect((await listed).map(names)).toEqual([[]]);
  });
});

describe('raw commands', () => {
  const userInfo = { name: 'DiskUserInfoGet', data: {} } as const;

  it('answer with plain records; others than the start-up ones wait for their messages', async () => {
    const { account, client, main } = await signIn();
    const path = { name: 'LibDirPathGet', data: { dir_key: main } } as const;
    // Set when the path command settles, so the check below can tell that it is still waiting
    // after another command was answered.
    let hasPath = false;
    const waiting = client.relq.invoke(path).finally(() => (hasPath = true));
    expect(await client.relq.invoke(userInfo)).toMatchObject({
      uin: account.tickets.uin,
      main_dir_key: main,
    });
    expect(hasPath).toBe(false);
    client.relq.loadMainProto();
    expect((await waiting).items).toMatchObject([{ dir_key: main }]);
  });

  it('fail with the words of the service where it has any', async () => {
    const { client } = await signIn();
    client.relq.loadMainProto();
    // One more than the 2000 that the service's message allows.
    const note_list = Array.from({ length: 2001 }, (_, place) => String(place));
    await expect(
      client.relq.invoke({ name: 'ZyvoShareAddV2', data: { note_list } }),
    ).rejects.toMatchObject({ ret: resultCodes.tooManyItems, msg: '一次最多分享2000项' });
  });

  it('fail with the reason, and send nothing that is not right', async () => {
    const { client } = await signIn();
    // A text stands where the field takes another type, so building the request fails before
    // anything is sent, and the message names the field.
    const wrong = { ...userInfo, data: { is_get_zyvo_flag: 'yes' } };
    await expect(client.relq.invoke(wrong as never)).rejects.toEqual({
      ret: -1,
      msg: expect.stringMatching(/^请求构建失败：.*is_get_zyvo_flag/) as string,
    });
    await expect(
      client.relq.invoke({ name: 'DiskUserInfoGot' as never, data: {} as never }),
    ).rejects.toEqual({ ret: -1, msg: expect.stringContaining('DiskUserInfoGot') as string });
    // Answers at once with a code of failure, which shows that the code is turned into text and
    // that from names the command.
    const relq = {
      sendRequest: (_: string, __: Uint8Array, done: (code: number) => void) => done(400002),
    };
    const refused = new RelqRequest(relq as never, { getErrCodeInfo: resultText } as never);
    await expect(refused.invoke(userInfo)).rejects.toEqual({
      ret: 400002,
      msg: '服务不支持该操作',
      from: 'DiskUserInfoGet',
    });
  });

  it('with an answer that cannot be read end nothing but themselves', async () => {
    const { client } = await signIn();
    // Reports success with bytes that are no valid message, so the failure arises while reading
    // them.
    const relq = {
      sendRequest: (_: string, __: Uint8Array, done: (code: number, answer: Uint8Array) => void) =>
        done(0, Buffer.from('<html>')),
    };
    const sdk = { getErrCodeInfo: String };
    const request = new RelqRequest(relq as never, sdk as never);
    await expect(request.invoke(userInfo)).rejects.toMatchObject({ ret: -1, from: userInfo.name });
    // The signed-in client still answers afterwards.
    expect(await client.relq.invoke(userInfo)).toHaveProperty('main_dir_key');
  });
});

// A negative date, one too large and one that is no number are dropped, while a fraction is cut
// off: 1000.5 becomes 1000.
it.each([
  [-86_400_000, undefined],
  [2 ** 52, undefined],
  [NaN, undefined],
  [1000.5, 1000],
])('uploads a file dated %d, and keeps of that date %s', async (date, kept) => {
  const { client, main } = await signIn();
  const file = { pdir_key: main, filename: 'old.jpg', file_size: 0 };
  // The file is empty, and this one call is enough for it to be listed. A dropped date must not
  // take the width beside it along.
  await client.disk.checkUploadFile({
    ...file,
    file_attr_mtime: date,
    ext_info: { take_time: date, width: 3 },
  });
  const [{ file_list }] = await list(client, main);
  expect(file_list[0].ext_info?.take_time).toBe(kept);
  expect(file_list[0].ext_info?.width).toBe(3);
});
