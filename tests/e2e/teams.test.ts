/*
 * Runs whole stories of teams through client windows: working with files, fitting a small window,
 * giving rights, following changes of rights, and keeping two teams apart. A test fills a service,
 * drives one or more clients, and checks what they show, often against the trees kept by the
 * service or on the disk. The helpers at the top narrow a step to the open dialog or to one listed
 * item. Later steps rest on the names and places left by earlier ones, so their order matters.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { TeamLevel } from '@service/store/teams';
import { addTeam, type TestTeam } from '@service/teams/testing';
import type { TestUser } from '@service/testing';
import { photo } from '../samples/photos';
import {
  accessibilityFaults,
  button,
  chooseFromMenu,
  cloudTree,
  downloadItem,
  dropPaths,
  fillDrive,
  itemNamed,
  localTree,
  namesOnScreen,
  openDrive,
  switchTo,
  writeTree,
} from './harness';

const dialog = (page: Page) => page.getByRole('dialog');
/**
 * Looks within the dialog, as the page behind it may have a button of the same name: '移交' is first
 * clicked in the page and then here.
 */
const press = (page: Page, name: string) => button(dialog(page), name).last().click();
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();
const select = (page: Page, name: string) =>
  itemNamed(page, name).click({ modifiers: ['ControlOrMeta'] });
/**
 * Sorts both sides, so the order on the screen doesn't count: ['plans', 'archive'] also fits a
 * list that begins with archive.
 */
const shows = (page: Page, names: string[]) =>
  expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(names.toSorted());

it('works with a team’s files as with the drive’s', async () => {
  const drive = await openDrive({
    fill: (desktop) => {
      const team = addTeam(desktop.service, 'design', desktop.user);
      team.addFolder('plans');
      team.addFolder('archive');
      return fillDrive(desktop, { 'letters/first.txt': 'dear', 'budget.txt': '100' });
    },
  });
  const { page, service, home, client } = drive;
  // Takes a single row, so the name must be unique among the service's folders; for an unknown
  // name the result is undefined in spite of the cast.
  const folderKey = (name: string) =>
    service.store.database
      .prepare('SELECT key FROM folders WHERE name = ?')
      .pluck()
      .get(name) as string;
  const local = join(home, 'local');
  writeTree(local, {
    'drafts/deep/one.bin': randomBytes(2_000_000),
    'drafts/two.txt': 'two',
    'cover.jpg': await photo(1, 800, 600),
  });

  await switchTo(page, 'design');
  await shows(page, ['plans', 'archive']);
  await page.reload();
  await shows(page, ['plans', 'archive']);
  await button(page, '新建文件夹').waitFor();
  await open(page, 'plans');
  await page.getByText('暂无文件').waitFor();
  await dropPaths(page, [join(local, 'drafts'), join(local, 'cover.jpg')]);
  await shows(page, ['drafts', 'cover.jpg']);
  await expect.poll(() => cloudTree(service, folderKey('plans'))).toEqual(localTree(local));

  await open(page, 'cover.jpg');
  const preview = await client.window('preview');
  await preview.getByRole('img').first().waitFor();
  await preview.close();

  await downloadItem(page, 'drafts');
  // The download brings the folder drafts itself, so the expected tree gets that prefix and an
  // entry for the folder.
  await expect
    .poll(() => localTree(join(home, 'Downloads')))
    .toEqual(localTree(join(local, 'drafts'), 'drafts/', { drafts: 'folder' }));

  await chooseFromMenu(page, 'cover.jpg', '重命名');
  await page.getByRole('textbox', { name: '重命名' }).fill('front.jpg');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  await chooseFromMenu(page, 'front.jpg', '移动到');
  // A file can't stand at the top, which nobody has chosen yet.
  await dialog(page).getByText('archive').waitFor();
  expect(await button(page, '确定').isDisabled()).toBe(true);
  expect(await dialog(page).getByRole('alert').innerText()).toBe('');
  await dialog(page).getByText('archive').click();
  await press(page, '确定');
  await shows(page, ['drafts']);
  // The name is given as an array because a plain 'front.jpg' would be read as the path front,
  // then jpg.
  expect(cloudTree(service, folderKey('archive'))).toHaveProperty(['front.jpg']);

  await button(page, '上传').click();
  await page.getByRole('menuitem', { name: '从个人云盘导入' }).click();
  await dialog(page).getByText('budget.txt').click();
  await press(page, '导入');
  await shows(page, ['drafts', 'budget.txt']);

  await page.getByPlaceholder('搜索团队文件').fill('front');
  await page.keyboard.press('Enter');
  await chooseFromMenu(page, 'front.jpg', '跳转到目录');
  await shows(page, ['front.jpg']);
  await button(page, '返回搜索结果').click();
  await page.getByRole('heading', { name: '搜索结果' }).waitFor();
  await shows(page, ['front.jpg']);

  await switchTo(page, '个人云盘');
  await shows(page, ['letters', 'budget.txt']);
  await itemNamed(page, 'letters').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '复制到' }).hover();
  await page.getByRole('menuitem', { name: 'design' }).click();
  await dialog(page).getByText('archive').click();
  await press(page, '确定');
  // The folder counts as an entry of its own beside the file in it; front.jpg was moved here
  // before.
  const copied = ['front.jpg', 'letters', 'letters/first.txt'];
  await expect
    .poll(() => Object.keys(cloudTree(service, folderKey('archive'))).sort())
    .toEqual(copied);
  await shows(page, ['letters', 'budget.txt']);
});

