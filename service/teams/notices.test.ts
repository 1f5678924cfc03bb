/*
 * Tests how notices reach the members of a team, and how managers decide on wishes to join.
 * Notices are either put straight into the store by tell or caused by a folder command, and are
 * then read back through the same commands that a client uses. The tests each get a service and a
 * team of their own, so counts start at zero.
 */
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { startTestService, type TestService, type TestUser } from '../testing';
import { NoticeType, sendNotice } from './notices';
import { addTeam, type TestTeam } from './testing';

const [AGREE, REFUSE] = [3, 4];
let service: TestService;
let [mira, tom, lea, eve]: TestUser[] = [];
let team: TestTeam;

beforeEach(async () => {
  service = await startTestService();
  onTestFinished(() => service.remove());
  // Promise.all keeps the order of the names, whichever account is ready first.
  [mira, tom, lea, eve] = await Promise.all(['mira', 'tom', 'lea', 'eve'].map(service.addUser));
  // Mira is the creator, lea a plain member and tom a manager. Eve stays outside, so that she can
  // ask to join.
  team = addTeam(service, 'design', mira!, [lea!], [tom!]);
});

/**
 * Goes past the commands, so a test can send any type of notice in anybody's name. It opens the
 * transaction itself.
 */
function tell(type: number, text: string, by: TestUser, to: TestUser[]) {
  const receivers = to.map(({ tickets }) => tickets.uin);
  const notice = { space: team.uin, type: type as 1, text, by: by.tickets.uin, to: receivers };
  service.store.transaction(() => sendNotice(service.store, notice));
}
/**
 * Reading has an effect: the notices handed out no longer count as unread.
 */
const notices = async (user: TestUser, request = {}) => {
  const page = await user.command('ZyvoPageGetNoticeList', request, team.head);
  return { ...page, texts: (page.notice_list ?? []).map((notice) => notice.notice_desc) };
};
/**
 * Gives [unread, undecided], in the order in which the command writes its fields.
 */
const counts = async (user: TestUser) =>
  Object.values(await user.command('ZyvoGetUnreadNoticeCount', {}, team.head));
const decide = (user: TestUser, notice_id = 0, read_flag = AGREE, { head } = team) =>
  user.command('ZyvoProcessNoticeItem', { notice_id, read_flag }, head);
const refused = (request: Promise<unknown>, ret: number) =>
  expect(request).rejects.toMatchObject({ ret });

it('lets one manager decide who joins, for all of them', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!, tom!]);
  // Dropped, since eve's first wish is still open. That is why the managers count 1 and not 2.
  tell(NoticeType.wish, 'eve asks again', eve!, [mira!, tom!]);
  expect([await counts(mira!), await counts(lea!)]).toEqual([
    [1, 1],
    [0, 0],
  ]);
  const [wish] = (await notices(mira!)).notice_list!;
  expect(wish).toMatchObject({ to_be_processed: true, op_user_info: { nickname: 'eve' } });
  const id = wish!.notice_id;

  // Managing a team of her own gets eve past the check for managers, so this shows that a wish is
  // looked for in the team of the request alone.
  const evesTeam = addTeam(service, 'hers', eve!);
  await refused(decide(eve!, id, AGREE, evesTeam), resultCodes.teamNoticeGone);
  await refused(decide(eve!, id), resultCodes.notInTeam);
  await refused(decide(lea!, id), resultCodes.notAllowed);
  // Takes away mira's copy only; the wish stays open for tom.
  await mira!.command('ZyvoDelNoticeItem', { notice_id_list: [id!] }, team.head);
  expect([await counts(mira!), await counts(tom!)]).toEqual([
    [0, 0],
    [1, 1],
  ]);

  await decide(tom!, id);
  // Mira can still name the wish after deleting her notice, but tom's decision stands.
  await refused(decide(mira!, id, REFUSE), resultCodes.teamWishDecided);
  // Eve gets an answer instead of notInTeam, which proves that the agreement let her in.
  expect(await counts(eve!)).toEqual([0, 0]);
  expect((await notices(tom!)).notice_list).toMatchObject([
    { to_be_processed: false, processed_result: AGREE, op_processor_info: { nickname: 'tom' } },
  ]);
});

it('shows a new manager what waits, and lets nobody in whom a manager refused', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!, tom!]);
  const { teams } = service.store;
  // The level has to be set before the role notice is sent, because sendNotice looks it up to hand
  // over the open wishes.
  teams.setLevel(teams.member(team.uin, lea!.tickets.uin)!, 20);
  tell(NoticeType.role, 'lea manages', mira!, [lea!]);
  // Newest first. The wish is older than lea's role, yet it reaches her.
  expect((await notices(lea!)).texts).toEqual(['lea manages', 'eve asks']);
  await decide(lea!, (await notices(lea!)).notice_list![1]!.notice_id, REFUSE);
  await refused(counts(eve!), resultCodes.notInTeam);
});

