/*
 * Exercises what a team shares and records: the log of deeds, the recycle bin, links to team
 * items, document keys and watermarks. The service and its three users last for the whole run, but
 * each test gets a new team with one folder open to the member and one hidden from them. The
 * service reads its time from `now`, which the tests move forward by hand. That matters because
 * like deeds close in time are gathered into one record, so the helpers that make and remove
 * folders step an hour ahead first.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { resultCodes, type ZyvoPageGetRecordListMsgReq } from '@protocol';
import { TeamLevel } from '../store/teams';
import { startTestService, type TestService, type TestUser } from '../testing';
import { recordDeed } from './log';
import { addTeam, type TestTeam } from './testing';

const HOUR = 60 * 60 * 1000;

let service: TestService;
let now = Date.now();
let creator: TestUser;
let member: TestUser;
let stranger: TestUser;
let team: TestTeam;
/** The member edits one folder, and may not know of the other. */
let open: string;
let secret: string;

beforeAll(async () => {
  // The service is given a function and not a value, so every later change of `now` reaches it at
  // once.
  service = await startTestService({ now: () => now });
  [creator, member, stranger] = await Promise.all(
    ['creator', 'member', 'stranger'].map((name) => service.addUser(name)),
  );
});
afterAll(() => service.remove());
beforeEach(() => {
  now += HOUR;
  team = addTeam(service, '设计部', creator, [member]);
  open = team.addFolder('open', [[member, TeamLevel.edit]]);
  secret = team.addFolder('secret');
});

/**
 * The hour passes before the command, so the new record stands apart from earlier ones, and `now`
 * is still the exact time of the deed when the function returns.
 */
const make = async (user: TestUser, pdir_key: string, dir_name: string) => {
  now += HOUR;
  return (await user.command('DiskDirCreate', { pdir_key, dir_name }, team.head)).dir_key!;
};
const remove = (user: TestUser, ...keys: string[]) => {
  now += HOUR;
  const dir_list = keys.map((dir_key) => ({ dir_key }));
  return user.command('DiskDirFileBatchDelete', { dir_list }, team.head);
};
/**
 * Turns each record into one line: who, what, the item, any addition, the folder's path and `gone`
 * if that path no longer holds. Empty parts are dropped. Records come newest first.
 */
const log = async (user: TestUser, request: ZyvoPageGetRecordListMsgReq = {}) => {
  const answer = await user.command('ZyvoPageGetRecordList', request, team.head);
  const records = answer.record_list!.map((record) =>
    [
      record.op_user_info!.nickname,
      record.op_type_desc,
      record.record_desc,
      record.sub_record_desc,
      `/${record.dir_chain_info!.path_dir_name_list!.join('/')}`,
      record.is_dir_chain_valid ? '' : 'gone',
    ]
      .filter(Boolean)
      .join(' '),
  );
  expect(answer.total_count).toBeGreaterThanOrEqual(records.length);
  return records;
};

it('tells each member what was done in the folders that they may know of', async () => {
  const plans = await make(member, open, 'Plans');
  await make(creator, secret, 'salaries');
  const [sub] = [await make(creator, plans, 'sub')];
  await creator.command('DiskDirAttrModify', { dir_key: plans, dst_dir_name: '计划' }, team.head);
  await remove(creator, sub);
  // The records of `sub` show the folder under its present name, although it was still called
  // `Plans` when `sub` was made. The names of the items themselves stay as they were at the time
  // of the deed.
  const known = [
    'creator 删除 sub /open/计划',
    'creator 重命名 Plans 计划 /open',
    'creator 新建 sub /open/计划',
    'member 新建 Plans /open',
  ];
  expect(await log(member)).toEqual(known);
  expect(await log(creator)).toEqual([
    ...known.slice(0, 3),
    'creator 新建 salaries /secret',
    known[3],
  ]);
  await expect(log(stranger)).rejects.toMatchObject({ ret: resultCodes.notInTeam });

  // The keyword ignores case and looks at the items and at the people, as `memb` shows. It gives
  // the member no hint of `salaries`, which exists in the creator's log.
  expect(await log(member, { key_word: 'PLANS' })).toEqual([known[1], known[3]]);
  expect(await log(member, { key_word: 'memb' })).toEqual([known[3]]);
  expect(await log(member, { key_word: 'salaries' })).toEqual([]);
  expect(await log(member, { op_type_list: [14, 21] })).toEqual([known[0]]);
  expect(await log(member, { start: 1, count: 1 })).toEqual([known[1]]);
  // The last deletion happened exactly at `now`. An end of 0 sets no limit, so half an hour back
  // finds just that record, while an end of `now` leaves it out because the end itself does not
  // count.
  const since = { begin_time: now - HOUR / 2, end_time: 0 };
  expect(await log(member, { time_interval: since })).toEqual([known[0]]);
  expect(await log(member, { time_interval: { begin_time: 0, end_time: now } })).toEqual(
    known.slice(1),
  );
});

