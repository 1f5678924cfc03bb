/*
 * Drives a running service through commands as four users and checks what each level in a team
 * lets them see, what a watermarked page shows and how uploads end once their sender has left. The
 * tests share one service and one team, set up once, so their order matters. The folder listing
 * expects exactly the two top folders it makes and has to run before the tests that add more. The
 * last test takes the member out of the team for good.
 */
import { hash } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { TeamLevel } from '../store/teams';
import { post, startTestService, type TestService, type TestUser } from '../testing';
import { addTeam, type TestTeam } from './testing';

let service: TestService;
let creator: TestUser;
let manager: TestUser;
let member: TestUser;
let stranger: TestUser;
let team: TestTeam;

beforeAll(async () => {
  service = await startTestService();
  [creator, manager, member, stranger] = await Promise.all(
    ['creator', 'manager', 'member', 'stranger'].map((name) => service.addUser(name)),
  );
  team = addTeam(service, '设计部', creator, [member], [manager]);
});
afterAll(() => service.remove());

it('lists the teams of each of its members, with their level', async () => {
  const levels = await Promise.all(
    [creator, manager, member, stranger].map(async (user) => {
      const { user_team_data_list: teams = [] } = await user.command('ZyvoTeamListGet', {});
      return teams.map((each) => [each.team_name, each.zyvo_team_dir_info?.auth_level]);
    }),
  );
  // A lower number is a higher level: 10 for the creator, 20 for the manager, 40 for a plain
  // member. The stranger's missing list counts as empty.
  expect(levels).toEqual([[['设计部', 10]], [['设计部', 20]], [['设计部', 40]], []]);
});

it('lists only the folders on which the member has a level, and counts no others', async () => {
  const open = team.addFolder('open', [[member, TeamLevel.upload]]);
  // Level 0 set here outweighs the upload level on the parent, so the member's listing leaves this
  // folder out, while 'open below', with nothing set, stays visible through 'open'.
  team.addFolder('closed below', [[member, 0]], open);
  team.addFolder('open below', [], open);
  team.addFolder('secret');
  const list = async (user: TestUser, dir_key: string) => {
    const { dir_list } = await user.command('DiskDirBatchList', { dir_list: [{ dir_key }] });
    const [{ dir_list: folders = [], total_dir_count }] = dir_list!;
    // A larger count would give away that hidden folders exist.
    expect(total_dir_count).toBe(folders.length);
    return folders.map((each) => [each.dir_name, each.zyvo_team_dir_info?.auth_level]);
  };
  expect(await list(manager, team.top)).toEqual([
    ['open', 20],
    ['secret', 20],
  ]);
  expect(await list(member, team.top)).toEqual([['open', 50]]);
  expect(await list(member, open)).toEqual([['open below', undefined]]);
  expect(await list(creator, open)).toHaveLength(2);
});

it("lays the member's name and number over a document where the team wants that", async () => {
  const folder = team.addFolder('papers', [[member, TeamLevel.read]]);
  const file_id = service.addFile(folder, 'plan.txt', Buffer.from('plan')).key;
  const preview = async () => {
    const request = { file_id };
    const page = await member.command('ZyvoTeamFileDocDownloadAbs', request, team.head);
    const headers = { cookie: `${page.cookie_name}=${page.cookie}` };
    const text = await (await fetch(page.download_url!, { headers })).text();
    // The overlay is a percent-encoded SVG that ends at a single quote; a page without one yields
    // an empty string.
    return decodeURIComponent(/svg\+xml,([^']+)/.exec(text)?.[1] ?? '');
  };
  expect(await preview()).toBe('');
  await manager.command('ZyvoTeamModifyTeam', { view_watermark_flag: true }, team.head);
  expect(await preview()).toMatch(new RegExp(`>member</text><text [^>]+>${member.tickets.uin}<`));
  // Whoever calls themselves by a colleague's name and number has their own below.
  const user_uin = member.tickets.uin;
  const record_name = `manager\n${manager.tickets.uin}`;
  await member.command('ZyvoTeamUserModify', { user_uin, record_name }, team.head);
  // The line break in the chosen name comes out as a space, so both typed lines stay in the first
  // text element and the real number follows in the second.
  expect(await preview()).toMatch(new RegExp(`manager \\d+</text><text [^>]+>${user_uin}<`));
});

it('tells who sends files to a team that they are not in, and not that its folder is gone', async () => {
  const folder = team.addFolder('plans', [[member, TeamLevel.upload]]);
  const file = { pdir_key: folder, filename: 'a.txt', file_size: 1, file_sha: hash('sha1', 'a') };
  const send = async (check_key?: string) => {
    const query = `check_key=${check_key}&uin=${member.tickets.uin}&offset=0`;
    const { body } = await post(`${service.address}/upload?${query}`, 'a', {});
    return (JSON.parse(body.toString()) as { retcode: number }).retcode;
  };
  // The key is fetched while the member still belongs to the team, so the later send tests an
  // upload that was already announced.
  const { check_key } = await member.command('DiskFileUpload', file, team.head);
  service.store.teams.remove(service.store.teams.member(team.uin, member.tickets.uin)!);
  const out = { ret: resultCodes.notInTeam };
  await expect(member.command('DiskFileUpload', file, team.head)).rejects.toMatchObject(out);
  expect(await send(check_key)).toBe(out.ret);
});
