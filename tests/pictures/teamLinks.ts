/*
 * Follows a team's shared folder from the link dialog through the browser, the list of links, the
 * recycle bin and the log. The team is filled directly in the service, then a single client page
 * is led through the steps in a fixed order. Empty pages come first, because the later steps
 * create the links, deleted files and log entries that fill them. Every helper leaves the page
 * without an open dialog for the next one, apart from the last, and the desktop is removed in any
 * case.
 */
import type { Page } from 'playwright-core';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { picture } from '@service/seed/contents';
import { addTeam, type TestTeam } from '@service/teams/testing';
import type { TestUser } from '@service/testing';
import {
  button,
  chooseFromMenu,
  goTo,
  itemNamed,
  namedService,
  startWebBrowser,
  type TestDesktop,
} from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

/**
 * Shared by the interceptor given to the service and by `takeLinks` and `takeLog`, which plan a
 * refusal on it just before the request that should fail.
 */
const faults = new Faults();

/** A team's share links with their pages in a browser, its recycle bin and its log. */
export async function takeTeamLinks(take: Camera): Promise<void> {
  const desktop = await startSampleDesktop({
    ...(await namedService()),
    intercept: faults.intercept,
  });
  try {
    const team = await fillTeam(desktop);
    const page = await (await desktop.start()).window('app');
    await button(page, '个人云盘').click();
    await page.getByRole('menuitemradio', { name: longNames.team }).click();
    await itemNamed(page, longNames.folder).waitFor();
    await takeEmptyPages(page, take);
    await takeDialog(page, take, desktop);
    await takeLinks(page, take);
    await takeBin(page, take);
    await takeLog(page, take, desktop.user, team);
  } finally {
    await desktop.remove();
  }
}

async function fillTeam({ service, user }: TestDesktop): Promise<TestTeam> {
  const ben = await service.addUser('ben');
  const team = addTeam(service, longNames.team, user, [ben]);
  const plans = team.addFolder(longNames.folder, [[ben, 40]]);
  team.addFolder('素材', [[ben, 40]]);
  // The poster gets real picture content, 900 by 600, because `takeDialog` opens it in the
  // browser; the other files are added by name alone.
  service.addFile(plans, '海报.png', await picture('png', 900, 600, ['#93c5fd', '#d8b4fe']));
  for (const name of ['来宾名单.xlsx', longNames.document, '预算.pdf'])
    service.addFile(plans, name);
  return team;
}

async function takeEmptyPages(page: Page, take: Camera): Promise<void> {
  // The second entry is the stem of the picture's name: `team-bin` gives `team-bin-empty` here,
  // and `takeBin` uses the bare stem for the filled page.
  for (const [view, name] of [
    ['分享记录', 'team-links'],
    ['回收站', 'team-bin'],
    ['操作记录', 'team-log'],
  ] as const) {
    await goTo(page, view);
    await page.locator('.zv-empty').last().waitFor();
    await take(page, `${name}-empty`);
  }
  // Back to the files, where `takeDialog` expects to find the folder's menu.
  await goTo(page, '文件');
}

async function takeDialog(page: Page, take: Camera, { service }: TestDesktop): Promise<void> {
  await chooseFromMenu(page, longNames.folder, '分享');
  const dialog = page.getByRole('dialog');
  await take(page, 'team-share');
  await dialog.getByRole('button', { name: /可查看、下载/ }).click();
  await take(page, 'team-share-levels');
  await page.getByRole('menuitemradio').last().click();
  // The access password has to be ticked here, since the link's text is later split into an
  // address and a password.
  for (const name of ['访问密码', '访问人数上限', '链接有效期']) {
    await dialog.getByRole('checkbox', { name }).check();
  }
  await dialog.getByRole('textbox', { name: '访问人数上限' }).fill('20');
  await page.getByPlaceholder('选择日期时间').click();
  await take(page, 'team-share-end');
  await page.keyboard.press('Escape');
  await page.getByText('更多分享方式').click();
  await take(page, 'team-share-settings');
  await page.getByRole('menuitem', { name: '发送至Tolli' }).click();
  await take(page, 'team-share-code');
  await button(page, '返回').click();
  await page.getByText('更多分享方式').click();
  await page.getByRole('menuitem', { name: '发送邮件' }).click();
  await page.keyboard.type('wang@example.org;wei;');
  await take(page, 'team-share-mail');
  await button(page, '返回').click();
  // The text reads 链接：A 密码：B. Removing the first label and splitting at the second gives A and B,
  // so both labels must match the dialog's wording exactly, including the space before the second.
  // It has to be read before the dialog is closed.
  const [address, password] = (await dialog.getByRole('link').innerText())
    .replace('链接：', '')
    .split(' 密码：');
  await button(page, '关闭弹窗').click();

  const browser = await startWebBrowser(process.env, new URL(address!).origin);
  const web = await browser.open(`${address}?pwd=${password}`);
  await web.getByRole('link', { name: longNames.folder, exact: true }).click();
  await web.waitForLoadState('networkidle');
  await take(web, 'team-link-page');
  // Changes the level in the database rather than in the dialog. The statement has no condition
  // and so touches every share, which does no harm while this walk has made only one; the second
  // is made in `takeLinks`.
  service.store.database.exec('UPDATE shares SET auth_level = 30');
  await web.goto(address!);
  await take(web, 'team-link-upload-only');
  // The level is raised again because the walk now goes into the folder and opens the poster. The
  // watermark is a setting of the team, not of the share, hence the second table.
  service.store.database.exec(
    'UPDATE shares SET auth_level = 50; UPDATE teams SET share_watermark = 1',
  );
  // No password in the address this time: the step relies on the earlier visit in the same browser
  // having opened the link.
  await web.goto(address!);
  await web.getByRole('link', { name: longNames.folder, exact: true }).click();
  await web.getByRole('link', { name: '海报.png', exact: true }).click();
  await web.waitForLoadState('networkidle');
  await take(web, 'team-link-watermark');
  await browser.close();
}

