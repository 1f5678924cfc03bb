/*
 * Sets up a team with people, contact details and dated notices, then leads one client page
 * through its members, information and notices. Roles are given by position in the list of names,
 * and `tellOf` reads the same list by position, so the order of names matters to both. The service
 * runs on a clock that can be set back, which gives the notices different ages. A second team
 * without notices serves the empty page at the end.
 */
import type { Page } from 'playwright-core';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { NoticeType, sendNotice } from '@service/teams/notices';
import { addTeam, type TestTeam } from '@service/teams/testing';
import type { TestService, TestUser } from '@service/testing';
import { switchTo } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

const DAY = 24 * 60 * 60 * 1000;
const faults = new Faults();
/**
 * Takes the last match in the document, as a page and a dialog opened over it can have buttons of
 * the same name.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();
const goTo = (page: Page, view: string) => page.getByRole('navigation').getByText(view).click();

/** The pages of a team's members, information and notices, with their dialogs. */
export async function takeTeamPeople(take: Camera): Promise<void> {
  let timeBack = 0;
  // Handed to the service as its clock and reads `timeBack` at each call, so changing the variable
  // moves the service's time. With 3 days set, the service believes it is three days ago.
  const now = () => Date.now() - timeBack;
  const desktop = await startSampleDesktop({ intercept: faults.intercept, now });
  try {
    const { service, user } = desktop;
    const names = [
      '林晓',
      '周沐阳',
      '陈思远',
      '许清',
      '欧阳若兰',
      longNames.colleague,
      '何一',
      '唐宁',
    ];
    const people = await Promise.all(names.map(service.addUser));
    // The first person becomes manager and the next six members; the eighth, 唐宁, stays outside and
    // later asks to join. With the creator that makes 1 + 1 + 6 = 8, the 共8人 that `takeMembers`
    // waits for.
    const [manager, ...members] = people.slice(0, 7);
    const team = addTeam(service, longNames.team, user, members, [manager!]);
    const { teams } = service.store;
    teams.renameMember(teams.member(team.uin, user.tickets.uin)!, longNames.person);
    teams.change(team.uin, { mail: 'zhixia@example.org', phone: '13800138000' });
    // Goes from the oldest day to today, so notices are stored in the order of their dates. The
    // last value must be 0: it sets the clock back to the present for the rest of the walk.
    for (const days of [12, 3, 1, 0]) {
      timeBack = days * DAY;
      tellOf(service, team, people, user, days);
    }
    addTeam(service, '没有消息的团队', user);

    const page = await (await desktop.start()).window('app');
    await switchTo(page, longNames.team);
    await takeMembers(page, take);
    await takeInformation(page, take);
    await takeNotices(page, take);
  } finally {
    await desktop.remove();
  }
}

/**
 * Sends the notices that belong to one of the days, all addressed to `user` alone. The first three
 * people and the last one are picked by position, and the names inside the texts have to agree
 * with that order.
 */
function tellOf(
  { store }: TestService,
  { uin: space }: TestTeam,
  people: TestUser[],
  user: TestUser,
  days: number,
): void {
  const to = [user.tickets.uin];
  const [manager, member, other] = people.map(({ tickets }) => tickets.uin) as [
    number,
    number,
    number,
  ];
  const guest = people.at(-1)!.tickets.uin;
  const tell = (type: 1 | 2 | 3 | 4, text: string, by: number) =>
    store.transaction(() => sendNotice(store, { space, type, text, by, to }));
  if (days === 12) tell(NoticeType.joined, '周沐阳 加入了团队', member);
  if (days === 3)
    tell(NoticeType.folder, '林晓 将文件夹“2026 秋季发布会”的权限改为可编辑', manager);
  if (days === 1) {
    tell(NoticeType.wish, '陈思远 申请加入团队', other);
    // The highest id belongs to the request sent just above, since no other notice is written in
    // between. Deciding it gives the page a settled request beside the open one from 唐宁.
    const { last } = store.database.prepare('SELECT max(id) AS last FROM team_notices').get() as {
      last: number;
    };
    store.teamNotices.decide(last, 3, manager);
  }
  if (days === 0) {
    tell(NoticeType.role, '林晓 将你设为团队管理员', manager);
    tell(NoticeType.wish, '唐宁 申请加入团队', guest);
  }
}

