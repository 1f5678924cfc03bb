/*
 * Walks through the share features in one seeded desktop, from the dialog to a browser, another
 * person's link and the list. The steps build on each other: the dialog step makes the links and
 * returns the address that the browser step opens, and the list step finds those links again. One
 * `Faults` object is the service's interceptor and is also passed to the list step, which uses it
 * to refuse or delay the list. The desktop is removed even when a step throws.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import type { TestUser } from '@service/testing';
import {
  askForOperation,
  button,
  chooseFromMenu,
  closeQuestion,
  namedService,
  startWebBrowser,
  type TestDesktop,
} from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

/** The share dialog, the list of links, and a link in a browser and in another's client. */
export async function takeShares(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSeededDesktop({
    ...(await namedService()),
    intercept: faults.intercept,
  });
  try {
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    await closeQuestion(page);
    const address = await takeDialog(page, take);
    await takeWebPages(address, take);
    await takeSaving(page, take, desktop);
    await takeList(page, take, faults, await desktop.service.signInUser('lin'));
  } finally {
    await desktop.remove();
  }
}

async function takeDialog(page: Page, take: Camera): Promise<string> {
  await chooseFromMenu(page, '工作', '分享');
  // Read before a password is set, so the returned address carries none; `takeWebPages` adds the
  // `pwd` parameter itself.
  const address = await page.getByRole('dialog').getByRole('link').innerText();
  await take(page, 'share-dialog');
  await button(page, '添加访问密码').click();
  await page.getByLabel('访问密码').fill('k7x2mq');
  await button(page, '邮件分享').click();
  await page.keyboard.type('wang@example.org;wei@example.org');
  await button(page, '发送').click();
  await page.getByText('邮件未寄出').waitFor();
  await button(page, '关闭弹窗').click();
  // Sharing a second folder also puts a second link in the list, which `takeList` later clicks by
  // this long name.
  await chooseFromMenu(page, longNames.folder, '分享');
  await button(page, '添加访问密码').click();
  await button(page, '邮件分享').click();
  await button(page, '常用联系人').click();
  await page.getByRole('checkbox', { name: 'wang' }).click();
  await take(page, 'share-dialog-contacts');
  await page.getByRole('combobox', { name: '收件人' }).fill('w');
  await page.keyboard.press('ArrowDown');
  await take(page, 'share-dialog-matches');
  await button(page, '关闭弹窗').click();
  return address;
}

async function takeWebPages(address: string, take: Camera): Promise<void> {
  const browser = await startWebBrowser(process.env, new URL(address).origin);
  // The password has to differ from the k7x2mq typed in `takeDialog`, or the page would open the
  // share instead of asking. The next visit uses the right one and gets to the folder.
  const web = await browser.open(`${address}?pwd=wrong1`);
  await take(web, 'link-password');
  await web.goto(`${address}?pwd=k7x2mq`);
  await web.getByRole('link', { name: '工作', exact: true }).click();
  await web.waitForLoadState('networkidle');
  await take(web, 'link-folder');
  // One more character turns the address into one that was never handed out, which gives the page
  // for an ended link.
  await web.goto(`${address}0`);
  await take(web, 'link-ended');
  await browser.close();
}

/**
 * The link is made with commands of `desktop.user`, while the client was started for the account
 * lin. The client is then told to save by the share's key alone, so it has to ask for the
 * password. Cancelling at the end leaves the drive as it was for the list step.
 */
async function takeSaving(page: Page, take: Camera, { service, user }: TestDesktop) {
  const file_list = [{ file_id: service.addFile(user.mainFolder, longNames.archive).key }];
  const { share_key } = await user.command('ZyvoShareAddV2', { file_list });
  await user.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'k7x2mq' });
  await askForOperation(page, 'saveShared', { payload: { shareKey: share_key } });
  await page.getByLabel('请输入分享密码').fill('k7x2mq');
  await take(page, 'save-shared-password');
  await button(page, '确定').click();
  await page.getByRole('dialog', { name: '保存到' }).waitFor();
  await take(page, 'save-shared-folder');
  await button(page, '取消').click();
}

async function takeList(page: Page, take: Camera, faults: Faults, user: TestUser): Promise<void> {
  // The order matters: sharing needs the key of an existing folder, and deleting the folder
  // afterwards leaves a link whose content is gone for the list to show.
  const { dir_key } = await user.command('DiskDirCreate', {
    pdir_key: user.mainFolder,
    dir_name: '旧资料',
  });
  await user.command('ZyvoShareAddV2', { dir_list: [{ dir_key }] });
  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  // Planned before the list is opened, so that its first request is the one refused and the reload
  // button appears.
  faults.plan('ZyvoShareList', { kind: 'refuse', code: 400004 });
  await page.locator('.layout-aside').getByText('分享链接').click();
  await button(page, '重新加载').waitFor();
  await take(page, 'shares-failed');
  // The hold keeps the answer back until `letList()` is called, so the loading state lasts as long
  // as the picture needs. It has to be in place before the click, and be released before the
  // list's entries are looked for.
  const letList = faults.hold('ZyvoShareList');
  await button(page, '重新加载').click();
  await take(page, 'shares-loading');
  letList();
  const list = page.getByRole('listbox', { name: '分享链接列表' });
  await list.getByText(longNames.folder).click();
  await take(page, 'shares');
  await chooseFromMenu(page, '工作', '修改访问密码');
  // Three characters, against the six used for the links above; the dialog is then cancelled, so
  // the old password stays.
  await page.getByRole('dialog').getByRole('textbox').fill('k7x');
  await take(page, 'shares-password');
  await button(page, '取消').click();
  // Selecting every link lets a single cancellation empty the list, which the wait for the empty
  // text depends on.
  await list.press('Control+a');
  await take(page, 'shares-selection');
  await button(page, '取消分享').click();
  await page.getByText('暂无分享链接').waitFor();
  await take(page, 'shares-empty');
}
