/*
 * Shows shared groups and the collecting of files, both in the client and in the browser of
 * someone who was sent a link. `addGroups` prepares three groups before the client starts and
 * returns an invitation. `walkDrive` sets up a collecting folder and returns its link, which
 * `visitInbox` opens at the end to upload files. The client and the browser run side by side on
 * the same service, and both are closed even if a step fails.
 */
import type { Page } from 'playwright-core';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import type { TestService } from '@service/testing';
import { chooseFromMenu, itemNamed, startWebBrowser } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

const faults = new Faults();

/** Shared groups, collecting folders, and their pages in the browser. */
export async function takeGroups(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  const browser = await startWebBrowser(process.env, desktop.serviceAddress);
  try {
    const invitation = await addGroups(desktop.service);
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    const link = await walkDrive(page, take);
    await walkGroups(page, take);
    await take(await browser.open(invitation), 'group-invitation');
    await visitInbox(await browser.open(link), take);
  } finally {
    await browser.close();
    await desktop.remove();
  }
}

async function addGroups(service: TestService): Promise<string> {
  const lin = await service.signInUser('lin');
  // `Promise.all` keeps the order of the names, whichever user is added first, so the three
  // variables match them.
  const [ada, ben, cleo] = await Promise.all(
    ['ada', longNames.colleague, 'cleo'].map(service.addUser),
  );
  await addGroup(service, '读书会', ada!, [lin]);
  await addGroup(service, '家庭相册', lin, [ada!, ben!]);
  // The user who comes before the list counts as a member too: one and the three listed make the
  // `4 位成员` that `walkGroups` clicks.
  const group = await addGroup(service, longNames.group, ben!, [lin, ada!, cleo!]);
  service.addFile(group.key, '来宾名单.xlsx');
  return group.invite();
}

/**
 * Takes the last match in the document, for when a dialog and the page behind it have buttons of
 * the same name. The name has to match exactly.
 */
const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).last().click();

async function walkDrive(page: Page, take: Camera): Promise<string> {
  await chooseFromMenu(page, longNames.folder, '添加到共享组');
  await page.getByText('读书会').waitFor();
  await press(page, '创建共享组');
  await take(page, 'group-chooser');
  await press(page, '取消');
  await chooseFromMenu(page, longNames.folder, '收集文件');
  await page.getByText('欢迎使用收集文件功能').waitFor();
  await take(page, 'inbox-welcome');
  await press(page, '开始收集');
  await page.getByText('设置截止时间').click();
  await page.getByPlaceholder('选择日期时间').click();
  await take(page, 'inbox-deadline');
  // The first of March of next year lies ahead on whatever day this runs: in 2026 it is
  // `2027-03-01 18:00`.
  await page.getByPlaceholder('选择日期时间').fill(`${new Date().getFullYear() + 1}-03-01 18:00`);
  await page.keyboard.press('Enter');
  await page.getByText('设置成功').waitFor();
  // Read while the dialog is still open, since the link is gone once it closes.
  const link = await page.getByRole('dialog').getByRole('link').innerText();
  await press(page, '关闭弹窗');
  return link;
}

async function walkGroups(page: Page, take: Camera): Promise<void> {
  // Set before the groups are opened, so that their first listing fails; the reload afterwards
  // gets through.
  faults.plan('ShareDirDirList', { kind: 'refuse', code: resultCodes.serviceFault });
  await page.getByRole('navigation').getByText('共享组').click();
  await page.getByText('加载失败').waitFor();
  await take(page, 'groups-failed');
  await press(page, '重新加载');
  await page.getByText('读书会').waitFor();
  await press(page, '新建共享组');
  await take(page, 'groups');
  await page.getByRole('textbox', { name: '共享组名称' }).fill('');
  await page.keyboard.press('Enter');
  await press(page, longNames.group);
  await press(page, '导入Zyvo文件');
  await itemNamed(page, '工作').click();
  // The clicks add up without Control here: both files are chosen when the picture is taken.
  for (const name of ['发布会方案.pptx', '海边日落.jpg']) await itemNamed(page, name).click();
  await take(page, 'choose-files');
  await press(page, '添加到共享组');
  await page.getByText('共享成功').waitFor();
  await itemNamed(page, '海边日落.jpg').click();
  await press(page, '4 位成员');
  await take(page, 'group-content');
}

async function visitInbox(page: Page, take: Camera): Promise<void> {
  // The uploads exist only in memory, as Playwright accepts a name, a type and a buffer in place
  // of a path. Both have the same content, and one has a long name to try the layout.
  const buffer = Buffer.from('sample');
  const files = ['第三章作业.docx', '实验记录（最终版，含全部原始数据）.xlsx'];
  await page
    .getByLabel('选择文件')
    .setInputFiles(files.map((name) => ({ name, buffer, mimeType: 'text/plain' })));
  await page.getByRole('button', { name: '开始上传' }).waitFor();
  await take(page, 'inbox-name');
  await page.getByLabel('你的姓名').fill('林小明');
  await page.keyboard.press('Enter');
  // `nth(1)` is the second match, so this waits until both files are uploaded; the first match
  // would be there after one.
  await page.getByText('上传成功').nth(1).waitFor();
  await take(page, 'inbox-page');
}
