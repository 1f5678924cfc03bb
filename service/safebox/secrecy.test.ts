/*
 * Checks against a running test service that the names and bytes in a locked safebox stay hidden.
 * The folder, the files and their content all carry the word "secret", so the tests can search
 * whole answers, fetched texts and log lines for it. The service reads its time from `now`, which
 * tests push past the token lifetime of 305 s to lock the safebox without waiting. Several tests
 * first show that the word is visible where it may be, as its later absence would otherwise prove
 * nothing.
 */
import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { commandNumbers, resultCodes, type CommandName, type DownloadItem } from '@protocol';
import { startTestService, type TestService, type TestUser } from '../testing';
import { createSafebox } from './testing';

const content = Buffer.from('secret bytes');
const file_sha = createHash('sha1').update(content).digest('hex');

let service: TestService;
let user: TestUser;
let now: number;
let logged: string[];

beforeEach(async () => {
  now = Date.now();
  logged = [];
  service = await startTestService({ now: () => now, log: (line) => logged.push(line) });
  user = await service.addUser('mira');
});
afterEach(() => service.remove());

/** A folder of the drive with a picture and a text, all seen in the recent activity. */
async function fillDrive() {
  const folder = { pdir_key: user.mainFolder, dir_name: 'secret folder' };
  const { dir_key } = await user.command('DiskDirCreate', folder);
  const enclosed = { file_sha, file_size: content.length, file_data: content.toString('base64') };
  const upload = async (filename: string) =>
    (await user.command('DiskFileUpload', { pdir_key: dir_key, filename, ...enclosed })).file_id;
  const files = [await upload('secret.jpg'), await upload('secret.txt')];
  await user.command('ZyvoShareAddV2', {
    dir_list: [{ dir_key }],
    file_list: [{ file_id: files[0] }],
  });
  const deleted = [{ file_id: await upload('thrown away.bin') }];
  await user.command('DiskDirFileBatchDelete', { file_list: deleted });
  return { dir_key, file_list: files.map((file_id) => ({ file_id, pdir_key: dir_key })) };
}

/** What each address gives to somebody who has the download cookie. */
function contentsAt(
  addresses: (string | undefined)[],
  { cookie_name, cookie_value }: DownloadItem,
) {
  const headers = { cookie: `${cookie_name}=${cookie_value}` };
  // The status is not looked at: a refusal is simply a text without the word.
  return Promise.all(addresses.map(async (at) => (await fetch(at!, { headers })).text()));
}

it('lets no address from before a move or before the lock give a name or a byte', async () => {
  const { dir_key, file_list } = await fillDrive();
  const { safe_token } = await createSafebox(user, 'open');
  const [download] = (await user.command('DiskFileBatchDownload', { file_list })).file_list!;
  const [picture] = (await user.command('DiskFileBatchQuery', { file_list })).file_list!;
  const pack = { pdir_list: [{ dir_list: [{ dir_key }] }] };
  const inDrive = [
    download.download_url,
    picture.ext_info!.thumb_url,
    (await user.command('DiskFilePackageDownload', pack)).download_url,
    (await user.command('DiskFileDocDownloadAbs', file_list[1])).download_url,
  ];
  // Proves that the four addresses work and do show the word, before their silence is tested
  // below.
  for (const text of await contentsAt(inDrive, download)) expect(text).toContain('secret');

  await user.command('SafeBoxMoveIn', { dir_list: [{ dir_key }] });
  const behind = <Request>(safe_req: Request) => ({ safe_req, safe_token });
  const listed = await user.command('SafeBoxDirBatchList', behind({ dir_list: [{ dir_key }] }));
  const inSafebox = [
    listed.safe_rsp!.dir_list![0].file_list![0].ext_info!.thumb_url,
    (await user.command('SafeBoxFileBatchDownload', behind({ file_list }))).safe_rsp!.file_list![0]
      .download_url,
    (await user.command('SafeBoxFilePackDownload', behind(pack))).safe_rsp!.download_url,
    (await user.command('SafeBoxFileDocPreview', behind(file_list[1]))).safe_rsp!.download_url,
  ];
  for (const text of await contentsAt(inSafebox, download)) expect(text).toContain('secret');

  // 306 s is one second past the lifetime in SafeTokens, so every token issued so far is dead and
  // the user no longer counts as present.
  now += 306_000;
  for (const text of await contentsAt([...inDrive, ...inSafebox], download)) {
    expect(text).not.toContain('secret');
  }
});

