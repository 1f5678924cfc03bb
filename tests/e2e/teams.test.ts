import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { addTeam } from '@service/teams/testing';
import { photo } from '../samples/photos';
import {
  chooseFromMenu,
  cloudTree,
  downloadItem,
  dropPaths,
  fillDrive,
  itemNamed,
  localTree,
  namesOnScreen,
  openDrive,
  writeTree,
} from './harness';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const dialog = (page: Page) => page.getByRole('dialog');
const press = (page: Page, name: string) =>
  dialog(page).getByRole('button', { name, exact: true }).last().click();
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();
const shows = (page: Page, names: string[]) =>
  expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(names.toSorted());
const drop = (page: Page, paths: string[]) =>
  dropPaths(page, page.locator('.item-view-body'), paths);

/** From one space to another, by the switch at the foot of the side column. */
async function switchTo(page: Page, from: string, to: string): Promise<void> {
  await button(page, from).click();
  await page.getByRole('menuitemradio', { name: to }).click();
}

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

  await switchTo(page, '个人云盘', 'design');
  await shows(page, ['plans', 'archive']);
  await open(page, 'plans');
  await page.getByText('暂无文件').waitFor();
  await drop(page, [join(local, 'drafts'), join(local, 'cover.jpg')]);
  await shows(page, ['drafts', 'cover.jpg']);
  await expect.poll(() => cloudTree(service, folderKey('plans'))).toEqual(localTree(local));

  await open(page, 'cover.jpg');
  const preview = await client.window('preview');
  await preview.getByRole('img').first().waitFor();
  await preview.close();

  await downloadItem(page, 'drafts');
  await expect
    .poll(() => localTree(join(home, 'Downloads')))
    .toEqual(localTree(join(local, 'drafts'), 'drafts/', { drafts: 'folder' }));

  await chooseFromMenu(page, 'cover.jpg', '重命名');
  await page.getByRole('textbox', { name: '重命名' }).fill('front.jpg');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  await chooseFromMenu(page, 'front.jpg', '移动到');
  await dialog(page).getByText('不能将文件移动到团队根目录下').waitFor();
  await dialog(page).getByText('archive').click();
  await press(page, '确定');
  await shows(page, ['drafts']);
  expect(cloudTree(service, folderKey('archive'))).toHaveProperty(['front.jpg']);

  await switchTo(page, 'design', '个人云盘');
  await shows(page, ['letters', 'budget.txt']);
});
