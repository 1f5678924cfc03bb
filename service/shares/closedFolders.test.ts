/*
 * Shares a team folder whose subfolder is closed to one person, changes that person's standing by
 * the command of the case, and fetches the link's page again. The closed subfolder has to be
 * absent both before and after the change. The cases use one service and the same three users, but
 * each builds its own team, so no level carries over.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { TeamLevel } from '../store/teams';
import { addTeam } from '../teams/testing';
import { startTestService, type TestService, type TestUser } from '../testing';

const [ADD, TAKE_OFF] = [1, 3];

let service: TestService;
let creator: TestUser;
let maker: TestUser;
let other: TestUser;

beforeAll(async () => {
  service = await startTestService();
  const names = ['creator', 'maker', 'other'];
  [creator, maker, other] = await Promise.all(names.map((name) => service.addUser(name)));
});
afterAll(() => service.remove());

it.each([
  ['the maker of the link manages the team', () => maker, 'ZyvoTeamUserModify'],
  ['a member manages the team', () => other, 'ZyvoTeamUserModify'],
  ['a member has been put out', () => other, 'ZyvoTeamUserBatchDelete'],
  ['one has been put out who had their own level', () => other, 'ZyvoTeamUserBatchDelete', true],
] as const)(
  'keeps a closed folder out of a link when %s',
  async (_case, who, name, isNamed?: boolean) => {
    const team = addTeam(service, 'design', creator, [maker, other]);
    const common = team.addFolder('common');
    const salaries = team.addFolder('salaries', [], common);
    const change = (dir_key: string, request: object) =>
      creator.command('ZyvoTeamDirUserBatchOp', { dir_key, ...request }, team.head);
    await change(common, { op_type: ADD, member_group_id_list: [0] });
    const { uin } = who().tickets;
    // Gives the person a level of their own on the outer folder, so that being put out has that
    // entry to deal with as well.
    if (isNamed) await change(common, { op_type: ADD, member_uin_list: [uin] });
    await change(salaries, { op_type: TAKE_OFF, member_uin_list: [uin] });
    const link = { dir_list: [{ dir_key: common }] };
    const { raw_url } = await maker.command('ZyvoShareAddV2', link, team.head);
    const page = async () => (await fetch(`${raw_url}?dir=${common}`)).text();
    expect(await page()).not.toContain('salaries');
    const request = { user_uin: uin, auth_level: TeamLevel.manager, user_uin_list: [uin] };
    await creator.command(name, request, team.head);
    const after = await page();
    // Shows that the link still opens. Without this, a page that had ended would pass the next
    // check too.
    expect(after).toContain('common');
    expect(after).not.toContain('salaries');
  },
);
