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
  [mira, tom, lea, eve] = await Promise.all(['mira', 'tom', 'lea', 'eve'].map(service.addUser));
  team = addTeam(service, 'design', mira!, [lea!], [tom!]);
});

function tell(type: number, text: string, by: TestUser, to: TestUser[]) {
  const receivers = to.map(({ tickets }) => tickets.uin);
  const notice = { space: team.uin, type: type as 1, text, by: by.tickets.uin, to: receivers };
  service.store.transaction(() => sendNotice(service.store, notice));
}
const notices = async (user: TestUser, request = {}) => {
  const page = await user.command('ZyvoPageGetNoticeList', request, team.head);
  return { ...page, texts: (page.notice_list ?? []).map((notice) => notice.notice_desc) };
};
const counts = async (user: TestUser) =>
  Object.values(await user.command('ZyvoGetUnreadNoticeCount', {}, team.head));
const decide = (user: TestUser, notice_id = 0, read_flag = AGREE, { head } = team) =>
  user.command('ZyvoProcessNoticeItem', { notice_id, read_flag }, head);
const refused = (request: Promise<unknown>, ret: number) =>
  expect(request).rejects.toMatchObject({ ret });

it('lets one manager decide who joins, for all of them', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!, tom!]);
  tell(NoticeType.wish, 'eve asks again', eve!, [mira!, tom!]);
  expect([await counts(mira!), await counts(lea!)]).toEqual([
    [1, 1],
    [0, 0],
  ]);
  const [wish] = (await notices(mira!)).notice_list!;
  expect(wish).toMatchObject({ to_be_processed: true, op_user_info: { nickname: 'eve' } });
  const id = wish!.notice_id;

  const evesTeam = addTeam(service, 'hers', eve!);
  await refused(decide(eve!, id, AGREE, evesTeam), resultCodes.teamNoticeGone);
  await refused(decide(eve!, id), resultCodes.notInTeam);
  await refused(decide(lea!, id), resultCodes.notAllowed);
  await mira!.command('ZyvoDelNoticeItem', { notice_id_list: [id!] }, team.head);
  expect([await counts(mira!), await counts(tom!)]).toEqual([
    [0, 0],
    [1, 1],
  ]);

  await decide(tom!, id);
  await refused(decide(mira!, id, REFUSE), resultCodes.teamWishDecided);
  expect(await counts(eve!)).toEqual([0, 0]);
  expect((await notices(tom!)).notice_list).toMatchObject([
    { to_be_processed: false, processed_result: AGREE, op_processor_info: { nickname: 'tom' } },
  ]);
});

it('shows a new manager what waits, and lets nobody in whom a manager refused', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!, tom!]);
  const { teams } = service.store;
  teams.setLevel(teams.member(team.uin, lea!.tickets.uin)!, 20);
  tell(NoticeType.role, 'lea manages', mira!, [lea!]);
  expect((await notices(lea!)).texts).toEqual(['lea manages', 'eve asks']);
  await decide(lea!, (await notices(lea!)).notice_list![1]!.notice_id, REFUSE);
  await refused(counts(eve!), resultCodes.notInTeam);
});

it('asks nothing more about somebody who came in by another invitation', async () => {
  tell(NoticeType.wish, 'eve asks', eve!, [mira!]);
  service.store.teams.join(team.uin, eve!.tickets.uin);
  tell(NoticeType.joined, 'eve joined', eve!, [mira!]);
  expect(await counts(mira!)).toEqual([2, 0]);
  expect((await notices(mira!)).notice_list).toMatchObject([{}, { processed_result: AGREE }]);
});

it('gives the notices page by page, each once, and counts only those as read', async () => {
  for (const text of ['a', 'b', 'c']) tell(NoticeType.folder, text, mira!, [lea!, tom!]);
  const first = await notices(lea!, { count: 2 });
  tell(NoticeType.folder, 'd', mira!, [lea!]);
  expect(await counts(lea!)).toEqual([2, 0]);
  const second = await notices(lea!, { count: 2, local_version: first.server_version });
  expect([first.texts, first.finish_flag, second.texts, second.finish_flag]).toEqual([
    ['c', 'b'],
    false,
    ['a'],
    true,
  ]);

  await lea!.command('ZyvoDelNoticeItem', { is_clear_all: true }, team.head);
  expect([(await notices(lea!)).texts, (await notices(tom!)).texts]).toEqual([[], ['c', 'b', 'a']]);
});