async function takeLinks(page: Page, take: Camera): Promise<void> {
  // Opening and closing the dialog is enough to make a link for this folder; the list is expected
  // to hold it a few lines below.
  await chooseFromMenu(page, '素材', '分享');
  await button(page, '关闭弹窗').click();
  faults.plan('ZyvoShareList', { kind: 'refuse', code: resultCodes.serviceFault });
  await goTo(page, '分享记录');
  await button(page, '重新加载').waitFor();
  await take(page, 'team-links-failed');
  await button(page, '重新加载').click();
  await itemNamed(page, '素材').click();
  await take(page, 'team-links');
  await chooseFromMenu(page, longNames.folder, '访问记录');
  // The visits listed here come from the browser in `takeDialog`. Nobody uploaded through the
  // link, so the upload tab has no records.
  await page.getByText('人次').waitFor();
  await take(page, 'team-link-visitors');
  await page.getByRole('tab', { name: '上传' }).click();
  await page.getByText('无记录').waitFor();
  await take(page, 'team-link-no-visitors');
  await button(page, '关闭弹窗').click();
  await chooseFromMenu(page, longNames.folder, '分享设置');
  await take(page, 'team-link-settings');
  await button(page, '取消').click();
}

async function takeBin(page: Page, take: Camera): Promise<void> {
  await goTo(page, '文件');
  await itemNamed(page, longNames.folder).getByTitle(longNames.folder).click();
  for (const name of ['海报.png', longNames.document]) {
    await chooseFromMenu(page, name, '删除');
    await button(page, '确定').click();
    // Waits until the row is gone, so that the next menu is not opened on a list that is about to
    // change.
    await itemNamed(page, name).waitFor({ state: 'detached' });
  }
  await goTo(page, '回收站');
  await itemNamed(page, '海报.png').click({ position: { x: 400, y: 20 } });
  await take(page, 'team-bin');
  await chooseFromMenu(page, '海报.png', '永久删除');
  await take(page, 'team-bin-question');
  // Cancelled so that the poster is still in the bin for the restore question below.
  await button(page, '取消').click();
  await chooseFromMenu(page, '海报.png', '还原');
  // The dialog names the folder the file was deleted from; its appearance shows that the dialog
  // has finished loading.
  await page.getByRole('dialog').getByText(longNames.folder).waitFor();
  await take(page, 'team-bin-restore');
  await button(page, '取消').click();
}

async function takeLog(page: Page, take: Camera, user: TestUser, team: TestTeam): Promise<void> {
  const material = team.addFolder('图片与视频');
  // Each round creates a folder and then renames it with the key it got back, so the commands must
  // run one after the other. Twenty rounds send 40 commands; the third makes 第3周 and turns it into
  // 第3周（定稿）.
  for (let week = 1; week <= 20; week += 1) {
    const folder = { pdir_key: material, dir_name: `第${week}周` };
    const { dir_key } = await user.command('DiskDirCreate', folder, team.head);
    await user.command(
      'DiskDirAttrModify',
      { dir_key, dst_dir_name: `第${week}周（定稿）` },
      team.head,
    );
  }
  await goTo(page, '操作记录');
  await page.getByRole('listitem').first().waitFor();
  await take(page, 'team-log');
  await page.getByRole('button', { name: /全部操作/ }).click();
  await take(page, 'team-log-kinds');
  await page.keyboard.press('Escape');
  await page.getByPlaceholder('开始日期 - 结束日期').click();
  await take(page, 'team-log-days');
  await page.keyboard.press('Escape');
  await page.getByPlaceholder('输入关键词').fill('nothing');
  await page.keyboard.press('Enter');
  await page.getByText('没有符合条件的记录').waitFor();
  await take(page, 'team-log-no-match');
  // Planned only after the previous search has shown its result, or that search could have met the
  // refusal. A new keyword then sends the request that fails.
  faults.plan('ZyvoPageGetRecordList', { kind: 'refuse', code: resultCodes.serviceFault });
  await page.getByPlaceholder('输入关键词').fill('x');
  await page.keyboard.press('Enter');
  await button(page, '重新加载').waitFor();
  await take(page, 'team-log-failed');
}
