/*
 * Plays the comings and goings of a team through several clients at once, and the change of its
 * creator's phone number. The first test goes from window to window: the creator invites, a
 * visitor applies in the browser, a promoted member lets him in from her own client, and the
 * creator groups and removes him. What the screens say is checked against the service by direct
 * commands. Invitations and codes are read from files in the service's outbox folder.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { addTeam } from '@service/teams/testing';
import { TEST_PASSWORD, type TestService } from '@service/testing';
import {
  accessibilityFaults,
  namedService,
  openDrive,
  switchTo,
  webBrowserForTest,
} from './harness';

/**
 * The exact name keeps '添加' from matching '添加成员' as well; of several equal buttons the last in the
 * page is taken.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();
const says = (page: Page, text: string) => page.getByText(text, { exact: true }).first().waitFor();
const goTo = (page: Page, view: string) => page.getByRole('navigation').getByText(view).click();
const chooseOf = async (page: Page, member: string, entry: string) => {
  await page.getByRole('button', { name: `${member} 的操作` }).press('Enter');
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
};
/**
 * Joins the text of whatever the outbox holds at the moment; it throws if the folder doesn't exist
 * yet.
 */
function sentMessages({ dataFolder }: TestService): string {
  const outbox = join(dataFolder, 'outbox');
  return readdirSync(outbox)
    .map((name) => readFileSync(join(outbox, name), 'utf8'))
    .join('\n');
}
const confirm = (page: Page) =>
  page.getByRole('dialog').getByRole('button', { name: '确定' }).click();

it('people come into a team, are grouped and promoted, and reach nothing once they are out', async () => {
  const drive = await openDrive(await namedService());
  const { page: mira, service, dataFolder } = drive;
  const [lea, tom] = await Promise.all([service.addUser('lea'), service.addUser('tom')]);
  const team = addTeam(service, 'design', drive.user, [lea]);
  const plans = team.addFolder('plans');
  service.addFile(plans, 'north.txt');
  // The team was put straight into the service after the window had opened, so the page is loaded
  // anew before the team is looked for.
  await mira.reload();
  const browser = await webBrowserForTest(drive);

  await switchTo(mira, 'design');
  await goTo(mira, '成员和群组');
  await chooseOf(mira, 'lea', '设为团队管理员');
  await confirm(mira);
  await says(mira, '设置管理员成功');
  await button(mira, '邀请成员').click();
  await mira.getByLabel('需通过审核才可加入').click();
  await says(mira, '修改邀请成功');
  expect(await accessibilityFaults(mira)).toEqual([]);
  const invitation = await mira.getByRole('dialog').getByRole('link').innerText();
  await mira.getByRole('tab', { name: '邮件邀请' }).click();
  await mira.getByPlaceholder('请输入邮箱').click();
  // A semicolon ends an address. The second one, ben, lacks its domain, so it is opened again by a
  // double click and completed, and the message in the outbox must bear the full address.
  await mira.keyboard.type('ada@example.org;ben;');
  await mira.getByText('ben', { exact: true }).dblclick();
  await mira.keyboard.type('@example.org');
  await mira.keyboard.press('Enter');
  await button(mira, '发送邮件').click();
  await mira.getByText('邮件未寄出').waitFor();
  await button(mira, '关闭弹窗').click();
  expect(sentMessages(service)).toContain('To: ben@example.org');

  const web = await browser.open(invitation);
  await web.getByRole('link', { name: /登录/ }).click();
  await web.getByLabel('Kesh账号').fill('tom');
  await web.getByLabel('密码').fill(TEST_PASSWORD);
  await button(web, '登录').click();
  await web.getByRole('button', { name: '申请加入' }).click();
  await web.getByText('你的申请已提交').waitFor();
  // A function, so that each call asks anew: tom is refused while his application waits, gets the
  // data once he is let in, and is refused again after his removal.
  const teamData = () => tom.command('ZyvoTeamTeamDataGet', {}, team.head);
  await expect(teamData()).rejects.toMatchObject({ ret: resultCodes.notInTeam });

  const leasClient = await drive.start({ account: 'lea', dataFolder: join(dataFolder, 'lea') });
  const leasPage = await leasClient.window('app');
  await switchTo(leasPage, 'design');
  await goTo(leasPage, '消息通知');
  // lea can agree to this because she was made an administrator above.
  await button(leasPage, '同意').click();
  await leasPage.getByText('处理人: lea').waitFor();
  expect(await accessibilityFaults(leasPage)).toEqual([]);
  expect((await teamData()).team_data).toMatchObject({ team_name: 'design', member_num: 3 });
  await button(leasPage, 'lea').click();
  await leasPage.getByRole('menuitem', { name: '修改我在团队的昵称' }).click();
  await leasPage.getByPlaceholder('请输入').fill('Lea M.');
  await button(leasPage, '修改').click();
  await says(leasPage, '重命名成功');

  await mira.locator('.member-list').click({ button: 'right', position: { x: 300, y: 300 } });
  await mira.getByRole('menuitem', { name: '刷新' }).click();
  await mira.getByTitle('Lea M.').waitFor();
  await button(mira, '新建群组...').click();
  await mira.getByLabel('群组名称').fill('sketches');
  await mira.keyboard.press('Enter');
  // The button's name ends with the group's size. It goes from 0 to 1 when tom is added, and back
  // to 0 below when he is put out of the team, without a step of its own for the group.
  await mira.getByRole('button', { name: 'sketches 0' }).click();
  await button(mira, '添加成员').click();
  await mira.getByRole('dialog').getByText('tom').click();
  await button(mira, '添加').click();
  await mira.getByRole('button', { name: 'sketches 1' }).click();
  await mira.getByText('共1人').waitFor();
  expect(await accessibilityFaults(mira)).toEqual([]);

  await chooseOf(mira, 'tom', '移出团队');
  await confirm(mira);
  await says(mira, '移出成功');
  await mira.getByRole('button', { name: 'sketches 0' }).waitFor();
  await expect(teamData()).rejects.toMatchObject({ ret: resultCodes.notInTeam });
  expect((await tom.command('ZyvoTeamListGet', {})).user_team_data_list ?? []).toEqual([]);
  // This command doesn't fail as a whole: the refusal stands in the entry for the folder, so
  // retcode is checked rather than a rejection.
  const { dir_list } = await tom.command('DiskDirBatchList', { dir_list: [{ dir_key: plans }] });
  expect(dir_list).toMatchObject([{ retcode: resultCodes.folderGone }]);
});

