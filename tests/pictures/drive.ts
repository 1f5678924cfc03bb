/*
 * Walks through a seeded drive in the built client, from the welcome of a first sign-in to a list
 * that fails to load. `walk` stays on one page throughout and undoes each menu or dialog before it
 * goes on. The `Faults` object of the module is the service's interceptor as well, so what `walk`
 * holds or refuses there takes effect in the running client.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { closeQuestion } from '../e2e/harness';
import type { Camera } from './areas';
import { startSeededDesktop } from './sampleDesktops';

const faults = new Faults();

/** The drive in the built client, signed in to a seeded account for the first time. */
export async function takeDrive(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  try {
    const client = await desktop.start({ account: 'lin' });
    await walk(await client.window('app'), take);
  } finally {
    await desktop.remove();
  }
}

async function walk(page: Page, take: Camera): Promise<void> {
  const rows = page.getByRole('option');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const open = (name: string) => page.getByText(name, { exact: true }).click();
  const goTo = (name: string) =>
    page.getByRole('navigation', { name: '路径' }).getByText(name).click();
  const blank = { position: { x: 600, y: 26 } };

  // Welcome and team guide come up only on top of the drive and are closed first, as the steps
  // below click on what is beneath them.
  await page.getByRole('heading', { name: '注册成功' }).waitFor();
  await take(page, 'dialog-welcome');
  await closeQuestion(page);
  await page.locator('.team-guide').getByLabel('关闭').click();

  await open('工作');
  await page.getByText('共12项').waitFor();
  // Pictures in the rows load after the list itself; without this wait some could be missing from
  // `list`.
  await everyPicture(page);
  await rows.nth(5).hover(blank);
  await take(page, 'list');
  await button('新建').click();
  await take(page, 'menu-new');
  await page.keyboard.press('Escape');
  await rows.nth(3).click(blank);
  await rows.nth(5).click({ ...blank, modifiers: ['Control'] });
  await take(page, 'list-selection');
  await button('更多').click();
  await take(page, 'menu-more');
  await page.keyboard.press('Escape');
  await rows.nth(6).click({ ...blank, button: 'right' });
  await take(page, 'menu-context');
  await page.keyboard.press('Escape');
  await page.keyboard.press('F2');
  await take(page, 'list-rename');
  await page.keyboard.press('Escape');

  await button('缩略图').click();
  await everyPicture(page);
  await rows.nth(4).hover();
  await take(page, 'thumbnails');
  await rows.nth(4).click({ position: { x: 5, y: 150 } });
  await take(page, 'thumbnails-selection');
  await button('列表').click();

  await button('新建').click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  // Taken while the new folder's name is still being entered; Enter then accepts the suggested
  // name.
  await take(page, 'new-folder');
  await page.keyboard.press('Enter');
  await page.getByText('新建文件夹成功').waitFor();
  await take(page, 'toast');

  await open('产品设计');
  await page.getByText('暂无文件').waitFor();
  await take(page, 'empty');
  await goTo('工作');
  // The new folder moves to its place among the others, and those below it move, too.
  await rows.first().filter({ hasNotText: '新建文件夹' }).waitFor();

  // Held before the folder is opened, so `loading` can be taken without a race against the answer.
  const letList = faults.hold('DiskDirBatchList');
  await open('旅行照片 2026');
  await take(page, 'loading');
  letList();
  await page.getByText('共24项').waitFor();
  await goTo('工作');

  // Refuses up to ten requests, so a client that asks again still ends up at the failure. This
  // comes last, because refusals left over would hit any later listing.
  faults.plan('DiskDirBatchList', { kind: 'refuse', code: 400004 }, 10);
  await open('项目资料');
  await page.getByText('加载失败').waitFor();
  await take(page, 'failed');
}

/** The first time the service has to make them. */
async function everyPicture(page: Page): Promise<void> {
  // `complete` is also true for an image that failed to load, hence the check of its width. Where
  // the page has no images at all, `every` is true and the wait ends at once.
  await page.waitForFunction(() =>
    [...document.images].every((image) => image.complete && image.naturalWidth > 0),
  );
}