it('keeps what was closed to a member to itself after it is gone for ever', async () => {
  const inner = await make(creator, open, 'inner');
  const { teams, teamLevels, folders } = service.store;
  const { id } = teams.member(team.uin, member.tickets.uin)!;
  // The level is set while the folder still exists. Once it has been cleared away the log can no
  // longer look at the folder, yet has to remember that it was closed to this member.
  teamLevels.set(folders.byKey(inner)!, { member: id }, 0);
  await remove(creator, inner, secret);
  const dir_list = [{ dir_key: inner }, { dir_key: secret }];
  await creator.command('ZyvoTeamRecycleDirFileClear', { dir_list }, team.head);
  // One record for the making of `inner`, two for the deletions and two for the clearings, since
  // the two folders lay in different places.
  expect(await log(creator)).toHaveLength(5);
  expect((await log(member)).join()).not.toMatch(/secret|删除/);
});

it('tells the saves of one document within an hour once, with the latest time', async () => {
  const files = ['a.docx', 'b.docx', 'c.docx'].map((name) => service.addFile(open, name));
  const { store } = service;
  const space = store.spaces.byId(files[0]!.space)!;
  // Moves the clock on first and then records the save directly in the store, without going
  // through an upload. The returned time lets the test compare it with what the log shows.
  const save = (user: TestUser, place: number, minutes: number) => {
    now += minutes * 60_000;
    recordDeed(store, user.tickets.uin, { action: 'replaced', item: files[place]! }, space);
    return now;
  };
  save(member, 0, 0);
  // A little over a second later the same document is saved again. It remains one record and gains
  // no count, because the count is of documents and not of saves.
  save(member, 0, 0.02);
  expect(await log(creator)).toEqual(['member 更新 a.docx /open']);

  save(member, 1, 10);
  save(creator, 0, 10);
  // About 55 minutes after the member's first save, so still in that record, which takes on this
  // time. The creator's save in between has its own record, 35 minutes older, and does not split
  // the member's.
  const latest = save(member, 0, 35);
  save(member, 1, 0);
  const { record_list } = await creator.command('ZyvoPageGetRecordList', {}, team.head);
  expect(record_list!.map(({ record_ctime }) => record_ctime)).toEqual([
    latest,
    latest - 35 * 60_000,
  ]);
  // Two documents give the addition `等2项`, although the member has saved five times by now.
  const saves = ['member 更新 a.docx 等2项 /open', 'creator 更新 a.docx /open'];
  expect(await log(creator)).toEqual(saves);
  // An hour after the first save another record begins, however often the document was saved meanwhile.
  save(member, 0, 10);
  expect(await log(creator)).toEqual(['member 更新 a.docx /open', ...saves]);

  const page = (local_version?: string) =>
    creator.command('ZyvoTeamLogList', { count: 1, local_version }, team.head);
  const { server_version } = await page();
  // The creator's record began 50 minutes ago, so this save joins it and moves it to the front of
  // the log.
  save(creator, 0, 5);
  // The version continues after the record seen last and does not count from the front. Skipping
  // one record would return the same one again, as the creator's has just moved ahead of it;
  // instead the older record with two items follows, and it is the last.
  const next = await page(server_version);
  expect(next.record_list).toMatchObject([{ record_desc: 'a.docx', sub_record_desc: '等2项' }]);
  expect(next.finish_flag).toBe(true);
});

it('gathers a batch into one record of the folder, and gives its items page by page', async () => {
  const file_list = Array.from({ length: 12 }, (_, place) => ({
    file_id: service.addFile(open, `${place}.txt`).key,
  }));
  const half = (start: number) =>
    creator.command(
      'DiskDirFileBatchDelete',
      { file_list: file_list.slice(start, start + 6) },
      team.head,
    );
  // Neither call moves the clock, so the two commands end up in one record with all twelve files.
  // The record itself carries the first ten, and the detail command gives the other two from place
  // 10 on.
  await half(0);
  await half(6);
  const dir_item = { dir_key: open };
  const activity = await member.command('ZyvoPageGetDirRecordList', { dir_item }, team.head);
  const [record] = activity.record_list!;
  expect(activity.record_list).toHaveLength(1);
  expect([record.dir_file_count, record.file_list!.length, record.sub_record_desc]).toEqual([
    12,
    10,
    '等12项',
  ]);
  const rest = await member.command(
    'ZyvoPageGetRecordDetailList',
    { record_id: record.record_id, start: 10, count: 50 },
    team.head,
  );
  expect(rest).toMatchObject({
    record_detail: { file_list: [{ filename: '10.txt' }, { filename: '11.txt' }] },
    finish_flag: true,
  });
});