it('lets downloads go on behind the lock by addresses that end soon, and nothing else', async () => {
  const { dir_key, file_list } = await fillDrive();
  let { safe_token } = await createSafebox(user, 'open');
  await user.command('SafeBoxMoveIn', { dir_list: [{ dir_key }] });
  // Each answer brings a fresh token, which the next call uses; this keeps transfers going after
  // the first token has ended.
  const ask = async (files = file_list) => {
    const request = { safe_req: { file_list: files }, safe_token };
    const answer = await user.command('SafeBoxFileBatchDownload', request);
    safe_token = answer.safe_token!;
    return answer.safe_rsp!.file_list![0];
  };
  const listing = { safe_req: { dir_list: [{ dir_key }] }, safe_token };
  const listed = await user.command('SafeBoxDirBatchList', listing);
  const picture = listed.safe_rsp!.dir_list![0].file_list![0].ext_info!.thumb_url;
  const early = await ask();
  now += 290_000;
  // At 290 s the first token still holds, so this empty request can fetch a successor. Its
  // undefined result is ignored.
  await ask([]);
  now += 16_000;
  const late = await ask();
  // It is now 306 s, and the oldest live token dates from 290 s. An address allowed at 306 s
  // passes hasHeldSince, as 290 <= 306, while those allowed at 0 s fail.
  const texts = await contentsAt([picture, early.download_url, late.download_url], late);
  expect(texts.map((text) => text.includes('secret'))).toEqual([false, false, true]);
  await expect(
    user.command('FileSearchbyKeyWord', { keyword: 'secret', location: 1 }),
  ).rejects.toMatchObject({ ret: resultCodes.safeTokenEnded });
});

it.each(['locked', 'open on another machine'])(
  'tells no command a name while it is %s',
  async (state) => {
    const { dir_key, file_list } = await fillDrive();
    const other = await service.signInUser('mira');
    // In the second state the token belongs to the other session, and `user` sends it all the
    // same. SafeTokens compares the session too, so it opens nothing for `user`.
    const { safe_token, top } = await createSafebox(state === 'locked' ? user : other, 'open');
    const items = { dir_list: [{ dir_key }, { dir_key: top }], file_list };
    const fields = {
      ...items,
      ...file_list[0],
      dir_key,
      file_item: file_list[1],
      dst_pdir_key: user.mainFolder,
      filename: 'guess',
      file_sha,
      file_size: content.length,
      keyword: 'ecre',
      lib_id: 2,
    };
    const variants = [{}, { location: 1 }, { type: 10, lib_id: 1 }, { dir_list: [dir_key] }];
    const tellers = async (names: CommandName[]) => {
      const found = new Set<string>();
      for (const name of names) {
        for (const variant of variants) {
          const request = { ...fields, ...variant, safe_req: fields, safe_token };
          // A request that doesn't fit the command's fields can't even be sent.
          const answer = await (async () => user.command(name, request as never))().catch(String);
          // Refusals are searched as well, since catch(String) has turned them into text: an error
          // that quotes a name counts as telling it.
          if (JSON.stringify(answer).includes('secret')) found.add(name);
        }
      }
      return [...found];
    };
    const reading: CommandName[] = [
      'DiskDirBatchList',
      'DiskFileBatchQuery',
      'LibDirPathGet',
      'LibNewPageListGet',
      'GetRecentFeedDayList',
      'FileSearchbyKeyWord',
      'DiskFileUpload',
    ];
    // The control: before the move each of these commands does show the word, so the empty list
    // below means something. A Set keeps the order of insertion, so the lists can be compared
    // directly.
    expect(await tellers(reading)).toEqual(reading);

    await user.command('SafeBoxMoveIn', { dir_list: [{ dir_key }] });
    if (state === 'locked') now += 306_000;
    // Taken from the protocol's own table, so a newly added command is tested without a change
    // here.
    const all = Object.keys(commandNumbers) as CommandName[];
    // Twice: what one command has copied or moved out, another would show.
    expect(await tellers([...reading, ...all, ...reading])).toEqual([]);
    // The file must still exist under its name, or the commands might have told nothing because
    // one of them had removed it.
    expect(service.store.files.byKey(file_list[0].file_id!)).toMatchObject({ name: 'secret.jpg' });
    expect(
      (await user.command('DiskDirQuery', { dir_key: user.mainFolder })).total_file_count,
    ).toBe(0);
    expect(logged.join()).not.toContain('secret');
  },
);

