/*
 * Drives a client window and a web browser against one test service to check a team folder's share
 * link, its recycle bin and its log. Both tests begin with openTeam, which fills a team, switches
 * the window to it and hands on the folder keys. Steps build on one another: the address read in
 * the dialog is opened in the browser, and the password read there is needed again later. Names
 * and texts arrive late, so they are waited for or polled.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { addTeam } from '@service/teams/testing';
import {
  accessibilityFaults,
  button,
  chooseFromMenu,
  cloudTree,
  goTo,
  itemNamed,
  namedService,
  namesOnScreen,
  openDrive,
  switchTo,
  webBrowserForTest,
} from './harness';

/**
 * The order counts here: the names must be given as the screen lists them, so 'old' stands before
 * 'plans' although it was added second.
 */
const shows = (page: Page, names: string[]) =>
  expect.poll(() => namesOnScreen(page)).toEqual(names);

async function openTeam() {
  // fill runs inside openDrive and writes the keys, so they can be read once openDrive has
  // resolved.
  const keys: Record<string, string> = {};
  const drive = await openDrive({
    ...(await namedService()),
    fill({ service, user }) {
      const team = addTeam(service, 'design', user);
      for (const name of ['plans', 'old']) keys[name] = team.addFolder(name);
      service.addFile(keys.plans!, 'roof.txt', Buffer.from('north'));
      return Promise.resolve();
    },
  });
  const { page } = drive;
  await switchTo(page, 'design');
  await shows(page, ['old', 'plans']);
  return { ...drive, keys };
}

it('shares a team folder at two levels, tells who came, and ends the link', async () => {
  const drive = await openTeam();
  const { page, service, home, keys } = drive;
  await chooseFromMenu(page, 'plans', '分享');
  const dialog = page.getByRole('dialog', { name: '分享: plans' });
  const address = await dialog.getByRole('link').innerText();
  const browser = await webBrowserForTest(drive);
  const web = await browser.open(address);
  await web.getByRole('link', { name: 'plans', exact: true }).click();
  await web.getByRole('link', { name: '下载 roof.txt' }).waitFor();
  expect(await web.getByLabel('选择文件').count()).toBe(0);

  await dialog.getByRole('button', { name: /可查看、下载/ }).click();
  await page.getByRole('menuitemradio', { name: '可上传、查看', exact: true }).click();
  await page.getByText('修改成功').waitFor();
  await dialog.getByRole('checkbox', { name: '访问密码' }).check();
  // The link's text gains the password some time after the box is ticked; without this wait,
  // slice(-6) below could cut the end of the bare address instead.
  await expect.poll(() => dialog.getByRole('link').innerText()).toMatch(/ 密码：\w{6}$/);
  expect(await accessibilityFaults(page)).toEqual([]);
  const password = (await dialog.getByRole('link').innerText()).slice(-6);
  // Two characters are too few, so the first attempt to close is refused with a message. The six
  // characters read before stay valid, as the browser and the settings dialog show further down.
  await dialog.getByRole('textbox', { name: '访问密码' }).fill('ab');
  await button(dialog, '关闭弹窗').click();
  await page.getByText('密码长度必须为6位').waitFor();
  await button(dialog, '关闭弹窗').click();

  await web.reload();
  await web.getByLabel('请输入分享密码').fill(password);
  await button(web, '确定').click();
  await web.getByText('roof.txt').waitFor();
  // At the second level the visitor sees the name and may upload, but no download link may remain.
  expect(await web.getByRole('link', { name: /下载/ }).count()).toBe(0);
  writeFileSync(join(home, 'wish.txt'), 'a window');
  await web.getByLabel('你的姓名').fill('noah');
  await web.getByLabel('选择文件').setInputFiles(join(home, 'wish.txt'));
  await web.getByText('上传成功').waitFor();
  expect(Object.keys(cloudTree(service, keys.plans!)).sort()).toEqual(['roof.txt', 'wish.txt']);
  expect(await accessibilityFaults(web)).toEqual([]);

  await goTo(page, '分享记录');
  const link = itemNamed(page, 'plans');
  await link.getByText('可查看、上传').waitFor();
  await chooseFromMenu(page, 'plans', '访问记录');
  const visitors = page.getByRole('dialog', { name: '访问记录' });
  // The browser loaded the link twice, at first without a password and then with one, which makes
  // two visits. The same two come back below as 2/9 once a limit of nine is set.
  await visitors.getByText('共2人次').waitFor();
  await visitors.getByRole('tab', { name: '上传' }).click();
  await visitors.getByText('noah').waitFor();
  await button(visitors, '关闭弹窗').click();

  await chooseFromMenu(page, 'plans', '分享设置');
  const settings = page.getByRole('dialog', { name: '分享设置: plans' });
  expect(await settings.getByRole('textbox', { name: '访问密码' }).inputValue()).toBe(password);
  await settings.getByRole('checkbox', { name: '访问人数上限' }).check();
  await settings.getByRole('textbox', { name: '访问人数上限' }).fill('9');
  await button(settings, '确定').click();
  await link.getByText('2/9').waitFor();

  await chooseFromMenu(page, 'plans', '取消分享');
  await page.getByText('没有分享过文件').waitFor();
  await web.reload();
  await web.getByText('分享链接不存在或已被取消').waitFor();
});