it('keeps names, views and the used space in sight in the lowest and narrowest window', async () => {
  const letter = 'minutes of the meeting in March.txt';
  const { page } = await openDrive({
    fill({ service, user }) {
      const plans = addTeam(service, 'design', user).addFolder('plans');
      service.addFile(plans, letter);
    },
  });
  await page.setViewportSize({ width: 920, height: 700 });
  const isInSight = async () => {
    await page.getByRole('note').getByText('团队Zyvo', { exact: true }).waitFor();
    const views = page.getByRole('navigation', { name: '导航' });
    // Playwright scrolls an element into view before it clicks, so the clicks below can't tell
    // whether the list fits. Equal heights can: nothing of it is left to scroll.
    expect(await views.evaluate((list) => list.scrollHeight - list.clientHeight)).toBe(0);
    // A trial click does the checks of a click without clicking, and times out if something else
    // covers the button.
    await views.getByRole('button').last().click({ trial: true });
    await page.getByRole('progressbar', { name: '存储空间' }).click({ trial: true });
  };
  await isInSight();
  await switchTo(page, 'design');
  await isInSight();
  await open(page, 'plans');
  const name = itemNamed(page, letter).getByTitle(letter);
  await page.getByRole('complementary', { name: '详细信息' }).getByText('所有者').waitFor();
  expect((await name.boundingBox())!.width).toBeGreaterThan(150);
});

it('gives a member rights on a folder, and then the folder itself', async () => {
  const drive = await openDrive();
  const { page: mira, service, dataFolder, home, user } = drive;
  addTeam(service, 'design', user, [await service.addUser('tom')]);
  const local = join(home, 'local');
  writeTree(local, { 'brief.txt': 'short', 'notes.txt': 'long' });
  // The team was added after the client had started, and the restarted client finds it. The first
  // window is closed by this, so mira can't be used from here on.
  const { page: creator } = await drive.restart();
  expect(mira.isClosed()).toBe(true);

  await switchTo(creator, 'design');
  await creator.getByText('请新建文件夹并分配权限').waitFor();
  await button(creator, '新建文件夹').click();
  await creator.getByPlaceholder('输入名称').fill('briefs');
  await press(creator, '新建');
  await creator.getByRole('dialog', { name: '设置权限：briefs' }).waitFor();
  expect(await accessibilityFaults(creator)).toEqual([]);
  await press(creator, '添加成员');
  await creator.getByRole('checkbox', { name: 'tom' }).click();
  expect(await accessibilityFaults(creator)).toEqual([]);
  await press(creator, '添加');
  await button(creator, 'tom的权限：可查看').click();
  await creator.getByRole('menuitem', { name: /^可上传/ }).click();
  await button(creator, 'tom的权限：可上传').waitFor();
  await press(creator, '关闭弹窗');

  const client = await drive.start({ account: 'tom', dataFolder: join(dataFolder, 'tom') });
  const tom = await client.window('app');
  await switchTo(tom, 'design');
  await expect.poll(() => button(tom, '新建文件夹').getAttribute('aria-disabled')).toBe('true');
  await open(tom, 'briefs');
  await dropPaths(tom, [join(local, 'brief.txt')]);
  await shows(tom, ['brief.txt']);
  // New contents under the same name, so the second drop must ask what to do. Keeping both ends in
  // two files, brief.txt and brief(1).txt.
  writeTree(local, { 'brief.txt': 'shorter' });
  await dropPaths(tom, [join(local, 'brief.txt')]);
  await press(tom, '保留两者');
  await shows(tom, ['brief.txt', 'brief(1).txt']);
  await select(tom, 'brief.txt');
  // Waiting for the download button shows that the selection has reached the toolbar; without it,
  // the count of 0 for deletion could be taken too early.
  await button(tom, '下载').waitFor();
  expect(await button(tom, '删除').count()).toBe(0);
  await tom.keyboard.press('F2');
  expect(await tom.getByRole('textbox', { name: '重命名' }).count()).toBe(0);

  await creator.getByRole('complementary', { name: '详细信息' }).waitFor();
  await select(creator, 'briefs');
  await button(creator, '移交').click();
  await creator.getByRole('radio', { name: 'tom' }).click();
  await press(creator, '移交');
  await creator.getByText('移交成功').waitFor();
  expect(await accessibilityFaults(creator)).toEqual([]);

  await tom.getByRole('navigation', { name: '路径' }).getByText('全部').click();
  await select(tom, 'briefs');
  // Owning the folder, tom now gets buttons to hand it on and to delete it; the wait gives the
  // change time to reach his window.
  await button(tom, '移交').waitFor();
  await button(tom, '删除').click();
  await tom.getByText('只有管理员可以在回收站找回').waitFor();
  await press(tom, '确定');
  await tom.getByText('没有文件夹或管理员未分配权限').waitFor();
});

