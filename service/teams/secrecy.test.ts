/*
 * Checks, by sending commands to a started service, that what is closed to one member of a team
 * stays out of their searches, counts, sizes, listings, paths, archives and copies. One service,
 * one team and one tree of folders are built before the tests and shared by them, so whatever a
 * test leaves behind is there for the next. Several cases ask the same as the creator, to show
 * that the hidden things do exist. Later tests rename, delete and set new levels on parts of that
 * tree, and the last takes the member out of the team, so the order of the tests matters.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import type { Store } from '../store';
import type { Folder } from '../store/folders';
import { TeamLevel } from '../store/teams';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';
import { addTeam, type TestTeam } from './testing';

let service: TestService;
let creator: TestUser;
let member: TestUser;
let team: TestTeam;
/** The member edits `shared`, but not its folder `closed`; of `closed top` they may only see `island`. */
let folders: Record<'shared' | 'plain' | 'closed' | 'closedTop' | 'island', string>;

beforeAll(async () => {
  service = await startTestService();
  [creator, member] = await Promise.all([service.addUser('creator'), service.addUser('member')]);
  team = addTeam(service, 'design', creator, [member]);
  // Each pair gives a member a level on the new folder, where 0 shuts them out. A folder without a
  // pair follows its parent: `plain` can be edited like `shared`, while `closedTop`, straight
  // under the team's top, stays hidden from the member.
  const shared = team.addFolder('note shared', [[member, TeamLevel.edit]]);
  const closed = team.addFolder('note secret', [[member, 0]], shared);
  const closedTop = team.addFolder('note secret top');
  folders = {
    shared,
    closed,
    closedTop,
    plain: team.addFolder('note plain', [], shared),
    island: team.addFolder('note island', [[member, TeamLevel.read]], closedTop),
  };
  service.addFile(shared, 'note.txt', Buffer.from('a common note'));
  service.addFile(closed, 'note secret.txt', Buffer.from('a secret note'));
  // The folder of this picture has no level of its own, so it is hidden merely by being inside
  // `closed`. Its size of 5000 would stand out in a sum that took it in by mistake.
  service.addFile(team.addFolder('note secret inner', [], closed), 'note secret.jpg', 5000);
  service.addFile(folders.island, 'note on the island.txt', Buffer.from('an open note'));
});
afterAll(() => service.remove());

/**
 * Boils an answer down to its total and its names. A hit carries either a folder or a file, so the
 * name comes from whichever is present, and sorting frees the expectations from the order of the
 * answer.
 */
const search = async (user: TestUser, type?: number) => {
  const request = { keyword: 'note', type };
  const answer = await user.command('FileSearchbyKeyWord', request, team.head);
  const hits = answer.search_result_list ?? [];
  return {
    total: answer.total_number,
    names: hits.map(({ dir_item, file_item }) => dir_item?.dir_name ?? file_item?.filename).sort(),
  };
};

it('finds and counts only what the member may know of', async () => {
  expect(await search(member)).toEqual({
    total: 5,
    names: ['note island', 'note on the island.txt', 'note plain', 'note shared', 'note.txt'],
  });
  // The creator finds six folders and four files with the keyword in their names. The member's
  // five are missing `closed`, its inner folder, `closedTop` and the two files with a secret name,
  // and the total must shrink along with the names.
  expect((await search(creator)).total).toBe(10);
  const texts = await search(member, 10);
  expect(texts.names).toEqual(['note on the island.txt', 'note.txt']);
});

// The table is built before `beforeAll` has run, so `creator` and the store may only be touched
// inside these functions, which are called during the test. Each returns an iterator that does its
// work step by step.
it.each([
  ['deleted', ({ recycleBin }: Store, year: Folder) => recycleBin.putFolder(year, 1000)],
  [
    'taken to a drive',
    ({ trees, folders }: Store, year: Folder) =>
      trees.move(year, folders.byKey(creator.mainFolder)!, year.name),
  ],
])('finds nothing in a closed folder while that is being %s', async (_, begin) => {
  const year = team.addFolder('note year', [], folders.closedTop);
  // Three nested folders match the keyword and none has a level of its own. A half-finished step
  // that cut one loose from its closed parent would therefore show up as a new hit.
  team.addFolder('note salaries', [], team.addFolder('note pay', [], year));
  const found = await search(member);
  const { store } = service;
  const steps = begin(store, store.folders.byKey(year)!);
  // Searches before the first step and again after each step that is not the last, so the states
  // in between are looked at too, and not just the tree before the work begins.
  do expect(await search(member)).toEqual(found);
  while (!steps.next().done);
});

