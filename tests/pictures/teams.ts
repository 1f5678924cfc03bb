/*
 * Shows a team's files to lin, who created two of the teams and is a plain member of the third.
 * The teams are made in the service first, then one page is walked through in order. `walkFiles`
 * leaves the folder 发布计划 open, and `walkFolderRights` works on that open folder without choosing
 * it again. Dialogs that would change something are cancelled, so files and rights stay as they
 * were for the later steps.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { addTeam } from '@service/teams/testing';
import type { TestService } from '@service/testing';
import { button, chooseFromMenu, itemNamed, switchTo } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

const faults = new Faults();

/** The files of a team, as its creator and as a member sees them. */
export async function takeTeams(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  try {
    await addTeams(desktop.service);
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    await walkFiles(page, take);
    await walkFolderRights(page, take);
    await search(page, take);
    await visitEmptyTeams(page, take);
  } finally {
    await desktop.remove();
  }
}

async function addTeams(service: TestService): Promise<void> {
  const lin = await service.signInUser('lin');
  const names = ['ada', 'ben', longNames.colleague, 'dora'];
  const [ada, ben, cleo, dora] = await Promise.all(names.map(service.addUser));
  // lin creates this team, with ada as manager and the other three as members. In 读书会 the roles
  // are turned round: ada creates it and lin only belongs to it.
  const team = addTeam(service, longNames.team, lin, [ben!, cleo!, dora!], [ada!]);
  addTeam(service, '读书会', ada!, [lin]);
  addTeam(service, '新团队', lin);
  // dora is in the team but gets no right on this folder, so `walkFolderRights` can offer her as
  // somebody to add. ben's entry is the one shown there as 可编辑.
  const plans = team.addFolder('发布计划', [
    [ben!, 40],
    [cleo!, 60],
  ]);
  team.addFolder(longNames.folder, [[ben!, 50]]);
  team.addFolder('会议记录');
  await lin.command('DiskDirCreate', { pdir_key: plans, dir_name: '第一季度' }, team.head);
  for (const name of ['来宾名单.xlsx', '海报.png', longNames.document, '预算.pdf']) {
    service.addFile(plans, name);
  }
}

/**
 * Picks the last button of that name, which matters when a dialog repeats a name already used on
 * the page behind it.
 */
const press = (page: Page, name: string) => button(page, name).last().click();

async function walkFiles(page: Page, take: Camera): Promise<void> {
  await button(page, '个人云盘').click();
  await take(page, 'team-switch');
  // Holds back the folder list before the team is chosen, so the loading state stays until
  // `letList()` releases it. Without the release the wait for 发布计划 could not end.
  const letList = faults.hold('DiskDirBatchList');
  await page.getByRole('menuitemradio', { name: longNames.team }).click();
  await take(page, 'team-loading');
  letList();
  await itemNamed(page, '发布计划').waitFor();
  await take(page, 'team-top');
  await itemNamed(page, '发布计划').getByTitle('发布计划').click();
  await itemNamed(page, '第一季度').waitFor();
  await take(page, 'team-folder');
  await itemNamed(page, '海报.png').click({ button: 'right' });
  await take(page, 'team-menu');
  await page.keyboard.press('Escape');
  await chooseFromMenu(page, '海报.png', '移动到');
  // Down and up again brings the choice back to the team's top level, where files cannot be put,
  // and the message about that appears.
  for (const key of ['ArrowDown', 'ArrowUp']) await page.keyboard.press(key);
  await page.getByText('不能将文件移动到团队根目录下').waitFor();
  await take(page, 'team-move');
  // Cancelled so the poster stays in its folder, where `search` later jumps to it.
  await press(page, '取消');
  await button(page, '缩略图').click();
  await take(page, 'team-thumbnails');
  await button(page, '列表').click();
}

async function walkFolderRights(page: Page, take: Camera): Promise<void> {
  await page.getByRole('tab', { name: '最近动态' }).click();
  await take(page, 'team-activity');
  await page.getByRole('tab', { name: '详细信息' }).click();
  await press(page, '设置权限');
  await button(page, 'ben的权限：可编辑').waitFor();
  await press(page, 'ben的权限：可编辑');
  await take(page, 'team-folder-rights');
  // Closes the list of rights without picking one, so ben keeps his.
  await page.keyboard.press('Escape');
  await press(page, '添加成员');
  await page.getByRole('checkbox', { name: 'dora' }).click();
  await take(page, 'team-folder-add-members');
  await press(page, '取消');
  await press(page, '关闭弹窗');
  await press(page, '移交');
  await page.getByRole('radio', { name: 'ben' }).click();
  await take(page, 'team-hand-over');
  await press(page, '取消');
}

async function search(page: Page, take: Camera): Promise<void> {
  await page.getByPlaceholder('搜索团队文件').fill('海报');
  await page.keyboard.press('Enter');
  await itemNamed(page, '海报.png').waitFor();
  await take(page, 'team-search');
  // Going to the file's folder from a result is what brings up the button for returning to the
  // results.
  await chooseFromMenu(page, '海报.png', '跳转到目录');
  await button(page, '返回搜索结果').waitFor();
  await take(page, 'team-from-search');
}

async function visitEmptyTeams(page: Page, take: Camera): Promise<void> {
  // Neither team has folders, but the text depends on the role: the creator is told to make a
  // folder, while a member is told that there is none or that no rights were given.
  await switchTo(page, '新团队');
  await page.getByText('请新建文件夹并分配权限').waitFor();
  await take(page, 'team-empty');
  await switchTo(page, '读书会');
  await page.getByText('没有文件夹或管理员未分配权限').waitFor();
  await take(page, 'team-empty-for-members');
}
