/*
 * Checks through the service's commands who may do what in a team. The first test gives one member
 * each level in turn on a new folder, sends a command as that member and compares its success with
 * the level that the table asks for; a refusal must also change nothing and give nothing away. The
 * second sends changes to the team itself as a member, a manager and the creator. Lower numbers
 * grant more. All cases share one service and one team, so what one of them does is still there
 * for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resultCodes, type CommandMessages, type CommandName } from '@protocol';
import { TeamLevel } from '../store/teams';
import { CommandError, startTestService, type TestService, type TestUser } from '../testing';
import { addTeam, type TestTeam } from './testing';

let service: TestService;
let creator: TestUser;
let manager: TestUser;
let member: TestUser;
let other: TestUser;
let team: TestTeam;

beforeAll(async () => {
  service = await startTestService();
  [creator, manager, member, other] = await Promise.all(
    ['creator', 'manager', 'member', 'other'].map((name) => service.addUser(name)),
  );
  team = addTeam(service, '设计部', creator, [member, other], [manager]);
});
afterAll(() => service.remove());

/** A folder with a folder and a file in it, and one into which the member may put things. */
interface Place {
  folder: string;
  inner: string;
  file: string;
  /**
   * Upload is given here whatever the level on the folder, so that a move into it depends on the
   * rights to what is moved.
   */
  target: string;
}

/**
 * Counted up for each place, so that names at the top don't repeat and one that slips into an
 * answer is found by its digit.
 */
let places = 0;
function addPlace(level: number): Place {
  places += 1;
  // Level 0 means no entry at all. The inner folder never gets one, so what the member may do
  // there comes down from this folder.
  const folder = team.addFolder(`secret ${places}`, level ? [[member, level]] : []);
  return {
    folder,
    inner: team.addFolder('secret inner', [], folder),
    file: service.addFile(folder, 'secret.txt', 10).key,
    target: team.addFolder(`target ${places}`, [[member, TeamLevel.upload]]),
  };
}

type Case<Name extends CommandName = CommandName> = [
  Name,
  number,
  (place: Place) => CommandMessages[Name]['request'],
];
/**
 * Checks each request against the type of its own command and then widens it, so that different
 * commands fit in one table.
 */
const needs = <Name extends CommandName>(level: number, name: Name, request: Case<Name>[2]) =>
  [name, level, request] as Case;

const items = ({ inner, file }: Place) => ({
  dir_list: [{ dir_key: inner }],
  file_list: [{ file_id: file }],
});
const newFile = { filename: 'new.txt', file_size: 0 };

// The level before each name is the weakest that suffices. The copy goes to the member's own
// drive, so that only reading the source is in question.
it.each([
  needs(TeamLevel.read, 'DiskDirBatchList', ({ folder }) => ({ dir_list: [{ dir_key: folder }] })),
  needs(TeamLevel.read, 'ZyvoTeamDirList', ({ folder }) => ({ dir_key: folder })),
  needs(TeamLevel.read, 'DiskDirQuery', ({ folder }) => ({ dir_key: folder })),
  needs(TeamLevel.read, 'LibDirPathGet', ({ inner }) => ({ dir_key: inner })),
  needs(TeamLevel.read, 'DiskFileBatchDownload', items),
  needs(TeamLevel.read, 'ZyvoTeamFileBatchDownload', items),
  needs(TeamLevel.read, 'DiskFilePackageDownload', (place) => ({ pdir_list: [items(place)] })),
  needs(TeamLevel.read, 'ZyvoTeamFilePackageDownload', (place) => ({ pdir_list: [items(place)] })),
  needs(TeamLevel.read, 'ZyvoTeamFileDocDownloadAbs', ({ file }) => ({ file_id: file })),
  needs(TeamLevel.read, 'DiskFileCloudPlay', ({ file }) => ({ file_id: file })),
  needs(TeamLevel.read, 'ZyvoTeamDirUserList', ({ folder }) => ({ dir_key: folder })),
  needs(TeamLevel.read, 'ZyvoTeamDirBasicInfoBatchGet', ({ inner }) => ({ dir_key_list: [inner] })),
  needs(TeamLevel.read, 'DiskDirFileBatchCopy', (place) => ({
    ...items(place),
    dst_pdir_key: member.mainFolder,
  })),
  needs(TeamLevel.upload, 'DiskDirCreate', ({ folder }) => ({ pdir_key: folder, dir_name: 'new' })),
  needs(TeamLevel.upload, 'ZyvoTeamDirCreate', ({ inner }) => ({
    pdir_key: inner,
    dir_name: 'new',
  })),
  needs(TeamLevel.upload, 'DiskFileUpload', ({ folder }) => ({ ...newFile, pdir_key: folder })),
  needs(TeamLevel.upload, 'ZyvoTeamDirFileCopyFromZyvo', ({ folder }) => ({
    file_list: [{ file_id: ownFile() }],
    dst_pdir_key: folder,
  })),
  needs(TeamLevel.edit, 'DiskDirAttrModify', ({ folder }) => ({
    dir_key: folder,
    dst_dir_name: `renamed ${folder}`,
  })),
  needs(TeamLevel.edit, 'ZyvoTeamDirAttrModify', ({ inner }) => ({
    dir_key: inner,
    dst_dir_name: 'renamed',
  })),
  needs(TeamLevel.edit, 'DiskFileRename', ({ file }) => ({ file_id: file, filename: 'renamed' })),
  needs(TeamLevel.edit, 'ZyvoTeamFileRename', ({ file }) => ({ file_id: file, filename: 'other' })),
  needs(TeamLevel.edit, 'DiskDirFileBatchDelete', items),
  needs(TeamLevel.edit, 'ZyvoTeamDirFileBatchDeleteEx', items),
  needs(TeamLevel.edit, 'DiskDirFileBatchMove', (place) => ({
    ...items(place),
    dst_pdir_key: place.target,
  })),
  needs(TeamLevel.owner, 'ZyvoTeamDirUserBatchOp', ({ inner }) => ({
    dir_key: inner,
    member_uin_list: [other.tickets.uin],
    op_type: 1,
  })),
])('%s needs the level %i', async (name, needed, request) => {
  // Each level gets a new place, since a command that succeeds may have renamed, moved or deleted
  // what it was given.
  for (const level of [0, 60, 50, 40, 30]) {
    const place = addPlace(level);
    const before = await contentOf(place);
    const answer = await member
      .command(name, request(place) as never, team.head)
      .catch((error: Error) => {
        if (!(error instanceof CommandError)) throw error;
        return { retcode: error.ret };
      });
    const text = JSON.stringify(answer);
    // A code can stand deep in the answer, so the whole text is searched: a single one that
    // doesn't begin with 0 makes the command count as refused.
    const isDone = !/"retcode":[^0]/.test(text);
    // Where 40 is needed, 40 and 30 must succeed, and 0, 60 and 50 must not. The level stands in
    // both lists so that a failure shows it.
    expect([level, isDone]).toEqual([level, level > 0 && level <= needed]);
    if (isDone) continue;
    expect(text).not.toMatch(/secret \d|download_url/);
    expect(await contentOf(place)).toEqual(before);
  }
});