it("changes the creator's phone only with the code that went to the present one", async () => {
  const drive = await openDrive({
    fill({ service, user }) {
      const { uin } = addTeam(service, 'design', user);
      service.store.teams.change(uin, { phone: '13800138000' });
    },
  });
  const { page, service } = drive;
  await switchTo(page, 'design');
  await goTo(page, '团队信息');
  await page.getByText('还可添加199人').waitFor();
  await page.getByRole('tab', { name: '设置管理' }).click();
  await button(page, '编辑团队名称').click();
  await page.getByPlaceholder('输入团队名称').fill('studio');
  await page.keyboard.press('Enter');
  await page.getByTitle('studio').waitFor();

  await button(page, '编辑创建人手机').click();
  await button(page, '获取验证码').click();
  await page.getByText('验证码已发送至13800138000').waitFor();
  // The message must be in the outbox by now, hence the wait for the notice before; without a
  // match this line throws.
  const code = /验证码是 (\d{6})/.exec(sentMessages(service))![1]!;
  // A wrong code for sure: 000000 unless that is the right one, then 000001. The right one must
  // still work after this failed try.
  await page.getByPlaceholder('验证码').fill(code === '000000' ? '000001' : '000000');
  await button(page, '下一步').click();
  await says(page, '验证码错误或已失效');
  await page.getByPlaceholder('验证码').fill(code);
  await page.keyboard.press('Enter');
  await page.getByPlaceholder('输入新手机号').fill('139');
  await page.keyboard.press('Enter');
  await page.getByText('手机号不正确').waitFor();
  await page.getByPlaceholder('输入新手机号').fill('13900139000');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Enter');
  await page.getByTitle('13900139000').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  // toMatchObject wants arrays of equal length, so this also shows that the user has one team.
  expect(service.store.teams.ofMember(drive.user.tickets.uin)).toMatchObject([
    { name: 'studio', phone: '13900139000' },
  ]);
});
