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
beforeEach(() => {
  team = addTeam(service, 'design', creator, [owner, editor, other]);
  project = team.addFolder('project', [
    [owner, OWNER],
    [editor, EDIT],
  ]);
  own = team.addFolder('own', [[editor, OWNER]]);
});

const levelsOn = (key: string) => {
  const { folders, teamLevels } = service.store;
  return [owner, editor, other].map(({ tickets }) =>
    teamLevels.of(tickets.uin, folders.byKey(key)!),
  );
};
const move = (who: TestUser, item: object, dst_pdir_key: string) =>
  who.command('DiskDirFileBatchMove', { ...item, dst_pdir_key });

it.each([
  ['an editor has moved it', () => editor, () => own, [OWNER, EDIT]],
  ['an editor has moved it within their folder', () => editor, () => project, [OWNER, EDIT]],
  ['a manager has moved it to the top', () => creator, () => team.top, [OWNER, undefined]],
  ['a manager has given it away', () => creator, () => own, [undefined, OWNER]],
])('knows whose a folder is after %s', async (_case, who, target, levels) => {
  const plans = team.addFolder('plans', [], team.addFolder('year', [], project));
  const asked = { dir_key_list: [plans], dst_pdir_key: target() };
  const { dir_basic_info_list: told } = await who().command('ZyvoTeamDirBasicInfoBatchGet', asked);
  await move(who(), { dir_list: [{ dir_key: plans }] }, target());
  expect(levelsOn(plans)).toEqual([...levels, undefined]);
  const losing = told![0].losing_sight_list!.map(({ nickname }) => nickname);
  expect(losing.includes('owner')).toBe(levels[0] === undefined);
});

const restore = (who: TestUser, item: object, dst_pdir_key: string) =>
  who.command('DiskRecycleDirFileBatchRestore', { ...item, dst_pdir_key });

it('leaves the owner a folder that an editor deletes, and restores elsewhere', async () => {
  const dir_key = team.addFolder('plans', [], project);
  await editor.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  await restore(editor, { dir_list: [{ recycle_dir_key: dir_key }] }, own);
  expect(levelsOn(dir_key)).toEqual([OWNER, EDIT, undefined]);
});

it('leaves the owner a copy of a file that an editor takes to where they cannot change it', async () => {
  const deleted = async () =>
    (await owner.command('ZyvoTeamRecycleList', {}, team.head)).file_list!.map(
      (file) => file.file_id!,
    );
  const plan = { file_list: [{ file_id: service.addFile(project, 'plan.txt', 10).key }] };
  await move(editor, plan, team.addFolder('year', [], project));
  expect(await deleted()).toEqual([]);
  await move(editor, plan, own);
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
  const places = [own, own, project].map((key) => folders.byKey(key)!.id);
  const names = ['plan.txt', 'plan(1).txt', 'plan.txt'];
  expect(places.map((id, place) => files.inFolder(id, names[place])?.size)).toEqual([10, 10, 10]);
});

it('lets nobody fill a team by that', async () => {
  const file_list = [{ file_id: service.addFile(project, 'plan.txt', 10).key }];
  const full = 'UPDATE spaces SET total_space = used_space WHERE id = ?';
  service.store.database.prepare(full).run(team.uin);
  const answer = await move(editor, { file_list }, own);
  expect(answer.file_list).toMatchObject([{ retcode: resultCodes.teamSpaceFull }]);
});

it.each([
  ['copy', 'common', [UPLOAD, UPLOAD, undefined]],
  ['copy', 'own', [undefined, OWNER, undefined]],
  ['move', 'common', [OWNER, EDIT, undefined]],
] as const)(
  'opens no closed folder by a %s of the one around it to a %s one',
  async (...values) => {
    const [deed, place, levels] = values;
    const { folders, teamLevels, teams } = service.store;
    const everybody = { group: teams.group(team.uin, 0)!.id };
    const set = (key: string, level: number) =>
      teamLevels.set(folders.byKey(key)!, everybody, level);
    const common = team.addFolder('common', [[other, EDIT]]);
    set(common, UPLOAD);
    const year = team.addFolder('year', [], project);
    set(team.addFolder('salaries', [[editor, EDIT]], year), 0);
    const request = { dir_list: [{ dir_key: year }], dst_pdir_key: { common, own }[place] };
    const command = deed === 'copy' ? 'DiskDirFileBatchCopy' : 'DiskDirFileBatchMove';
    await editor.command(command, request);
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
  expect(levelsOn(folders.inFolder(copy.id, 'island')!.key)).toEqual([UPLOAD, undefined, UPLOAD]);
});

it('keeps a member out of a folder from which they were taken, whoever comes to the one above', async () => {
  const plans = team.addFolder('plans', [[other, READ]], project);
  const change = (dir_key: string, request: object) =>
    creator.command('ZyvoTeamDirUserBatchOp', { dir_key, ...request }, team.head);
  await change(plans, { op_type: 3, member_uin_list: [other.tickets.uin] });
  await change(project, { op_type: 1, member_group_id_list: [0] });
  expect([levelsOn(project)[2], levelsOn(plans)[2]]).toEqual([READ, undefined]);
  await change(plans, { op_type: 1, member_group_id_list: [0] });
  expect(levelsOn(plans)[2]).toBe(READ);
});
