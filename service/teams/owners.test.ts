/*
 * Tests who has which level on a team's folders after these are moved, copied, deleted, restored
 * or shared, and what an owner keeps when an editor takes something away. The accounts and the
 * service are shared by all tests, while beforeEach makes a new team with the folders project and
 * own. Tests act through the client's commands and then read the levels from the store with
 * levelsOn, so an expected list gives the owner, the editor and the other member in that order.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { TeamLevel } from '../store/teams';
import { startTestService, type TestService, type TestUser } from '../testing';
import { addTeam, type TestTeam } from './testing';

const { owner: OWNER, edit: EDIT, upload: UPLOAD, read: READ } = TeamLevel;

let service: TestService;
let creator: TestUser;
let owner: TestUser;
let editor: TestUser;
let other: TestUser;
let team: TestTeam;
/** Belongs to the owner, and the editor may edit it. */
let project: string;
/** The editor's own, of which nobody else knows. */
let own: string;

beforeAll(async () => {
  service = await startTestService();
  const names = ['creator', 'owner', 'editor', 'other'];
  [creator, owner, editor, other] = await Promise.all(names.map((name) => service.addUser(name)));
});
afterAll(() => service.remove());
// A new team for each test keeps rights, folders and deleted files of one test out of the next,
// although the service goes on running.
beforeEach(() => {
  team = addTeam(service, 'design', creator, [owner, editor, other]);
  project = team.addFolder('project', [
    [owner, OWNER],
    [editor, EDIT],
  ]);
  own = team.addFolder('own', [[editor, OWNER]]);
});

/**
 * Undefined stands for a member who has no right to the folder. The creator is left out.
 */
const levelsOn = (key: string) => {
  const { folders, teamLevels } = service.store;
  return [owner, editor, other].map(({ tickets }) =>
    teamLevels.of(tickets.uin, folders.byKey(key)!),
  );
};
const move = (who: TestUser, item: object, dst_pdir_key: string) =>
  who.command('DiskDirFileBatchMove', { ...item, dst_pdir_key });

// The last column holds the levels of the owner and the editor after the move. An editor's move
// leaves the owner their right even inside the editor's own folder, while a manager's move there
// takes it away.
it.each([
  ['an editor has moved it', () => editor, () => own, [OWNER, EDIT]],
  ['an editor has moved it within their folder', () => editor, () => project, [OWNER, EDIT]],
  ['a manager has moved it to the top', () => creator, () => team.top, [OWNER, undefined]],
  ['a manager has given it away', () => creator, () => own, [undefined, OWNER]],
])('knows whose a folder is after %s', async (_case, who, target, levels) => {
  // Lies two levels below project and has no rights of its own, so what owner and editor may do
  // there comes from project.
  const plans = team.addFolder('plans', [], team.addFolder('year', [], project));
  const asked = { dir_key_list: [plans], dst_pdir_key: target() };
  // Asked before the move, because the answer foretells who would lose sight of the folder.
  const { dir_basic_info_list: told } = await who().command('ZyvoTeamDirBasicInfoBatchGet', asked);
  await move(who(), { dir_list: [{ dir_key: plans }] }, target());
  expect(levelsOn(plans)).toEqual([...levels, undefined]);
  const losing = told![0].losing_sight_list!.map(({ nickname }) => nickname);
  // The owner must be named as losing sight exactly in the case where no level is left to them.
  expect(losing.includes('owner')).toBe(levels[0] === undefined);
});

const restore = (who: TestUser, item: object, dst_pdir_key: string) =>
  who.command('DiskRecycleDirFileBatchRestore', { ...item, dst_pdir_key });

it('leaves the owner a folder that an editor deletes, and restores elsewhere', async () => {
  const dir_key = team.addFolder('plans', [], project);
  await editor.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  await restore(editor, { dir_list: [{ recycle_dir_key: dir_key }] }, own);
  // The folder now lies in the editor's own, yet it still belongs to the owner, and the editor has
  // no more than editing there.
  expect(levelsOn(dir_key)).toEqual([OWNER, EDIT, undefined]);
});

it('leaves the owner a copy of a file that an editor takes to their own folder', async () => {
  const deleted = async () =>
    (await owner.command('ZyvoTeamRecycleList', {}, team.head)).file_list!.map(
      (file) => file.file_id!,
    );
  const plan = { file_list: [{ file_id: service.addFile(project, 'plan.txt', 10).key }] };
  // Still within the owner's folder, so no copy is left among the deleted files.
  await move(editor, plan, team.addFolder('year', [], project));
  expect(await deleted()).toEqual([]);
  await move(editor, plan, own);
  // The number is how many copies the owner still finds afterwards. When the editor restores the
  // copy to their own folder, one remains for the owner; when the owner restores it to project,
  // none does.
  for (const [who, target, copies] of [
    [editor, own, 1],
    [owner, project, 0],
  ] as const) {
    const [copy] = await deleted();
    const { file_list } = await restore(who, { file_list: [{ recycle_file_id: copy }] }, target);
    expect(file_list).toMatchObject([{ retcode: 0 }]);
    expect(await deleted()).toHaveLength(copies);
  }
  const { folders, files } = service.store;
  // Paired by position with the names below: own holds the moved file and the restored one,
  // renamed to plan(1).txt, and project has the owner's.
  const places = [own, own, project].map((key) => folders.byKey(key)!.id);
  const names = ['plan.txt', 'plan(1).txt', 'plan.txt'];
  expect(places.map((id, place) => files.inFolder(id, names[place])?.size)).toEqual([10, 10, 10]);
});

