/*
 * Tries groups from the outside, with commands and web addresses against a started test service.
 * Before each test Mira owns a group that Tom has joined, and the helpers below act on that shared
 * `group`. The tests cover who pays for a file, what a member may destroy, what ends with a
 * membership, and how space is freed. A few look into the store or hold back `commits.begin` to
 * see a state between two steps.
 */
import { hash } from 'node:crypto';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { AccountStatus } from '@protocol/accountStatus';
import { packed } from '../../tests/samples/archives';
import { photo } from '../../tests/samples/photos';
import { browserCookie, post, startTestService, type TestService, type TestUser } from '../testing';
import { addGroup, type TestGroup } from './testing';

const REPLACE = 3;
/**
 * An archive without entries is just its 22-byte end record.
 */
const SIZE_OF_EMPTY_ZIP = 22;
let service: TestService;
let mira: TestUser;
let tom: TestUser;
let group: TestGroup;

beforeEach(async () => {
  service = await startTestService();
  onTestFinished(() => service.remove());
  [mira, tom] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  group = await addGroup(service, 'trip', mira, [tom]);
});

/** Announces the file, and answers what sends its bytes. */
async function announce(user: TestUser, filename: string, text: string, pdir_key = group.key) {
  // `file_size` is taken from the text's length, which equals its size in bytes as long as the
  // test texts are plain ASCII.
  const { check_key } = await user.command('ShareDirFileUpload', {
    owner: group.owner,
    pdir_key,
    filename,
    file_sha: hash('sha1', text),
    file_size: text.length,
    file_exist_option: REPLACE,
  });
  const query = `check_key=${check_key}&uin=${user.tickets.uin}&offset=0`;
  // Handing back a function lets a test change something between the announcement and the bytes,
  // as the one about `late.txt` does.
  return () => post(`${service.address}/upload?${query}`, text, {});
}
const upload = async (...file: Parameters<typeof announce>) => (await announce(...file))();

async function list(user: TestUser, dir_key = group.key) {
  const { disk_dir_batch_list_msg_rsp: answer } = await user.command('ShareDirAllList', {
    owner: group.owner,
    disk_dir_batch_list_msg_req: { dir_list: [{ dir_key, sort_field: 1, get_abstract_url: true }] },
  });
  // The defaults come first, so a list that the answer leaves out is an empty one and can be
  // spread or mapped.
  return { dir_list: [], file_list: [], ...answer!.dir_list![0] };
}
const namesIn = async (user: TestUser) => {
  const { dir_list, file_list } = await list(user);
  // Folders come before files, which the exact comparisons below depend on.
  return [...dir_list.map((item) => item.dir_name), ...file_list.map((item) => item.filename)];
};
const groupsOf = async (user: TestUser) =>
  (await user.command('ShareDirDirList', {})).dir_list ?? [];
const usedBy = async (user: TestUser) => (await user.command('DiskUserInfoGet', {})).used_space;
const leave = (user: TestUser) =>
  user.command('ShareDirDirLeave', { dir_key: group.key, uin: user.tickets.uin });

it("charges the owner for a member's file, and tells the others until they have looked", async () => {
  // Mira looks first, so that a red dot afterwards can come from nothing but Tom's upload.
  await list(mira);
  await upload(tom, 'plan.txt', 'north');
  // `north` has 5 bytes. They count against Mira as owner, though Tom sent them.
  expect([await usedBy(mira), await usedBy(tom)]).toEqual([5, 0]);
  // The one who did it gets no red dot for their own deed.
  expect(await groupsOf(tom)).toMatchObject([{ has_red_dot: 0, user_count: 2, file_count: 1 }]);
  expect(await groupsOf(mira)).toMatchObject([
    { has_red_dot: 1, recent_op_info: { desc: 'tom上传了“plan.txt”' } },
  ]);
  // This listing is also the look that clears Mira's red dot, so the order of these two lines
  // matters.
  expect((await list(mira)).file_list).toMatchObject([{ ext_info: { upload_nickname: 'tom' } }]);
  expect(await groupsOf(mira)).toMatchObject([{ has_red_dot: 0 }]);

  // With 5 of 8 bytes used, another 5 don't fit. The member learns that the owner's space is full,
  // the owner that their own is.
  service.store.accounts.setTotalSpace(mira.tickets.uin, 8);
  const { ownerSpaceFull, noSpaceLeft } = resultCodes;
  await expect(upload(tom, 'more.txt', 'south')).rejects.toMatchObject({ ret: ownerSpaceFull });
  await expect(upload(mira, 'more.txt', 'south')).rejects.toMatchObject({ ret: noSpaceLeft });

  // The 5 stored bytes now exceed a quota of 1, and the account is frozen besides. Even reading by
  // another member is then refused.
  service.store.accounts.setTotalSpace(mira.tickets.uin, 1);
  service.store.accountStates.set(mira.tickets.uin, AccountStatus.frozen);
  await expect(list(tom)).rejects.toMatchObject({ ret: resultCodes.ownerRestricted });
});