it('brings top folders back to their place, and follows the rights that others change', async () => {
  // fill sets these three while openDrive runs; the ! below tells the type checker so.
  let lea: TestUser;
  let head: TestTeam['head'];
  let island = '';
  const drive = await openDrive({
    async fill({ service, user }) {
      lea = await service.addUser('lea');
      const team = addTeam(service, 'design', user, [lea]);
      head = team.head;
      team.addFolder('plans', [[lea, TeamLevel.edit]]);
      const secret = team.addFolder('secret');
      // island lies in secret, which lea was given no right on. So secret isn't listed for her,
      // and island appears at her top level beside plans.
      island = team.addFolder('island', [[lea, TeamLevel.read]], secret);
    },
  });
  const { page: mira, user, dataFolder } = drive;
  await switchTo(mira, 'design');
  await shows(mira, ['plans', 'secret']);
  await chooseFromMenu(mira, 'plans', '删除');
  await press(mira, '确定');
  await shows(mira, ['secret']);
  await mira.getByRole('navigation').getByText('回收站').click();
  await chooseFromMenu(mira, 'plans', '还原');
  await press(mira, '确定');
  await mira.getByText('还原成功').waitFor();
  await mira.getByRole('navigation').getByText('文件', { exact: true }).click();
  await shows(mira, ['plans', 'secret']);

  const client = await drive.start({ account: 'lea', dataFolder: join(dataFolder, 'lea') });
  const leasPage = await client.window('app');
  await switchTo(leasPage, 'design');
  await shows(leasPage, ['island', 'plans']);
  await chooseFromMenu(leasPage, 'plans', '移动到');
  await dialog(leasPage).getByText('island').waitFor();
  // After one step down and one up, the dialog must explain that a plain member can't move a
  // folder to the team's top.
  for (const key of ['ArrowDown', 'ArrowUp']) await leasPage.keyboard.press(key);
  await dialog(leasPage).getByText('只有管理员能将文件夹移动到团队根目录下').waitFor();
  await press(leasPage, '取消');

  await chooseFromMenu(mira, 'secret', '移动到');
  await dialog(mira).getByText('plans').click();
  await press(mira, '确定');
  // lea can edit plans, so moving secret into it would show it to her. The dialog says so first,
  // and cancelling must leave both folders in place.
  await dialog(mira).getByText('lea将能看到').waitFor();
  await press(mira, '取消');
  await shows(mira, ['plans', 'secret']);

  const member_uin_list = [lea!.tickets.uin];
  const right = { dir_key: island, op_type: 2, auth_level: TeamLevel.upload, member_uin_list };
  // Sent as a command, past the creator's window, this raises the right on island from read to
  // upload; lea's window has to hear of it by a notice.
  await user.command('ZyvoTeamDirUserBatchOp', right, head!);
  await leasPage.getByRole('navigation').getByText('消息通知').click();
  await button(leasPage, '打开').click();
  const path = leasPage.getByRole('navigation', { name: '路径' });
  await path.getByText('island').waitFor();
  await expect.poll(() => button(leasPage, '上传').isEnabled()).toBe(true);
  await path.getByText('全部').click();
  await shows(leasPage, ['island', 'plans']);

  const change = (auth_level: number) =>
    user.command('ZyvoTeamUserModify', { user_uin: lea.tickets.uin, auth_level }, head);
  await change(TeamLevel.manager);
  // A manager sees the folders as the creator does: secret appears, and island goes back inside
  // it.
  await shows(leasPage, ['plans', 'secret']);
  await chooseFromMenu(leasPage, 'plans', '权限管理');
  await press(leasPage, '关闭弹窗');
  await change(TeamLevel.edit);
  const people = { user_uin_list: member_uin_list };
  await user.command('ZyvoTeamUserBatchDelete', people, head!);
  await open(leasPage, 'plans');
  await leasPage.getByText('你已不在团队“design”中').waitFor();
  expect(await leasPage.getByRole('alert').allInnerTexts()).toHaveLength(1);
});