it('lets nobody fill a team by that', async () => {
  const file_list = [{ file_id: service.addFile(project, 'plan.txt', 10).key }];
  // Leaves the team without a free byte, so the copy that the move would leave to the owner no
  // longer fits.
  const full = 'UPDATE spaces SET total_space = used_space WHERE id = ?';
  service.store.database.prepare(full).run(team.uin);
  const answer = await move(editor, { file_list }, own);
  // The refusal stands at the file in the answer; the command itself does not fail.
  expect(answer.file_list).toMatchObject([{ retcode: resultCodes.teamSpaceFull }]);
});

// The last column holds the levels on salaries, the closed folder, after year was brought to the
// place. The other member may edit common, but must not get into salaries by that.
it.each([
  ['copy', 'common', [UPLOAD, UPLOAD, undefined]],
  ['copy', 'own', [undefined, OWNER, undefined]],
  ['move', 'common', [OWNER, EDIT, undefined]],
] as const)(
  'opens no closed folder by a %s of the one around it to a %s one',
  async (...values) => {
    const [deed, place, levels] = values;
    const { folders, teamLevels, teams } = service.store;
    // Rights are stored by the group's id, while 0 is its number within the team.
    const everybody = { group: teams.group(team.uin, 0)!.id };
    const set = (key: string, level: number) =>
      teamLevels.set(folders.byKey(key)!, everybody, level);
    const common = team.addFolder('common', [[other, EDIT]]);
    set(common, UPLOAD);
    const year = team.addFolder('year', [], project);
    // Level 0 for everybody closes the folder, and the editor has a right of their own to it.
    set(team.addFolder('salaries', [[editor, EDIT]], year), 0);
    const request = { dir_list: [{ dir_key: year }], dst_pdir_key: { common, own }[place] };
    const command = deed === 'copy' ? 'DiskDirFileBatchCopy' : 'DiskDirFileBatchMove';
    await editor.command(command, request);
    // Looked up by name, since a copied folder has a key of its own.
    const brought = folders.inFolder(folders.byKey(request.dst_pdir_key)!.id, 'year')!;
    expect(levelsOn(folders.inFolder(brought.id, 'salaries')!.key)).toEqual(levels);
  },
);

it('opens to nobody else by a copy what its reader finds in a folder that is closed', async () => {
  const common = team.addFolder(
    'common',
    [owner, editor, other].map((user) => [user, UPLOAD]),
  );
  const year = team.addFolder('year', [[other, READ]], project);
  // Closed to all three, the one who copies included, though island inside it is open to them.
  const closed = team.addFolder(
    'closed',
    [owner, editor, other].map((user) => [user, 0]),
    year,
  );
  team.addFolder('island', [[other, READ]], closed);
  const request = { dir_list: [{ dir_key: year }], dst_pdir_key: common };
  await other.command('DiskDirFileBatchCopy', request);
  const { folders } = service.store;
  const copy = folders.inFolder(folders.byKey(common)!.id, 'year')!;
  expect(levelsOn(copy.key)).toEqual([UPLOAD, UPLOAD, UPLOAD]);
  // The reader cannot see closed, so the copy has island directly below year. The editor had no
  // way to island before and gets none through the copy, although common lets them upload.
  expect(levelsOn(folders.inFolder(copy.id, 'island')!.key)).toEqual([UPLOAD, undefined, UPLOAD]);
});

const change = (who: TestUser, dir_key: string, request: object) =>
  who.command('ZyvoTeamDirUserBatchOp', { dir_key, ...request }, team.head);
const [ADD, SET, TAKE_OFF] = [1, 2, 3];

it('keeps a member out of a folder from which they were taken, whoever comes to the one above', async () => {
  const plans = team.addFolder('plans', [[other, READ]], project);
  await change(creator, plans, { op_type: TAKE_OFF, member_uin_list: [other.tickets.uin] });
  // Everybody now has reading on project, which would reach down to plans if the member had not
  // been taken off there.
  await change(creator, project, { op_type: ADD, member_group_id_list: [0] });
  expect([levelsOn(project)[2], levelsOn(plans)[2]]).toEqual([READ, undefined]);
  // Adding the group to plans itself lifts that, which adding it above did not.
  await change(creator, plans, { op_type: ADD, member_group_id_list: [0] });
  expect(levelsOn(plans)[2]).toBe(READ);
});