it('counts the pictures that the member may know of, and shows none of the others as a cover', async () => {
  // Reads the count and the cover of the first group. There has to be a group even when the member
  // may see no picture, since the first expectation is a count of 0 without a cover.
  const groupOf = async (user: TestUser) => {
    const [{ total_count, file_item }] = (await user.command('LibGetPicGroup', {}, team.head))
      .groups!;
    return [total_count, file_item?.filename];
  };
  expect(await groupOf(member)).toEqual([0, undefined]);
  const { key } = service.addFile(folders.island, 'note open.png', 10);
  expect([await groupOf(member), await groupOf(creator)]).toEqual([
    [1, 'note open.png'],
    [2, 'note secret.jpg'],
  ]);
  // Takes the picture away again, so that the island goes back to holding its one text file for
  // the tests that follow.
  await creator.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
});

it('measures a folder without what is closed in it', async () => {
  const size = await member.command('DiskDirQuery', { dir_key: folders.shared });
  // The one folder is `plain` and the one file is `note.txt`, whose text is 13 bytes long. The
  // closed folder inside would add its own 13 bytes and the picture's 5000, and the second command
  // below must arrive at the same 13.
  expect(size).toMatchObject({ total_dir_count: 1, total_file_count: 1, total_file_size: 13 });
  const request = { dir_list: [folders.shared], get_all: true };
  const { dir_info_list } = await member.command('LibGetDirDetail', request);
  expect(dir_info_list).toEqual([{ dir_key: folders.shared, total_file_size: 13 }]);
});

it('shows a folder whose parent is closed where its member can reach it', async () => {
  // Lists the team's top as the given user sees it and puts the total in front of the names, so
  // that a total which counts hidden folders fails along with a wrong list.
  const list = async (user: TestUser, more = {}) => {
    const wanted = { dir_key: team.top, sort_field: 1, ...more };
    const answer = await user.command('DiskDirBatchList', { dir_list: [wanted] });
    const [{ dir_list, total_dir_count }] = answer.dir_list!;
    return [total_dir_count, ...dir_list!.map(({ dir_name }) => dir_name)];
  };
  // The island really lies in `closedTop`, which the member cannot see, so for them it moves up to
  // the top. The creator finds it in its parent instead, and gets `note secret top` here.
  expect(await list(member)).toEqual([2, 'note island', 'note shared']);
  // Starting at 1 skips the island, yet the total stays 2: it counts what the member may see, not
  // what the page holds.
  expect(await list(member, { start: 1, count: 5 })).toEqual([2, 'note shared']);
  expect(await list(creator)).toEqual([2, 'note secret top', 'note shared']);
  const { dir_list } = await member.command('DiskDirBatchList', {
    dir_list: [{ dir_key: folders.shared }],
  });
  expect(dir_list![0].dir_list!.map(({ dir_name }) => dir_name)).toEqual(['note plain']);
});

it('hands out no closed folder to whoever makes one of its name', async () => {
  // With this option, making a folder whose name is taken answers with the key of the one already
  // there, as `plain` shows. For a closed folder that would give its key away, so the command has
  // to refuse instead.
  const merging = { pdir_key: folders.shared, file_exist_option: 2 };
  const make = (dir_name: string) =>
    member.command('DiskDirCreate', { ...merging, dir_name }, team.head);
  await expect(make('note secret')).rejects.toMatchObject({ ret: resultCodes.folderNameTaken });
  expect((await make('note plain')).dir_key).toBe(folders.plain);
});

const clearVault = (dir_key: string) =>
  creator.command('DiskRecycleDirFileClear', { dir_list: [{ dir_key }] });

