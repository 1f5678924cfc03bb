/*
 * Photographs the library views of one seeded desktop in turn as failed, loading, full, with a
 * selection and empty, with the picture groups before the empty ones. The steps share a page and
 * build on each other: failure and loading need a client that has no list yet, and the files leave
 * the libraries in the database only once the full views are done. Faults sit on the service's
 * side and refuse or hold a command while the camera works.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { button, closeQuestion } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

/**
 * The keys name the pictures and the values are the labels clicked in the side bar, so "doc" gives
 * doc-failed and doc-loading. The order matters too: takeGroups starts from the view that stands
 * last here.
 */
const views = { doc: '文档', video: '视频', time: '照片', photo: '图片' };

/** Documents, videos, the timeline, pictures and their groups. */
export async function takeLibraries(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  try {
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    await closeQuestion(page);
    await takeFailedAndLoading(page, take, faults);
    await takeFull(page, take);
    await takeGroups(page, take, faults);
    // Changes the database without the client's knowledge, so takeEmpty has to refresh each view
    // before it turns empty.
    desktop.service.store.database.exec('UPDATE files SET library = 0');
    await takeEmpty(page, take);
  } finally {
    await desktop.remove();
  }
}

/**
 * The exact match keeps a label from also finding longer texts that contain it.
 */
const open = (page: Page, name: string) =>
  page.locator('.layout-aside').getByText(name, { exact: true }).click();
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click();

/** Before any list is remembered on this machine. */
async function takeFailedAndLoading(page: Page, take: Camera, faults: Faults): Promise<void> {
  // The refusal has to outlast the requests of all the views, so it is planned far more often than
  // they need; clear() drops what is left.
  faults.plan('LibNewPageListGet', { kind: 'refuse', code: 400004 }, 1000);
  for (const [alias, name] of Object.entries(views)) {
    await open(page, name);
    await page.getByRole('heading', { name: '加载失败' }).waitFor();
    await take(page, `${alias}-failed`);
  }
  // Otherwise the next requests would be refused as well and the views would show their failure
  // again.
  faults.clear();
  // A view that has failed tries again when it is shown next.
  const letList = faults.hold('LibNewPageListGet');
  for (const [alias, name] of Object.entries(views)) {
    await open(page, name);
    await take(page, `${alias}-loading`);
  }
  // Released only after the last view, since a list that arrives earlier would replace the loading
  // state.
  letList();
}

async function takeFull(page: Page, take: Camera): Promise<void> {
  for (const [alias, name] of Object.entries(views)) {
    await open(page, name);
    await page.getByRole('option').first().waitFor();
    // Videos and pictures are taken as thumbnails, the other two views as they open.
    if (alias === 'video' || alias === 'photo') await button(page, '缩略图').click();
    await picturesInView(page);
    await take(page, alias);
    // Home sets the same starting point in each view, from which the two steps with Shift extend
    // the selection.
    await page.getByRole('listbox').press('Home');
    for (const key of ['Shift+ArrowDown', 'Shift+ArrowDown']) await page.keyboard.press(key);
    await take(page, `${alias}-selection`);
  }
}

/**
 * Expects the picture view to be open, as takeFull leaves it, because "photo" is the last key of
 * the views.
 */
async function takeGroups(page: Page, take: Camera, faults: Faults): Promise<void> {
  const trip = page.getByRole('button', { name: '旅行' });
  // Meant for the first request only: the one after "重新加载" must get through to the hold below.
  faults.plan('LibGetPicGroup', { kind: 'refuse', code: 400004 });
  await page.getByRole('tab', { name: '图片分组' }).click();
  await button(page, '重新加载').waitFor();
  await take(page, 'picture-groups-failed');
  // The hold is set before the click, or the groups could arrive before the picture is taken.
  const letGroup = faults.hold('LibGetPicGroup');
  await button(page, '重新加载').click();
  await take(page, 'picture-groups-loading');
  letGroup();
  await trip.waitFor();
  await button(page, '新建分组').click();
  await take(page, 'picture-groups-new');
  // Typed at the keyboard without choosing a field, so the new group's name must have the focus by
  // now.
  await page.keyboard.type(longNames.group);
  await page.keyboard.press('Enter');
  await page.getByText('添加成功').waitFor();
  await trip.click({ button: 'right' });
  // With a context menu open the camera keeps to its last size, 920 wide. The window has that size
  // from the picture before, so the menu stays open for the choice that follows.
  await take(page, 'picture-groups');
  await choose(page, '更改封面');
  await page.getByRole('radio').first().waitFor();
  await picturesInView(page);
  await take(page, 'dialog-cover');
  await button(page, '取消').click();
  await trip.click({ button: 'right' });
  await choose(page, '删除');
  await take(page, 'dialog-remove-group');
  // Cancelled, because the group is opened next.
  await button(page, '取消').click();
  await trip.click();
  await page.getByRole('option').first().click({ button: 'right' });
  await take(page, 'group');
  await choose(page, '更改分组');
  await take(page, 'dialog-change-group');
  await button(page, '取消').click();
  await page.getByRole('tab', { name: '全部图片' }).click();
}

async function takeEmpty(page: Page, take: Camera): Promise<void> {
  for (const [alias, name] of Object.entries(views)) {
    await open(page, name);
    // The refresh is in the context menu of the view's head. Without it the list fetched earlier
    // could stay on the screen.
    await page.locator('.item-view-head').click({ button: 'right', position: { x: 600, y: 20 } });
    await choose(page, '刷新');
    await page.getByRole('heading', { name: '暂无' }).waitFor();
    await take(page, `${alias}-empty`);
  }
}

/** The first time the service has to make them; those further down wait until they come near. */
async function picturesInView(page: Page): Promise<void> {
  // An image counts as below the window only if its top is greater than the height: at 700 high,
  // one at 701 may still be loading, one at 700 may not. A page without images passes at once.
  // Unlike the camera's own wait, this one fails the walk when time runs out.
  await page.waitForFunction(() =>
    [...document.images].every(
      (image) => image.complete || image.getBoundingClientRect().top > window.innerHeight,
    ),
  );
}
