/*
 * Runs the invitation commands, the invitation page, the mailing and the making of a team against
 * a test service over HTTP. Most cases share one service, one team, three users and a clock, and
 * leave their changes behind, so they need to run in the order written. Only the case with a mail
 * server that refuses an address starts a service of its own.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { startMailServer } from '../outbox/testing';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';
import { addTeam, type TestTeam } from './testing';

let service: TestService;
let creator: TestUser;
let member: TestUser;
let guest: TestUser;
let team: TestTeam;
/**
 * The service reads this clock through the callback below; a case lets time pass by adding
 * milliseconds to it.
 */
let now = Date.now();

beforeAll(async () => {
  service = await startTestService({ now: () => now });
  [creator, member, guest] = await Promise.all(
    ['creator', 'member', 'guest'].map((name) => service.addUser(name)),
  );
  // `member` starts inside the team without managing it, while `guest` starts outside.
  team = addTeam(service, '设计部', creator, [member]);
});
afterAll(() => service.remove());

const invite = (user: TestUser, invite_attr_info = {}, mail_addr_list?: string[]) =>
  user.command('ZyvoTeamUserInvite', { invite_attr_info, mail_addr_list }, team.head);
/**
 * `fetch` follows redirects, so a POST returns the page shown after joining.
 */
const visit = async (url = '', user?: TestUser, method = 'GET') => {
  const headers = user && { cookie: await browserCookie(service, user) };
  const page = await fetch(url, { headers, method });
  // Tags and white space become blanks, which puts the whole page on one line; without that, `.*`
  // in the patterns would stop at the first line break.
  return `${page.status} ${(await page.text()).replace(/<[^>]+>|\s+/g, ' ')}`;
};
const accept = (url: string | undefined, user: TestUser) => visit(url, user, 'POST');
const isMember = (user: TestUser) =>
  Boolean(service.store.teams.member(team.uin, user.tickets.uin));

it('lets a signed-in visitor join by a button, or ask to join', async () => {
  await expect(invite(member)).rejects.toMatchObject({ ret: resultCodes.notAllowed });
  const { invite_url, invite_key } = await invite(creator, { expired_time: 86400 });
  expect(await visit(invite_url)).toMatch(/^200.*creator 邀请你加入团队.*登录后加入/);

  // The invitation was made for one day and now gets seven. As the clock then moves on by two
  // days, the page can only still open if the new lifetime took hold.
  const change = { invite_key, invite_attr_info: { need_review: true, expired_time: 604800 } };
  await creator.command('ZyvoTeamUserInviteModify', change, team.head);
  now += 2 * 86400_000;
  // Fresh sign-ins after the jump in time; the shared variables are replaced, so later cases use
  // them as well.
  [creator, guest] = await Promise.all(['creator', 'guest'].map(service.signInUser));
  expect(await visit(invite_url, guest)).toMatch(/^200.*申请加入/);
  expect(await accept(invite_url, guest)).toMatch(/^200.*你的申请已提交/);
  expect(isMember(guest)).toBe(false);

  // This one needs no review, and the guest's open request must not stand in the way of joining by
  // it. The visit before the POST shows that looking alone makes nobody a member.
  const open = await invite(creator);
  expect(await visit(open.invite_url, guest)).toMatch(/^200.*邀请你加入团队/);
  expect(isMember(guest)).toBe(false);
  expect(await accept(open.invite_url, guest)).toMatch(/^200.*你已加入团队/);
  expect(isMember(guest)).toBe(true);
  const { notice_list } = await creator.command('ZyvoPageGetNoticeList', {}, team.head);
  // Newest notice first.
  expect(notice_list!.map(({ notice_desc }) => notice_desc)).toEqual([
    'guest加入了团队',
    'guest申请加入团队',
  ]);

  // Exactly the default lifetime of one day passes, so this also covers the boundary: an
  // invitation is over once its end is reached.
  now += 86400_000;
  expect(await visit(open.invite_url)).toMatch(/^410.*邀请已失效/);
});

it('lets somebody who was put out come back by a new invitation only', async () => {
  // Both are made before the guest is put out; that order is what the case depends on.
  const [open, reviewed] = [await invite(creator), await invite(creator, { need_review: true })];
  const user_uin_list = [guest.tickets.uin];
  await creator.command('ZyvoTeamUserBatchDelete', { user_uin_list }, team.head);
  // Changing an old invitation must not open it again to somebody who was put out.
  await creator.command('ZyvoTeamUserInviteModify', { invite_key: open.invite_key }, team.head);
  for (const { invite_url } of [open, reviewed]) {
    expect(await accept(invite_url, guest)).toMatch(/^403.*你已被移出该团队/);
  }
  expect(isMember(guest)).toBe(false);
  expect(await accept((await invite(creator)).invite_url, guest)).toMatch(/^200.*你已加入团队/);
});

it('ends for all the invitation by which somebody came who is put out, and says so', async () => {
  const { invite_url } = await invite(creator);
  const other = await service.addUser('other');
  const second = await service.addUser('second');
  // Both must join by the same invitation, so that putting out the second meets one that has
  // already ended.
  for (const user of [other, second]) await accept(invite_url, user);
  const putOut = (user: TestUser) =>
    creator.command('ZyvoTeamUserBatchDelete', { user_uin_list: [user.tickets.uin] }, team.head);
  await putOut(other);
  // Status 410 and not 403: the invitation is over even for somebody who was never in the team.
  expect(await accept(invite_url, await service.addUser('third'))).toMatch(/^410.*邀请已失效/);
  await putOut(second);
  const { notice_list } = await creator.command('ZyvoPageGetNoticeList', {}, team.head);
  const told = notice_list!.filter(({ notice_desc }) => notice_desc!.includes('对所有人失效'));
  // `toMatchObject` also compares the length of arrays, so exactly one notice may tell of the end,
  // the one for `other`. Putting out `second` must not add another.
  expect(told).toMatchObject([{ notice_desc: expect.stringContaining('other') as string }]);
});