it('mixes no two teams, whatever is still on its way', async () => {
  const faults = new Faults();
  const keys: Record<string, string> = {};
  const drive = await openDrive({
    intercept: faults.intercept,
    fill({ service, user }) {
      for (const name of ['design', 'club']) {
        keys[name] = addTeam(service, name, user).addFolder(`${name} files`);
        service.addFile(keys[name], `${name}.txt`);
      }
    },
  });
  const { page, service, home, user } = drive;
  const local = join(home, 'local');
  // Each file will hold its own path, such as Tree/2/7.txt for index 7, so one that lands in the
  // wrong place is told by its contents.
  const names = Array.from({ length: 300 }, (_, index) => `Tree/${index % 5}/${index}.txt`);
  writeTree(local, Object.fromEntries(names.map((name) => [name, name])));

  await switchTo(page, 'design');
  await shows(page, ['design files']);
  // Holds back one folder listing, the one that opening 'design files' asks for, until letList is
  // called. By then the window shows the other team.
  const letList = faults.hold('DiskDirBatchList', 1);
  await open(page, 'design files');
  await switchTo(page, 'club');
  await shows(page, ['club files']);
  letList();
  // Its answer comes behind the late one.
  await page.evaluate(() => window.ZyvoJSBridge.relq.invoke({ name: 'DiskUserInfoGet', data: {} }));
  // A plain check instead of a poll: a poll could pass on a first look and miss a late answer that
  // replaces the names afterwards.
  expect(await namesOnScreen(page)).toEqual(['club files']);
  await open(page, 'club files');
  await shows(page, ['club.txt']);

  faults.plan('DiskFileUpload', { kind: 'delay', milliseconds: 0 }, 20);
  const letUpload = faults.hold('DiskFileUpload');
  await dropPaths(page, [join(local, 'Tree')]);
  const count = () => Object.keys(cloudTree(service, keys.club!)).length;
  // club.txt, Tree and its five folders make 7 entries, so more than 20 means that at least 14
  // files have arrived before the switch is tried.
  await expect.poll(count, { timeout: 60_000 }).toBeGreaterThan(20);
  await switchTo(page, 'design');
  await page.getByText('还有任务在进行中，确定要切换？').waitFor();
  await press(page, '取消');

  letUpload();
  const { page: restarted } = await drive.restart();
  await restarted.getByText('任务列表').click();
  await restarted.getByText('已完成 1').waitFor({ timeout: 60_000 });
  // toMatchObject allows for club.txt, which isn't in the local tree. The two checks after it make
  // sure that nothing strayed to the other team or to the personal drive.
  expect(cloudTree(service, keys.club!)).toMatchObject(localTree(local));
  expect(Object.keys(cloudTree(service, keys.design!))).toEqual(['design.txt']);
  expect(cloudTree(service, user.mainFolder)).toEqual({});

  await restarted.getByTitle('跳转到目录').first().click();
  await shows(restarted, ['Tree', 'club.txt']);
  await button(restarted, 'club').waitFor();
});