it('lets a member destroy nothing that came from another, and the owner everything', async () => {
  const { owner } = group;
  const make = async (dir_name: string) =>
    (await tom.command('ShareDirSubDirCreate', { owner, pdir_key: group.key, dir_name })).dir_key!;
  // Tom made both folders, but `mixed` holds a file of Mira's and `own` one of his. That alone
  // decides which of them he can delete.
  await upload(mira, 'hers.txt', 'deep', await make('mixed'));
  await upload(tom, 'his.txt', 'deeper', await make('own'));
  await upload(mira, 'plan.txt', 'north');
  await upload(tom, 'plan.txt', 'south');
  // Tom asked to replace, but replacing needs the right to change Mira's file. His upload is kept
  // beside it under a new name.
  expect(await namesIn(tom)).toEqual(expect.arrayContaining(['plan.txt', 'plan(1).txt']));

  // Asks to delete everything in the top folder. What is Tom's goes, and the rest stays without
  // the command failing.
  await tom.command('ShareDirDirFileBatchDelete', { owner, ...(await list(tom)) });
  // The drive's own command names no group, yet must not get further than the group's command did.
  await tom.command('DiskDirFileBatchDelete', await list(tom));
  const { file_id, file_sha } = (await list(tom)).file_list[0];
  await expect(
    tom.command('ShareDirFileModify', { owner, file_id, dst_filename: 'mine.txt' }),
  ).rejects.toMatchObject({ ret: resultCodes.notOwnGroupItem });
  // The hash shows that the remaining `plan.txt` is still Mira's, with `north` in it.
  expect([await namesIn(tom), file_sha]).toEqual([['mixed', 'plan.txt'], hash('sha1', 'north')]);
  for (const refused of [tom.command('ShareDirDirDelete', { owner }), leave(mira)]) {
    await expect(refused).rejects.toMatchObject({ ret: resultCodes.notAllowed });
  }

  // The owner removes what Tom couldn't, including the folder that he made, and the used space
  // returns to 0.
  await mira.command('ShareDirDirFileBatchDelete', { owner, ...(await list(mira)) });
  expect([await namesIn(mira), await usedBy(mira)]).toEqual([[], 0]);
});

it('lets a member delete what they have unpacked there', async () => {
  // Unpacking makes nested folders as well as a file. Each must count as Tom's, or the folder
  // `days` could not be deleted by him.
  const archive = service.addFile(tom.mainFolder, 'a.zip', packed('zip', { 'days/first/a': 'a' }));
  const order = { src_file_id: archive.key, dst_pdir_key: group.key };
  const task = await tom.command('FilePreviewCompressedFileDecompress', order);
  const ask = () => tom.command('FilePreviewCompressedFileProgressQuery', task);
  // Asks again until the status is 0, since the unpacking goes on after the order was answered.
  while ((await ask()).decompress_status !== 0);
  expect(await namesIn(mira)).toEqual(['days']);
  await tom.command('ShareDirDirFileBatchDelete', { owner: group.owner, ...(await list(tom)) });
  expect(await namesIn(mira)).toEqual([]);
});

// Runs the same checks for both ways of losing the group: leaving it, and its being disbanded by
// the owner.
it.each([
  ['has left', () => leave(tom)],
  [
    'lost it when it was disbanded',
    () => mira.command('ShareDirDirDelete', { owner: group.owner }),
  ],
])('ends every address, upload and invitation of a member who %s', async (_how, part) => {
  const { owner } = group;
  const file_id = service.addFile(group.key, 'beach.jpg', await photo(1, 60, 40)).key;
  const file_list = [{ file_id }];
  const [download] = (await tom.command('ShareDirFileBatchDownload', { owner, file_list }))
    .file_list!;
  // All addresses are collected while Tom is a member. The point is that what was given out
  // earlier stops working, not just that new requests are refused.
  const addresses = [
    download.download_url,
    `${(await list(tom)).file_list[0].ext_info!.thumb_url}?size=64`,
    (await tom.command('ShareDirFileAbs', { owner, file_id })).download_url,
    (await tom.command('ShareDirPkgDownload', { owner, pdir_list: [{ file_list }] })).download_url,
    `${service.address}/trans?fileId=${file_id}`,
    await group.invite(tom),
  ];
  // One header carries both the download's own cookie and Tom's browser session, so no address
  // fails for lack of a cookie.
  const cookie = `${download.cookie_name}=${download.cookie_value}; ${await browserCookie(service, tom)}`;
  const givesSomething = async (address = '') => {
    const answer = await fetch(address, { headers: { cookie } });
    // The length matters because an archive with nothing in it could still be answered with an OK
    // status.
    return answer.ok && (await answer.arrayBuffer()).byteLength > SIZE_OF_EMPTY_ZIP;
  };
  const opened = () => Promise.all(addresses.map(givesSomething));
  const send = await announce(tom, 'late.txt', 'late');
  // Every address must work first; otherwise the refusals after the parting would prove nothing.
  expect(await opened()).toEqual(addresses.map(() => true));

  await part();
  // The upload was announced in time but its bytes arrive too late. The stored names at the end
  // show that no file came of it.
  await send();
  expect(await opened()).toEqual(addresses.map(() => false));
  expect(await groupsOf(tom)).toEqual([]);
  expect(service.store.database.prepare('SELECT name FROM files').pluck().all()).not.toContain(
    'late.txt',
  );
});