async function takeMembers(page: Page, take: Camera): Promise<void> {
  await goTo(page, '成员和群组');
  await page.getByText('共8人').waitFor();
  for (const name of ['设计', longNames.group]) {
    await button(page, '新建群组...').click();
    await page.getByLabel('群组名称').fill(name);
    await page.keyboard.press('Enter');
    // `first()` is needed because the message for the first group may still be showing when the
    // second appears.
    await page.getByText('创建成功').first().waitFor();
  }
  // Waits until no such message is left, so that none covers the pictures that follow.
  await page.getByText('创建成功').first().waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '周沐阳 的操作' }).press('Enter');
  await page.getByRole('menuitem', { name: '重命名' }).click();
  await take(page, 'team-member-renamed');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '周沐阳 的操作' }).press('Enter');
  await take(page, 'team-members');
  await page.keyboard.press('Escape');
  const groups = page.getByRole('complementary', { name: '成员和群组' });
  await groups.getByText(longNames.group).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '重命名' }).click();
  await take(page, 'team-group-renamed');
  await page.keyboard.press('Escape');
  await groups.getByText('设计').click();
  await take(page, 'team-group-empty');
  await button(page, '添加成员').click();
  for (const name of ['许清', '何一']) await page.getByRole('dialog').getByText(name).click();
  await take(page, 'team-add-members');
  await button(page, '添加').click();
  await page.getByText('添加成员成功').waitFor();

  await page.getByPlaceholder('输入昵称').fill('zz');
  await page.keyboard.press('Enter');
  await take(page, 'team-members-none-found');
  // Clears the search again, or the list would stay empty for the steps below.
  await page.getByPlaceholder('输入昵称').fill('');
  await page.keyboard.press('Enter');

  await button(page, '邀请成员').click();
  await page.getByTitle('链接有效期').click();
  await take(page, 'team-invite-link');
  await page.getByRole('tab', { name: '邮件邀请' }).click();
  const field = page.getByPlaceholder('请输入邮箱');
  // Three complete addresses and `ben@example`, which has no dot after the @, so that both kinds
  // are entered.
  for (const address of [
    'ada@example.org',
    'ben@example',
    'cleo@example.org',
    'dora@example.org',
  ]) {
    await field.fill(address);
    await field.press('Enter');
  }
  await page.getByText('cleo@example.org').click();
  await take(page, 'team-invite-mail');
  await button(page, '关闭弹窗').click();

  faults.plan('ZyvoTeamUserAndGroupGet', { kind: 'refuse', code: resultCodes.serviceFault });
  // The offset has to hit a spot where the list's own menu opens, since 刷新 is chosen from it. The
  // refusal is planned beforehand so that this refresh runs into it.
  await page.locator('.member-list').click({ button: 'right', position: { x: 400, y: 480 } });
  await page.getByRole('menuitem', { name: '刷新' }).click();
  await page.getByText('加载失败').waitFor();
  await take(page, 'team-members-failed');
  // Loads the members again, so the next step does not start from the failed page.
  await button(page, '重新加载').click();
}

async function takeInformation(page: Page, take: Camera): Promise<void> {
  await goTo(page, '团队信息');
  await page.getByRole('heading', { name: '存储空间' }).waitFor();
  await take(page, 'team-usage');
  await page.getByRole('tab', { name: '设置管理' }).click();
  await page.getByRole('switch', { name: '成员预览水印' }).click();
  await page.getByRole('button', { name: '文件分享水印说明' }).click();
  await take(page, 'team-settings');
  await page.getByRole('button', { name: '编辑创建人手机' }).click();
  await button(page, '获取验证码').click();
  await page.getByText('验证码已发送至').waitFor();
  await take(page, 'team-phone');
  await button(page, '取消').click();
}

async function takeNotices(page: Page, take: Camera): Promise<void> {
  await goTo(page, '消息通知');
  // This request is still undecided, unlike the one from 陈思远; the pointer rests on it for the
  // picture.
  await page.getByText('唐宁 申请加入团队').hover();
  await take(page, 'team-notices');
  await switchTo(page, '没有消息的团队');
  await goTo(page, '消息通知');
  await page.getByText('消息通知都将在此展示').waitFor();
  await take(page, 'team-notices-none');
}