it("lists in a team's recycle bin what the member may restore, and clears it only for managers", async () => {
  const kept = await make(member, open, 'kept');
  await remove(creator, kept, secret);
  const list = async (user: TestUser) => {
    const { dir_list } = await user.command('ZyvoTeamRecycleList', { count: 100 }, team.head);
    return dir_list!.map(({ dir_name, team_info }) => [dir_name, team_info!.auth_level]);
  };
  // Each entry carries the asker's own level, 40 for the member and 10 for the creator. The hidden
  // folder does not appear for the member at all.
  expect(await list(member)).toEqual([['kept', 40]]);
  expect(await list(creator)).toEqual([
    ['kept', 10],
    ['secret', 10],
  ]);
  expect((await member.command('DiskRecycleList', {})).dir_list).toEqual([]);
  await expect(member.command('ZyvoTeamRecycleClear', {}, team.head)).rejects.toMatchObject({
    ret: resultCodes.notAllowed,
  });
  const restore = (recycle_dir_key: string) =>
    member.command(
      'DiskRecycleDirFileBatchRestore',
      { dir_list: [{ recycle_dir_key }], dst_pdir_key: open },
      team.head,
    );
  // For a folder that the member may not know of, the answer is the same as for one that is no
  // longer in the bin, so the refusal does not confirm that it exists.
  expect((await restore(secret)).dir_list).toMatchObject([
    { retcode: resultCodes.recycleItemGone },
  ]);
  expect((await restore(kept)).dir_list).toMatchObject([{ retcode: 0 }]);
  expect((await log(member))[0]).toBe('member 还原 kept /open');
  await creator.command('ZyvoTeamRecycleClear', {}, team.head);
  expect(await list(creator)).toEqual([]);
});

it('shares team items by link, each member their own, and the managers all', async () => {
  const share = async (user: TestUser, dir_key: string, auth_level?: number) =>
    (
      await user.command(
        'ZyvoShareAddV2',
        { dir_list: [{ dir_key }], zyvo_share_auth_info: { auth_level } },
        team.head,
      )
    ).share_key!;
  const read = team.addFolder('read', [[member, TeamLevel.read]]);
  // A hidden folder is answered as if it were gone, whereas one that can be read is refused
  // openly, since level 10 asks for more than the member has there.
  await expect(share(member, secret)).rejects.toMatchObject({ ret: resultCodes.folderGone });
  await expect(share(member, read, 10)).rejects.toMatchObject({ ret: resultCodes.notAllowed });
  const own = await share(member, open, 10);
  const other = await share(creator, secret);
  const list = async (user: TestUser) =>
    (await user.command('ZyvoShareList', {}, team.head)).item!.map((item) => item.share_key);
  expect([await list(member), await list(creator)]).toEqual([[own], [other, own]]);
  await expect(
    member.command('ZyvoShareDelete', { share_key_list: [other] }, team.head),
  ).rejects.toMatchObject({ ret: resultCodes.notAllowed });

  const page = () => fetch(`${service.address}/s/${own}`);
  expect((await page()).status).toBe(200);
  const { teams, teamLevels, folders } = service.store;
  const { id } = teams.member(team.uin, member.tickets.uin)!;
  teamLevels.set(folders.byKey(open)!, { member: id }, 0);
  // The link depends on what its maker may see at the moment it is opened. Closing the folder to
  // the member shuts the page but keeps the link in their list with a message, and giving the
  // right back opens it again.
  expect((await page()).status).toBe(404);
  const [closed] = (await member.command('ZyvoShareList', {}, team.head)).item!;
  expect(closed.result_msg).toContain('已无权查看');
  teamLevels.set(folders.byKey(open)!, { member: id }, TeamLevel.edit);
  expect((await page()).status).toBe(200);
  await creator.command('ZyvoShareDelete', { share_key_list: [own] }, team.head);
  expect((await page()).status).toBe(404);

  const left = await share(member, open);
  const people = { user_uin_list: [member.tickets.uin] };
  await creator.command('ZyvoTeamUserBatchDelete', people, team.head);
  // The member returns to the team and gets the same level on the folder as before. The link made
  // earlier must stay dead all the same, and it is missing from the creator's list too.
  await creator.command('ZyvoTeamUserAdd', people, team.head);
  await creator.command('ZyvoTeamDirUserBatchOp', {
    ...{ dir_key: open, member_uin_list: people.user_uin_list },
    ...{ op_type: 1, auth_level: TeamLevel.edit },
  });
  expect((await fetch(`${service.address}/s/${left}`)).status).toBe(404);
  expect(await list(creator)).toEqual([other]);
});