// The three cases differ in what becomes of the closed folder between the deletion of its file and
// the file's return. In the last one the member makes the namesake, so they would see the file if
// it simply landed in there.
it.each([
  ['still deleted', () => {}],
  ['gone for ever', clearVault],
  [
    'gone, with another by its name there',
    async (vault: string) => {
      await clearVault(vault);
      const namesake = { pdir_key: folders.shared, dir_name: 'vault' };
      await member.command('DiskDirCreate', namesake, team.head);
    },
  ],
])('keeps a restored file secret whose closed folder is %s', async (_case, meanwhile) => {
  const vault = team.addFolder('vault', [[member, 0]], folders.shared);
  const { key } = service.addFile(vault, 'salaries.txt');
  // The file is deleted before its folder and by a command of its own, which lets it be restored
  // by its own key while the folder stays away.
  await creator.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  await creator.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: vault }] });
  await meanwhile(vault);
  const restored = { file_list: [{ recycle_file_id: key }] };
  const { file_list } = await creator.command('DiskRecycleDirFileBatchRestore', restored);
  expect(file_list).toMatchObject([{ retcode: 0 }]);
  const query = { file_list: [{ file_id: key }] };
  const [found] = (await creator.command('DiskFileBatchQuery', query)).file_list!;
  const path = (await creator.command('LibDirPathGet', { dir_key: found.pdir_key })).items!;
  // The pattern has no end mark, so a folder with something added to its name passes as well. What
  // counts is that the file returns below `shared`, where the member may edit, and is still kept
  // from them by the query that follows.
  expect(path.map(({ dir_name }) => dir_name).join('/')).toMatch(/^design\/note shared\/vault/);
  expect((await member.command('DiskFileBatchQuery', query)).file_list).toEqual([]);
  const { store } = service;
  // Deletes whatever folders of that name the case has left, whether old, new or the member's, so
  // that the next case starts without one and `shared` keeps its contents for later tests.
  const vaults = store.folders.list(store.folders.byKey(folders.shared)!.id);
  const dir_list = vaults.filter(({ name }) => name.startsWith('vault'));
  await creator.command('DiskDirFileBatchDelete', {
    dir_list: dir_list.map((each) => ({ dir_key: each.key })),
  });
});

it('keeps from whom it was closed what came back before its folder', async () => {
  const plans = team.addFolder('plans', [[member, TeamLevel.edit]]);
  const { key } = service.addFile(plans, 'plan.txt');
  await creator.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  await creator.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: plans }] });
  const restore = (request: object) => creator.command('DiskRecycleDirFileBatchRestore', request);
  await restore({ file_list: [{ recycle_file_id: key }] });
  const find = async () =>
    (await member.command('DiskFileBatchQuery', { file_list: [{ file_id: key }] })).file_list!;
  // Taking the first entry fails if the list is empty, so this also proves that the member can see
  // the restored file at this point. Its folder is read from the answer, not assumed to be
  // `plans`.
  const [{ pdir_key: dir_key }] = await find();
  const takenOff = { dir_key, op_type: 3, member_uin_list: [member.tickets.uin] };
  await creator.command('ZyvoTeamDirUserBatchOp', takenOff, team.head);
  // `plans` was shared with the member when it was deleted. Its return must not bring back their
  // sight of the file, since they have just been taken off the folder that holds it.
  await restore({ dir_list: [{ recycle_dir_key: plans }] });
  expect(await find()).toEqual([]);
  const dir_list = [plans, dir_key].map((each) => ({ dir_key: each }));
  await creator.command('DiskDirFileBatchDelete', { dir_list });
});