it('ends the invitations of a manager who manages no longer', async () => {
  const setLevel = (auth_level: number) =>
    creator.command('ZyvoTeamUserModify', { user_uin: member.tickets.uin, auth_level }, team.head);
  await setLevel(20);
  const { invite_url } = await invite(member);
  expect(await visit(invite_url)).toMatch(/^200/);
  await setLevel(40);
  // The level is given back before the page is opened. The 410 thus shows that losing it ended the
  // invitation for good, not that the inviter's present level is looked at.
  await setLevel(20);
  expect(await visit(invite_url)).toMatch(/^410/);
  // Puts the shared user back to an ordinary member; the last case expects level 40 in this team.
  await setLevel(40);
});

it('lets an invited person create an account on the page, and join with it', async () => {
  const { invite_url } = await invite(creator);
  const page = await (await fetch(invite_url!)).text();
  expect(page).toMatch(/Zyvo客户端.*下载客户端/s);
  // The address stands in an HTML attribute, where `&` is written as `&#38;`; it has to be turned
  // back before it can be requested.
  const action = /action="([^"]+)"/.exec(page)![1]!.replaceAll('&#38;', '&');
  // Redirects are not followed, since the case needs the `location` and `set-cookie` headers of
  // the first answer.
  const register = (account: string) =>
    fetch(service.address + action, {
      method: 'POST',
      redirect: 'manual',
      body: new URLSearchParams({ account, nickname: '新人', password: 'correct horse' }),
    });
  expect(await (await register('creator')).text()).toMatch(/该账号已被注册.*value="新人"/s);
  const made = await register('newcomer');
  expect(service.address + made.headers.get('location')).toBe(invite_url);
  // Only the name and value go back to the server; what follows the first semicolon are attributes
  // meant for the browser.
  const cookie = made.headers.get('set-cookie')!.split(';')[0]!;
  const joined = await (await fetch(invite_url!, { method: 'POST', headers: { cookie } })).text();
  expect(joined).toContain('新人，你已加入团队');
});

it('mails the link to as many people as there are places for', async () => {
  creator = await service.signInUser('creator');
  const by = { invite_type: 1 };
  await expect(invite(creator, by, ['nobody'])).rejects.toMatchObject({
    ret: resultCodes.badMailAddress,
  });
  // All 200 addresses are well formed, so the refusal comes from the count of free places and not
  // from the address check.
  const crowd = Array.from({ length: 200 }, (_, index) => `guest${index}@example.org`);
  await expect(invite(creator, by, crowd)).rejects.toMatchObject({ ret: resultCodes.teamFull });
  const { invite_url } = await invite(creator, by, crowd.slice(0, 2));
  const outbox = join(service.dataFolder, 'outbox');
  // Exactly two files also proves that the two refused requests above left no mail behind.
  const mails = readdirSync(outbox).map((name) => readFileSync(join(outbox, name), 'utf8'));
  expect(mails).toHaveLength(2);
  expect(mails.every((mail) => mail.includes(invite_url!))).toBe(true);
});

it('mails the others their invitation where one address is wrong, and names that', async () => {
  const { url, heard } = await startMailServer('wrong@example.org');
  const mailing = await startTestService({ mailServer: url });
  onTestFinished(() => mailing.remove());
  const owner = await mailing.addUser('owner');
  const { head } = addTeam(mailing, '市场部', owner, []);
  const request = {
    invite_attr_info: { invite_type: 1 },
    mail_addr_list: ['wrong', 'lea', 'tom'].map((name) => `${name}@example.org`),
  };
  await expect(owner.command('ZyvoTeamUserInvite', request, head)).rejects.toThrow(
    '无法寄到 wrong@example.org，其他人的邀请已发送',
  );
  // `DATA` starts the content of a mail in SMTP. Three receivers but two such lines: the first was
  // refused before its content, and the loop still reached the other two.
  expect(heard.filter((line) => line === 'DATA')).toHaveLength(2);
});

it('makes a team on its page, and the one who makes it is its creator', async () => {
  const cookie = await browserCookie(service, member);
  const send = (form: Record<string, string>) =>
    fetch(`${service.address}/team/new`, {
      method: 'POST',
      headers: { cookie },
      body: new URLSearchParams(form),
    });
  const badName = await send({ name: 'a/b', phone: '+49 171 2345678' });
  // `[^]*` also matches line breaks, which this raw page still has.
  expect(await badName.text()).toMatch(/团队名称[^]*名称不能包含[^]*创建人手机/);
  expect((await send({ name: '研发部', phone: 'none' })).status).toBe(400);
  const made = await send({ name: '研发部', phone: '+49 171 2345678' });
  expect(await made.text()).toContain('团队已创建');
  member = await service.signInUser('member');
  const { user_team_data_list: teams } = await member.command('ZyvoTeamListGet', {});
  // 40 is the level of an ordinary member, 10 that of the creator.
  expect(teams!.map((each) => [each.team_name, each.zyvo_team_dir_info!.auth_level])).toEqual([
    ['设计部', 40],
    ['研发部', 10],
  ]);
});