it('lets a link that takes uploads be made narrower when its maker may only read', async () => {
  const link = { dir_list: [{ dir_key: open }], zyvo_share_auth_info: { auth_level: 10 } };
  const { share_key } = await member.command('ZyvoShareAddV2', link, team.head);
  const { teams, teamLevels, folders } = service.store;
  const { id } = teams.member(team.uin, member.tickets.uin)!;
  teamLevels.set(folders.byKey(open)!, { member: id }, TeamLevel.read);
  const change = (auth_level: number, more = {}) => {
    const request = { share_key, zyvo_share_auth_info: { auth_level, ...more } };
    return creator.command('ZyvoShareModify', request, team.head);
  };
  const limits = { pass_word: 'k7x2mq', limit_visit_count: 3, expired_time: 4e9 };
  // The maker may only read by now, but a request that keeps the level at 10 still goes through,
  // so the other limits can be set without touching what the link allows.
  expect(await change(10, limits)).toMatchObject({ zyvo_share_auth_info: limits });
  // Each step allows less than the one before. Going back from 50 to 20 would widen the link
  // beyond what its maker may do, and is refused even though the creator asks.
  for (const level of [20, 50]) await change(level);
  await expect(change(20)).rejects.toMatchObject({ ret: resultCodes.notAllowed });
  await expect(change(60)).rejects.toMatchObject({ ret: resultCodes.badRequest });
});

it('gives each member a key of their own to a document, which outlasts those of others', async () => {
  const { key: file_id } = service.addFile(open, 'plan.txt', Buffer.from('plan'));
  const read = async (user: TestUser) => {
    const { doc_item } = await user.command('ZyvoDocGetDocKey', { file_id }, team.head);
    return (await fetch(`${service.address}/${doc_item!.doc_key}`)).status;
  };
  expect(await read(member)).toBe(200);
  const people = { user_uin_list: [member.tickets.uin] };
  await creator.command('ZyvoTeamUserBatchDelete', people, team.head);
  // The creator asks for a key after the member has left. If one key served everybody, it could
  // still hang on the member who first asked for it and would have ended with them.
  expect(await read(creator)).toBe(200);
});

it("lays the sharer's name in the team over what a link shows, where the team wants that", async () => {
  const { teams } = service.store;
  // The apostrophe is there on purpose: `encodeURIComponent` leaves it as it is, and in the page
  // it would end the quoted address of the picture early.
  teams.renameMember(teams.member(team.uin, member.tickets.uin)!, "O'Neil");
  const file_list = [{ file_id: service.addFile(open, 'plan.txt', Buffer.from('plan')).key }];
  const { share_key } = await member.command('ZyvoShareAddV2', { file_list }, team.head);
  const shown = async () => {
    const page = await fetch(`${service.address}/s/${share_key}?view=${file_list[0].file_id}`);
    const film = await stranger.command('ZyvoSharePartDownload', { share_key, file_list });
    // The match stops at the first apostrophe, so a raw one in the name would cut the picture off
    // before the name is complete. Without a watermark there is no match, and the empty text
    // contains no name.
    const picture = /svg\+xml,([^']+)/.exec(await page.text())?.[1] ?? '';
    return [decodeURIComponent(picture).includes("O'Neil"), film.watermark];
  };
  expect(await shown()).toEqual([false, undefined]);
  await creator.command('ZyvoTeamModifyTeam', { share_watermark_flag: true }, team.head);
  expect(await shown()).toEqual([true, `O'Neil\n${member.tickets.uin}`]);
});

it('logs what outsiders deliver by a link under the names that they gave, and never as a member', async () => {
  const link = { dir_list: [{ dir_key: open }], zyvo_share_auth_info: { auth_level: 10 } };
  const { share_key } = await member.command('ZyvoShareAddV2', link, team.head);
  // Delivers as a visitor of the link does: announce the name, the size and the sender, then send
  // the three bytes to the address built from the returned id. No account takes part.
  const deliver = async (sender: string, name: string) => {
    const body = new URLSearchParams({ name, size: '3', sender });
    const road = `${service.address}/s/${share_key}?upload=${open}`;
    const { id } = (await (await fetch(road, { method: 'POST', body })).json()) as { id: string };
    await fetch(`${service.address}/piece/${id}?offset=0`, { method: 'PUT', body: 'new' });
  };
  await deliver('王印刷', 'a.txt');
  await deliver('王印刷', 'b.txt');
  // This sender calls themselves by the name of a real member, who also made the link. The record
  // must still mark them as an outsider and stay apart from the other sender's, whose two files
  // are gathered into one.
  await deliver('member', 'c.txt');
  expect(await log(creator)).toEqual([
    '团队外人员（member） 上传 c.txt /open',
    '团队外人员（王印刷） 上传 a.txt 等2项 /open',
  ]);
});