it('tells before a move who would come to see a folder, and who no longer', async () => {
  // Asks what a move would change without making it, so the tree stays the same from case to case.
  // Each list becomes one string of names, and an empty string means that nobody gains or loses
  // sight.
  const change = async (folder: string, dst_pdir_key: string) => {
    const request = { dir_key_list: [folder], dst_pdir_key };
    const answer = await creator.command('ZyvoTeamDirBasicInfoBatchGet', request);
    const [{ gaining_sight_list: gaining, losing_sight_list: losing }] =
      answer.dir_basic_info_list!;
    return [gaining, losing].map((some) => some!.map(({ nickname }) => nickname).join());
  };
  const { plain, shared, closed, closedTop, island } = folders;
  // A folder without levels of its own takes those of its new place: `closedTop` would open up
  // inside `shared`, and `plain` would close both in `closedTop` and at the top. `closed` and
  // `island` have their own level for the member, so moving them changes nothing.
  expect(await change(closedTop, shared)).toEqual(['member', '']);
  expect(await change(plain, closedTop)).toEqual(['', 'member']);
  expect(await change(plain, team.top)).toEqual(['', 'member']);
  expect(await change(closed, closedTop)).toEqual(['', '']);
  expect(await change(island, shared)).toEqual(['', '']);
  const deleted = team.addFolder('deleted', [], shared);
  await creator.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: deleted }] });
  // A deleted folder is compared with the place it was deleted from: back into `shared` nothing
  // changes, while at the top the member would lose it.
  expect(await change(deleted, shared)).toEqual(['', '']);
  expect(await change(deleted, team.top)).toEqual(['', 'member']);
  const asked = { dir_key_list: [closed], dst_pdir_key: shared };
  await expect(member.command('ZyvoTeamDirBasicInfoBatchGet', asked)).rejects.toBeDefined();
  // Neither the folder itself nor one inside it can be the target, so both are refused before an
  // answer is given.
  for (const target of [shared, plain])
    await expect(change(shared, target)).rejects.toMatchObject({
      ret: resultCodes.folderIntoItself,
    });
});

it('leaves closed folders out of paths, packages and copies', async () => {
  const { items } = await member.command('LibDirPathGet', { dir_key: folders.island });
  expect(items!.map(({ dir_name }) => dir_name)).toEqual(['design', 'note island']);
  const headers = { cookie: await browserCookie(service, member) };
  const page = await fetch(`${service.address}/disk/folder/${folders.island}`, { headers });
  // The `s` flag lets the dots run across line breaks, so the look-ahead covers the whole page and
  // not just its first line.
  expect(await page.text()).toMatch(/^(?!.*secret).*note island/s);
  const { tasks } = service.store;
  // Puts a finished task straight into the store, so that no download has to run. The path in the
  // task list is then worked out for the member and must leave out `closedTop`.
  const task = tasks.add({
    kind: 'offline',
    uin: member.tickets.uin,
    caller: '{}',
    input: JSON.stringify({ kind: 'link', url: 'https://example.org/a' }),
  });
  tasks.setState(task, JSON.stringify({ result: { folderKey: folders.island } }));
  tasks.setStatus(task, 'done');
  const { task_list } = await member.command('OdGetTaskList', {});
  expect(task_list).toMatchObject([{ dir_path: 'design/note island' }]);

  // It is listed in the shared folder, next to one of the same name.
  const raised = team.addFolder('note plain', [[member, TeamLevel.read]], folders.closed);
  service.addFile(raised, 'raised.txt', Buffer.from('a raised note'));
  const chosen = { dir_list: [{ dir_key: folders.shared }] };
  const offer = await member.command(
    'ZyvoTeamFilePackageDownload',
    { pdir_list: [chosen] },
    team.head,
  );
  const cookie = `${offer.cookie_name}=${offer.cookie_value}`;
  const archive = await (await fetch(offer.download_url!, { headers: { cookie } })).text();
  expect(archive).toContain('a common note');
  // The raised folder lies in `closed` but turns up in `shared`, where a `note plain` already
  // exists, and so it gets a number in the archive. Names and contents are both looked up in the
  // archive read as text.
  expect(archive).toMatch(/note shared\/note plain\(1\)\/raised.txt.*a raised note/s);
  expect(archive).not.toContain('secret');

  await member.command('DiskDirFileBatchCopy', { ...chosen, dst_pdir_key: member.mainFolder });
  const { dir_total, file_total } = await member.command('DiskUserInfoGet', {});
  // The copies are `shared`, `plain` and the raised folder, with `note.txt` and `raised.txt` in
  // them. A fourth folder or third file would mean that something closed had been copied into the
  // member's drive.
  expect({ dir_total, file_total }).toEqual({ dir_total: 3, file_total: 2 });
});