function ownFile(): string {
  return service.addFile(member.mainFolder, `mine ${places} ${Math.random()}`, 10).key;
}

async function contentOf({ folder, inner, target }: Place) {
  const dir_list = [team.top, folder, inner, target].map((dir_key) => ({ dir_key }));
  // Asked as the creator, so that the view doesn't depend on the level being tested. The top and
  // the target are included to catch what was added there.
  const { dir_list: listings } = await creator.command('DiskDirBatchList', { dir_list });
  const { dir_basic_info_list: holders } = await creator.command('ZyvoTeamDirBasicInfoBatchGet', {
    dir_key_list: [folder, inner],
  });
  return { listings, holders };
}

it('lets only managers change the top, members and groups, and only the creator their own', async () => {
  const uin = () => other.tickets.uin;
  const { member_group_info: group } = await creator.command(
    'ZyvoTeamMemberGroupAdd',
    { member_group_name: '一组' },
    team.head,
  );
  const member_group_id = group!.member_group_id;
  // Each case begins with the highest number that may do it; with 0 none of the three may. The
  // group is deleted only after the cases that change it.
  const cases: [number, CommandName, object][] = [
    [20, 'DiskDirCreate', { pdir_key: team.top, dir_name: 'top' }],
    [20, 'DiskFileUpload', { ...newFile, pdir_key: team.top }],
    [20, 'ZyvoTeamGroupModify', { member_group_id, member_group_name: '二组' }],
    [20, 'ZyvoTeamGroupMemberOp', { member_group_id, member_uin_list: [uin()], op_type: 1 }],
    [20, 'ZyvoTeamUserModify', { user_uin: uin(), record_name: '小林' }],
    [20, 'ZyvoTeamUserModify', { user_uin: uin(), auth_level: 40 }],
    [20, 'ZyvoTeamUserAdd', { user_uin_list: [uin()] }],
    [20, 'ZyvoTeamModifyTeam', { team_name: '设计中心' }],
    [20, 'ZyvoTeamModifyTeam', { view_watermark_flag: true }],
    [20, 'ZyvoTeamMemberGroupDel', { member_group_id }],
    [10, 'ZyvoTeamModifyTeam', { mail_addr: 'lin@example.org' }],
    [10, 'ZyvoTeamUserModify', { user_uin: creator.tickets.uin, record_name: '林一' }],
    [0, 'ZyvoTeamUserModify', { user_uin: creator.tickets.uin, auth_level: 40 }],
    [0, 'ZyvoTeamUserBatchDelete', { user_uin_list: [manager.tickets.uin] }],
    [0, 'ZyvoTeamUserBatchDelete', { user_uin_list: [creator.tickets.uin] }],
    [0, 'ZyvoTeamModifyTeam', { phone_number: '13900000000' }],
  ];
  for (const [needed, name, request] of cases) {
    // The weakest comes first. When the group is deleted, the member is refused, the manager
    // succeeds, and the creator then finds it gone.
    for (const [level, user] of [
      [40, member],
      [20, manager],
      [10, creator],
    ] as const) {
      // Manager and creator both succeed in making a folder at the top, so each needs another
      // name.
      const dir_name = `top ${level}`;
      const wanted = 'dir_name' in request ? { ...request, dir_name } : request;
      const end = await user.command(name, wanted as never, team.head).then(
        () => 'done',
        (error: CommandError) => error.ret,
      );
      const isLast = name === 'ZyvoTeamMemberGroupDel' && level === 10;
      const expected = isLast ? resultCodes.teamGroupGone : 'done';
      if (level <= needed) expect([name, level, end]).toEqual([name, level, expected]);
      else expect([name, level, end]).not.toContain('done');
    }
  }
});