// A row gives the level expected at the end and the changes that lead to it, starting from a group
// with editing. The member's own level goes before the group's, and being taken off outlasts a new
// level for the group, but not a later adding of the group.
it.each([
  [
    'set to reading',
    READ,
    [
      [ADD, 'other'],
      [SET, 'other', READ],
    ],
  ],
  ['taken off', undefined, [[TAKE_OFF, 'other']]],
  ['added beside it', EDIT, [[ADD, 'other']]],
  [
    'taken off, before it gets another level',
    undefined,
    [
      [TAKE_OFF, 'other'],
      [SET, 'group', UPLOAD],
    ],
  ],
  [
    'taken off, before it is added',
    READ,
    [
      [TAKE_OFF, 'group'],
      [TAKE_OFF, 'other'],
      [ADD, 'group'],
    ],
  ],
  [
    'taken off after that',
    undefined,
    [
      [TAKE_OFF, 'group'],
      [ADD, 'group'],
      [TAKE_OFF, 'other'],
    ],
  ],
] as const)(
  'knows the level of a member whose group may edit a folder: %s',
  async (_case, level, changes) => {
    const plans = team.addFolder('plans', [], project);
    const group = { member_group_id_list: [0] };
    await change(creator, plans, { op_type: ADD, ...group, auth_level: EDIT });
    for (const [op_type, who, auth_level] of changes) {
      // The group is number 0, everybody, so the other member belongs to it without being put in.
      const whom = who === 'group' ? group : { member_uin_list: [other.tickets.uin] };
      await change(creator, plans, { op_type, ...whom, auth_level });
    }
    expect(levelsOn(plans)[2]).toBe(level);
  },
);

it('opens nothing to a member who comes back, nor what was copied of it meanwhile', async () => {
  const plans = team.addFolder('plans', [], project);
  const user_uin_list = [other.tickets.uin];
  await change(creator, project, { op_type: ADD, member_group_id_list: [0] });
  // Taking the member off plans must hold through leaving and coming back.
  await change(creator, plans, { op_type: TAKE_OFF, member_uin_list: user_uin_list });
  await change(creator, own, { op_type: ADD, member_uin_list: user_uin_list });
  await creator.command('ZyvoTeamUserBatchDelete', { user_uin_list }, team.head);
  const year = team.addFolder('year', [], project);
  const copied = { dir_list: [{ dir_key: plans }], dst_pdir_key: year };
  // Copied while the member is away, so the copy has to carry along that they were taken off.
  await creator.command('DiskDirFileBatchCopy', copied);
  await creator.command('ZyvoTeamUserAdd', { user_uin_list }, team.head);
  const { folders } = service.store;
  const copy = folders.inFolder(folders.byKey(year)!.id, 'plans')!.key;
  const levels = [project, year, plans, copy, own].map((key) => levelsOn(key)[2]);
  // In the order of the keys above. Reading on project and year comes from the group of everybody.
  // The right to own was the member's personal one, and it ended when they left.
  expect(levels).toEqual([READ, READ, undefined, undefined, undefined]);
});

it('shows an owner all that lies in their folder, also what they have handed over', async () => {
  const plans = team.addFolder('plans', [], project);
  const handOver = { op_type: SET, member_uin_list: [other.tickets.uin], auth_level: OWNER };
  await change(owner, plans, handOver);
  const shutOut = { op_type: TAKE_OFF, member_uin_list: [owner.tickets.uin] };
  await expect(change(other, plans, shutOut)).rejects.toMatchObject({
    ret: resultCodes.teamFolderFixed,
  });
  // Handing plans over leaves the former owner with editing, and the new owner cannot take that
  // from them while it lies in their project.
  expect(levelsOn(plans)).toEqual([EDIT, EDIT, OWNER]);
  const { dir_list } = await owner.command('DiskDirFileBatchDelete', {
    dir_list: [{ dir_key: project }],
  });
  // Owning project is enough to delete it, although plans inside belongs to somebody else.
  expect(dir_list).toMatchObject([{ retcode: 0 }]);
});

it.each([READ, EDIT])(
  'lets no editor clear away what they took from its owner, who has the level %i there',
  async (level) => {
    const file_list = [{ file_id: service.addFile(project, 'plan.txt', 10).key }];
    const target = team.addFolder('target', [
      [editor, OWNER],
      [owner, level],
    ]);
    await move(editor, { file_list }, target);
    // The moved file has kept its id. The editor now finds two deleted files: this one and the
    // copy that the move left to the owner.
    await editor.command('DiskDirFileBatchDelete', { file_list });
    const deleted = async (who: TestUser) =>
      (await who.command('ZyvoTeamRecycleList', {}, team.head)).file_list!;
    const all = (await deleted(editor)).map(({ file_id }) => ({ file_id }));
    const { file_list: cleared } = await editor.command('DiskRecycleDirFileClear', {
      file_list: all,
    });
    // One of the two may be cleared and the other not. Sorting makes the check independent of the
    // order in which they are listed.
    expect(cleared!.map(({ retcode }) => retcode).sort()).toEqual([0, resultCodes.notAllowed]);
    expect(await deleted(owner)).toMatchObject([{ filename: 'plan.txt' }]);
  },
);