it('lets nobody delete or move along what they may not edit', async () => {
  const chosen = { dir_list: [{ dir_key: folders.shared }, { dir_key: folders.plain }] };
  const { dir_list } = await member.command('DiskDirFileBatchDelete', chosen);
  // Both folders can be edited by the member, but `shared` holds things that cannot, so deleting
  // it would take those along. Renaming it below is allowed, as that leaves its contents alone.
  // From here on `plain` is deleted and `shared` has another name.
  expect(dir_list!.map(({ retcode }) => retcode)).toEqual([resultCodes.notAllowed, 0]);
  const renamed = { dir_key: folders.shared, dst_dir_name: 'note renamed' };
  await member.command('DiskDirAttrModify', renamed);
});

it('lets nobody restore what they could not delete, nor clear away what is not theirs', async () => {
  const lost = team.addFolder('lost', [], folders.shared);
  const withSecret = team.addFolder('lost with a secret', [], folders.shared);
  team.addFolder('secret', [[member, 0]], withSecret);
  // `own` is the inner folder, which is called `plans`; the member owns its parent and so may
  // clear it away for good.
  const own = team.addFolder('plans', [], team.addFolder('own', [[member, TeamLevel.owner]]));
  const dir_list = [withSecret, lost, own].map((dir_key) => ({ dir_key }));
  await creator.command('DiskDirFileBatchDelete', { dir_list });
  const bin = await member.command('ZyvoTeamRecycleList', {}, team.head);
  const names = bin.dir_list!.map(({ dir_name }) => dir_name);
  // The bin still holds folders from earlier tests, hence the filter. `lost with a secret` is
  // missing because a closed folder went into the bin with it.
  expect(names.filter((name) => name!.startsWith('lost'))).toEqual(['lost']);

  const restored = await member.command('DiskRecycleDirFileBatchRestore', {
    dir_list: [{ recycle_dir_key: withSecret }],
    dst_pdir_key: folders.shared,
  });
  const cleared = await member.command('ZyvoTeamRecycleDirFileClear', { dir_list }, team.head);
  const codes = [...restored.dir_list!, ...cleared.dir_list!].map(({ retcode }) => retcode);
  const { notAllowed } = resultCodes;
  // The first code is from the restoring, the other three from the clearing, in the order of
  // `dir_list`. For `lost`, being able to edit is enough to see it in the bin but not to clear it.
  expect(codes).toEqual([notAllowed, notAllowed, notAllowed, 0]);
});

it('takes a folder whose parent is hidden from where its member saw it', async () => {
  team.addFolder('note boat', [[member, TeamLevel.edit]], folders.closedTop);
  const listing = await member.command('DiskDirBatchList', { dir_list: [{ dir_key: team.top }] });
  const boat = listing.dir_list![0].dir_list!.find(({ dir_name }) => dir_name === 'note boat')!;
  // The request names the parent that the listing showed, not the hidden one where the folder
  // lies. The command must accept that, or the member could not delete what they see.
  const { dir_list } = await member.command('DiskDirFileBatchDelete', {
    dir_list: [{ dir_key: boat.dir_key, pdir_key: boat.pdir_key ?? team.top }],
  });
  expect(dir_list).toMatchObject([{ retcode: 0 }]);
});