it('takes uploads while it is locked, but confirms no guessed name and replaces nothing', async () => {
  const { dir_key, file_list } = await fillDrive();
  const { top } = await createSafebox(user, 'open');
  await user.command('SafeBoxMoveIn', { dir_list: [{ dir_key }] });
  const place = { pdir_key: dir_key, filename: 'secret.txt' };
  const emptied = { ...place, file_size: 0, file_exist_option: 3 };
  const versionInside = () => service.store.files.byKey(file_list[1].file_id!)!.version;
  const guess = { ...place, filename: 'secret.jpg', file_sha, file_size: content.length };
  // While the safebox is open this upload replaces the file, which brings it to version 2; the
  // same upload is repeated after the lock.
  await user.command('DiskFileUpload', emptied);
  expect(versionInside()).toBe(2);

  now += 306_000;
  const added = await user.command('DiskFileUpload', emptied);
  expect(added).toMatchObject({ file_exist: true, filename: 'secret.txt', file_version: 1 });
  // The answer repeats the requested name, yet the file is stored under another one. If the answer
  // gave the stored name, it would confirm that "secret.txt" is taken.
  expect(service.store.files.byKey(added.file_id!)!.name).not.toBe('secret.txt');
  expect(versionInside()).toBe(2);
  // Same name and same content as the picture inside: the different id shows that the upload was
  // not matched with it.
  expect((await user.command('DiskFileUpload', guess)).file_id).not.toBe(file_list[0].file_id);
  await expect(
    user.command('DiskDirCreate', { pdir_key: top, dir_name: 'secret folder' }),
  ).rejects.toMatchObject({ ret: resultCodes.safeTokenEnded });
});

it("moves in only the drive's own items, and out only into the drive", async () => {
  const { dir_key } = await fillDrive();
  const dir_list = [{ dir_key }];
  await expect(user.command('SafeBoxMoveIn', { dir_list })).rejects.toMatchObject({
    ret: resultCodes.noSafebox,
  });
  const { safe_token, top } = await createSafebox(user, 'open');
  const stranger = await service.addUser('stranger');
  await createSafebox(stranger, 'open');
  // The command itself succeeds and the refusal sits in the item, with the code of a folder that
  // is gone, so the stranger doesn't learn that it exists.
  const stolen = await stranger.command('SafeBoxMoveIn', { dir_list });
  expect(stolen.dir_list![0].retcode).toBe(resultCodes.folderGone);

  await user.command('SafeBoxMoveIn', { dir_list });
  const moveOut = (dst_pdir_key: string) =>
    user.command('SafeBoxMoveOut', { safe_req: { dir_list, dst_pdir_key }, safe_token });
  // `top` lies in the safebox itself, so it is no valid destination. The refused move leaves the
  // folder in place, and the next one can succeed.
  await expect(moveOut(top)).rejects.toMatchObject({ ret: resultCodes.otherSpace });
  await moveOut(user.mainFolder);
  const pictures = await user.command('LibNewPageListGet', { lib_id: 2 });
  expect(pictures.FileItem_items!.map(({ filename }) => filename)).toEqual(['secret.jpg']);
});