it('opens no invitation anew when the member who gave it comes back', async () => {
  // The first invitation is Tom's, the second Mira's, who is the default inviter.
  const [address, own] = [await group.invite(tom), await group.invite()];
  await leave(tom);
  const join = async (user: TestUser, url: string) =>
    fetch(url, { method: 'POST', headers: { cookie: await browserCookie(service, user) } });
  // Tom returns through Mira's invitation. His own earlier one must stay closed even though he is
  // a member again.
  expect((await join(tom, own)).ok).toBe(true);
  expect((await join(await service.addUser('eve'), address)).ok).toBe(false);
  // Mira and Tom make two; Eve did not get in.
  expect((await groupsOf(mira))[0]).toMatchObject({ user_count: 2 });
});

it('saves nothing through an invitation, and does not say that it did', async () => {
  // The last part of an invitation's address is its share key, which a command for saving ordinary
  // shares would accept as input.
  const share_key = (await group.invite()).split('/').at(-1);
  const order = { share_key, dst_pdir_key: tom.mainFolder };
  await expect(tom.command('ZyvoSharePartSaveData', order)).rejects.toMatchObject({
    ret: resultCodes.notAllowed,
  });
});

// Both ways of removal must give the space back at once, whether the whole group goes or a folder
// in it.
it.each([
  ['disbanded group', () => mira.command('ShareDirDirDelete', { owner: group.owner })],
  [
    'deleted folder',
    async () =>
      mira.command('ShareDirDirFileBatchDelete', { owner: group.owner, ...(await list(mira)) }),
  ],
])("frees its owner's space from a %s before the files are gone", async (_, remove) => {
  const made = { owner: group.owner, pdir_key: group.key, dir_name: 'days' };
  const { dir_key } = await mira.command('ShareDirSubDirCreate', made);
  const { key } = service.addFile(dir_key!, 'a', 10);
  // Keeps the freeing from ever starting, so the file's record is still there while the space
  // already counts as unused.
  vi.spyOn(service.store.commits, 'begin').mockResolvedValue();
  await remove();
  expect(service.store.files.byKey(key)).toBeDefined();
  expect(await usedBy(mira)).toBe(0);
});

it('leaves nothing of a disbanded group but the copies that were saved from it', async () => {
  const { owner } = group;
  const made = { owner, pdir_key: group.key, dir_name: 'days' };
  const { dir_key } = await mira.command('ShareDirSubDirCreate', made);
  // Without an option the second creation answers the existing folder; with option 1, below, the
  // taken name is refused.
  expect((await mira.command('ShareDirSubDirCreate', made)).dir_key).toBe(dir_key);
  const isNew = { ...made, file_exist_option: 1 };
  await expect(mira.command('ShareDirSubDirCreate', isNew)).rejects.toMatchObject({
    ret: resultCodes.folderNameTaken,
  });
  // 250 files of 10 bytes make the 2500 that Tom's saved copies weigh at the end.
  for (let day = 0; day < 250; day += 1) service.addFile(dir_key!, `day ${day}`, 10);
  const saving = { owner, dir_list: [{ dir_key }], dst_pdir_key: tom.mainFolder };
  await tom.command('ShareDirDirFileCopyToZyvo', saving);
  // What was deleted from it last is not freed yet.
  vi.spyOn(service.store.commits, 'begin').mockReturnValueOnce();
  // The stub answers a single call, so freeing after the disbanding can run for real and must also
  // take what this deletion left.
  await mira.command('ShareDirDirFileBatchDelete', { owner, dir_list: [{ dir_key }] });
  await mira.command('ShareDirDirDelete', { owner });

  expect([await usedBy(mira), await usedBy(tom)]).toEqual([0, 2500]);
  const kinds = () => service.store.database.prepare('SELECT kind FROM spaces').pluck().all();
  // The freeing goes on after the command was answered, hence the polling. What remains is one
  // drive each for Mira and Tom.
  await expect.poll(kinds).toEqual(['drive', 'drive']);
});