it('follows groups, hand-overs and levels that are set anew', async () => {
  const { store } = service;
  const level = (key: string) => store.teamLevels.of(member.tickets.uin, store.folders.byKey(key)!);
  const change = (dir_key: string, request: object) =>
    creator.command('ZyvoTeamDirUserBatchOp', { dir_key, ...request }, team.head);
  const uins = [member.tickets.uin];

  // The member belongs to group 0, so a level for the group reaches them. In `op_type`, 1 adds, 2
  // changes and 3 takes away.
  await change(folders.closedTop, { op_type: 1, member_group_id_list: [0] });
  expect([level(folders.closedTop), level(folders.island)]).toEqual([60, 60]);
  await change(folders.closedTop, { op_type: 1, member_uin_list: uins, auth_level: 40 });
  expect([level(folders.closedTop), level(folders.island)]).toEqual([40, 60]);
  // The change to 40 just before left the island at 60. With `need_recursion` the new level also
  // replaces what is set further down, so both end at 50.
  const anew = { op_type: 2, member_uin_list: uins, auth_level: 50, need_recursion: true };
  await change(folders.closedTop, anew);
  expect([level(folders.closedTop), level(folders.island)]).toEqual([50, 50]);
  await change(folders.island, { op_type: 3, member_uin_list: uins, member_group_id_list: [0] });
  expect([level(folders.closedTop), level(folders.island)]).toEqual([50, undefined]);
  for (const who of [{ member_uin_list: uins }, { member_group_id_list: [0] }]) {
    const late = change(folders.island, { op_type: 2, ...who, auth_level: 40 });
    await expect(late).rejects.toMatchObject({ ret: resultCodes.teamLevelGone });
  }

  // Giving somebody 30 hands the folder over to them. An owner cannot be taken off, as the refusal
  // below shows, and when the creator takes the folder back the former owner is left with 40 and
  // keeps their access.
  const handOver = { op_type: 2, member_uin_list: uins, auth_level: 30 };
  await change(folders.closedTop, handOver);
  expect(level(folders.closedTop)).toBe(30);
  const owners = await creator.command('ZyvoTeamDirBasicInfoBatchGet', {
    dir_key_list: [folders.closedTop],
  });
  expect(owners.dir_basic_info_list).toMatchObject([
    {
      manager_info_list: [{ record_name: 'member' }],
      team_manager_info_list: [{ record_name: 'creator' }],
    },
  ]);
  await expect(
    change(folders.closedTop, { op_type: 3, member_uin_list: uins }),
  ).rejects.toMatchObject({ ret: resultCodes.teamFolderFixed });
  const back = { op_type: 2, member_uin_list: [creator.tickets.uin], auth_level: 30 };
  await change(folders.closedTop, back);
  expect(level(folders.closedTop)).toBe(40);
});

it('ends addresses and uploads with the membership, and gives the creator what the member owned', async () => {
  const dir_key = team.addFolder('of the member', [[member, TeamLevel.owner]]);
  const file = service.addFile(dir_key, 'plan.txt', Buffer.from('plan'));
  const file_list = [{ file_id: file.key }];
  const { file_list: items } = await member.command(
    'ZyvoTeamFileBatchDownload',
    { file_list },
    team.head,
  );
  const [{ download_url, cookie_name, cookie_value }] = items!;
  const fetchFile = async () =>
    (await fetch(download_url!, { headers: { cookie: `${cookie_name}=${cookie_value}` } })).status;
  expect(await fetchFile()).toBe(200);
  // Size and digest match the four bytes sent later, so the upload has no other reason to fail
  // than the lost membership.
  const upload = await member.command('DiskFileUpload', {
    pdir_key: dir_key,
    filename: 'late.txt',
    file_size: 4,
    file_sha: createHash('sha1').update('late').digest('hex'),
  });

  const user_uin_list = [member.tickets.uin];
  // Both the address and the upload were obtained while the member still belonged to the team.
  // They must be checked again when used, or they would go on working after the removal.
  await creator.command('ZyvoTeamUserBatchDelete', { user_uin_list }, team.head);
  expect(await fetchFile()).toBe(403);
  const road = `${service.address}/upload?check_key=${upload.check_key}&uin=${member.tickets.uin}`;
  const sent = await fetch(`${road}&offset=0`, { method: 'POST', body: 'late' });
  expect(((await sent.json()) as { retcode: number }).retcode).not.toBe(0);
  const { dir_list } = await creator.command('DiskDirBatchList', { dir_list: [{ dir_key }] });
  expect(dir_list![0].file_list!.map(({ filename }) => filename)).toEqual(['plan.txt']);
  const owners = { dir_key_list: [dir_key] };
  const { dir_basic_info_list } = await creator.command('ZyvoTeamDirBasicInfoBatchGet', owners);
  expect(dir_basic_info_list![0].manager_info_list).toMatchObject([
    { record_name: 'creator', auth_level: 30 },
  ]);
});