it('asks nothing more about somebody who came in by another invitation', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!]);
  service.store.teams.join(team.uin, eve!.tickets.uin);
  tell(NoticeType.joined, 'eve joined', eve!, [mira!]);
  // Both notices are unread, but the joining has fulfilled the wish, so nothing is left to decide.
  expect(await counts(mira!)).toEqual([2, 0]);
  expect((await notices(mira!)).notice_list).toMatchObject([{}, { processed_result: AGREE }]);
});

it('gives the notices page by page, each once, and counts as unread only what came since', async () => {
  for (const text of ['a', 'b', 'c']) tell(NoticeType.folder, text, mira!, [lea!, tom!]);
  const first = await notices(lea!, { count: 2 });
  expect(await counts(lea!)).toEqual([0, 0]);
  // Arrives between the two pages. The second page goes on below 'b', so it gives 'a' and leaves
  // 'd' unread.
  tell(NoticeType.folder, 'd', mira!, [lea!]);
  const second = await notices(lea!, { count: 2, local_version: first.server_version });
  expect(await counts(lea!)).toEqual([1, 0]);
  expect([first.texts, first.finish_flag, second.texts, second.finish_flag]).toEqual([
    ['c', 'b'],
    false,
    ['a'],
    true,
  ]);

  await lea!.command('ZyvoDelNoticeItem', { is_clear_all: true }, team.head);
  expect([(await notices(lea!)).texts, (await notices(tom!)).texts]).toEqual([[], ['c', 'b', 'a']]);
});

it('tells members of rights that they have won or lost, and leads to the folder', async () => {
  const { teams } = service.store;
  teams.join(team.uin, eve!.tickets.uin);
  const group = teams.addGroup(team.uin, 'printers');
  for (const user of [tom!, eve!]) {
    teams.putIntoGroup(group, teams.member(team.uin, user.tickets.uin)!);
  }
  const dir_key = team.addFolder('plans');
  // Carries out one change as mira and returns, for tom, lea and eve in turn, the text of what
  // they were told and whether it leads to the folder. Clearing afterwards keeps one step's
  // notices out of the next.
  const change = async (op_type: number, who: object, auth_level?: number) => {
    const request = { dir_key, op_type, auth_level, need_recursion: true, ...who };
    await mira!.command('ZyvoTeamDirUserBatchOp', request, team.head);
    const told = await Promise.all([tom!, lea!, eve!].map((user) => notices(user)));
    for (const user of [tom!, lea!, eve!]) {
      await user.command('ZyvoDelNoticeItem', { is_clear_all: true }, team.head);
    }
    return told.map(({ notice_list }) =>
      notice_list!.map((notice) => [notice.notice_desc, notice.dir_key === dir_key]).flat(),
    );
  };
  const printers = { member_group_id_list: [group.number] };
  const alone = (user: TestUser) => ({ member_uin_list: [user.tickets.uin] });
  const both = { ...printers, ...alone(lea!) };
  const set = (level: string) => [`mira将你在文件夹“plans”的权限设为“${level}”`, true];
  // Tom is in the group too, but as a manager he is told nothing.
  expect(await change(1, both, 50)).toEqual([[], set('可上传'), set('可上传')]);
  // The same levels again change nothing, so nobody hears of it.
  expect(await change(2, both, 50)).toEqual([[], [], []]);
  expect(await change(2, printers, 40)).toEqual([[], [], set('可编辑')]);
  // The second value is false because someone without rights gets no key for the folder.
  const taken = ['mira取消了你在文件夹“plans”的权限', false];
  expect(await change(3, alone(lea!))).toEqual([[], taken, []]);
  expect(await change(3, alone(eve!))).toEqual([[], [], taken]);
  // Without a level, the group keeps the 40 it was given before, so eve hears of editing again.
  expect(await change(1, printers)).toEqual([[], [], set('可编辑')]);
  expect(await change(3, printers)).toEqual([[], [], taken]);
  const handTo = (user: TestUser) => change(2, alone(user), 30);
  const given = ['mira将文件夹“plans”移交给你', true];
  expect(await handTo(lea!)).toEqual([[], given, []]);
  // Handing the folder on leaves lea, its owner until now, with editing, and she is told so.
  expect(await handTo(eve!)).toEqual([[], set('可编辑'), given]);
});

it('clears only the notices that were shown', async () => {
  tell(NoticeType.folder, 'a', mira!, [lea!]);
  const shown = (await notices(lea!)).notice_list![0]!.notice_id;
  // Comes after the list was read, so clearing up to the shown id must leave it.
  tell(NoticeType.folder, 'b', mira!, [lea!]);
  const request = { is_clear_all: true, latest_notice_id: shown };
  await lea!.command('ZyvoDelNoticeItem', request, team.head);
  expect((await notices(lea!)).texts).toEqual(['b']);
});