it('restores and clears what was deleted, and finds it all in the log', async () => {
  const { page } = await openTeam();
  const remove = async (name: string) => {
    await chooseFromMenu(page, name, '删除');
    await button(page.getByRole('dialog'), '确定').click();
    await itemNamed(page, name).waitFor({ state: 'detached' });
  };
  await remove('old');
  await itemNamed(page, 'plans').getByTitle('plans').click();
  await remove('roof.txt');

  await goTo(page, '回收站');
  await shows(page, ['old', 'roof.txt']);
  await chooseFromMenu(page, 'roof.txt', '还原');
  const target = page.getByRole('dialog', { name: '还原到' });
  await target.getByText('plans').click();
  await button(target, '确定').click();
  await shows(page, ['old']);
  await chooseFromMenu(page, 'old', '永久删除');
  await button(page.getByRole('dialog', { name: '永久删除' }), '确定').click();
  await page.getByText('已永久删除1个文件').waitFor();
  await page.getByText('您可以在这里找回最近删除的文件').waitFor();

  await goTo(page, '操作记录');
  const records = page.getByRole('list', { name: '操作记录' }).getByRole('listitem');
  const labels = () => records.locator('.record-label').allTextContents();
  const texts = async () => (await labels()).map((text) => text.trim());
  // Newest first, the reverse of the steps above: folder deleted, file deleted, file restored,
  // folder deleted for good.
  await expect.poll(texts).toEqual(['永久删除 文件夹', '还原 文件', '删除 文件', '删除 文件夹']);
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('button', { name: /全部操作/ }).click();
  await page.getByRole('menuitemradio', { name: '删除' }).click();
  await expect.poll(texts).toEqual(['删除 文件', '删除 文件夹']);
  // Capitals find roof.txt too, and the filter for deletions stays on, or its restoring would be
  // listed as well.
  await page.getByPlaceholder('输入关键词').fill('ROOF');
  await page.keyboard.press('Enter');
  await expect.poll(texts).toEqual(['删除 文件']);

  const days = page.getByPlaceholder('开始日期 - 结束日期');
  await days.click();
  await page.locator('.dp--today').dblclick();
  // A double click picks today as both ends of the range; \1 demands that the second date repeats
  // the first.
  await expect.poll(() => days.inputValue()).toMatch(/^(\S+) - \1$/);
  await expect.poll(texts).toEqual(['删除 文件']);
  // The record leads to the folder the file was deleted from, and roof.txt there shows that it was
  // restored to it.
  await records.getByRole('button', { name: '/plans' }).click();
  await shows(page, ['roof.txt']);
});
