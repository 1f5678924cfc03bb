/*
 * Puts an account into the states that the service's operator can order, and checks what the
 * client shows and how the user gets out again. `startAfter` gives the orders before the client
 * starts, so that it meets them at once; the tests give later ones through `order`. Links that the
 * client opens outside are caught by a recording browser, and `openedPage` loads such an address
 * in a web browser, where `deleteFilm` does the cleaning up.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { manage } from '@service/manage';
import {
  accessibilityFaults,
  button,
  clickAway,
  desktopForTest,
  itemNamed,
  namedService,
  recordingBrowser,
  webBrowserForTest,
  webWindow,
} from './harness';

/** Mira has 3 KB of files; the orders are those of whoever runs the service. */
async function startAfter(...orders: string[]) {
  const desktop = await desktopForTest(await namedService());
  const { service, user } = desktop;
  // 2,048 and 1,024 bytes make 3 KB, too much for a space of 2 KB; without the film 1 KB is left,
  // which fits.
  service.addFile(user.mainFolder, 'film.bin', 2048);
  service.addFile(user.mainFolder, 'diary.txt', 1024);
  service.addFile(user.mainFolder, 'empty.txt', 0);
  // Split at spaces, so no single argument can hold one: `space mira 2KB` becomes three words.
  const order = (words: string) => manage(service.store, words.split(' '));
  for (const words of orders) await order(words);
  const { environment, nextAddress } = await recordingBrowser(desktop);
  const page = await (await desktop.start({ environment })).window('app');
  const valueOf = async (key: string) =>
    (await user.command('CloudConfigGet', { item: [{ key }] })).item![0]!.value;
  // Takes the next address that the client has opened, so a test has to fetch the address of an
  // earlier link first.
  const openedPage = async () => {
    const browser = await webBrowserForTest(desktop);
    return browser.open(await nextAddress());
  };
  return { page, order, nextAddress, openedPage, valueOf };
}

async function deleteFilm(cleanUp: Page): Promise<void> {
  await cleanUp.getByLabel('film.bin').check();
  expect(await accessibilityFaults(cleanUp)).toEqual([]);
  await button(cleanUp, '删除所选').click();
  // Whoever goes back finds no other file ticked in its place.
  await cleanUp.getByLabel('film.bin').waitFor({ state: 'detached' });
  await cleanUp.goBack();
  expect(await button(cleanUp, '删除所选').isDisabled()).toBe(true);
  // Deleting has moved the film to the recycle bin; the account is expected to be in order once
  // that is emptied too.
  await cleanUp.getByRole('link', { name: '清空回收站' }).click();
  await button(cleanUp, '彻底删除').click();
  await cleanUp.getByText('账号状态正常').waitFor();
}

it('has a full account accept the rules, warns it, and lets it clean up in time', async () => {
  const { page, order, nextAddress, openedPage, valueOf } = await startAfter('space mira 2KB');
  const closeWarning = () =>
    page.getByRole('dialog', { name: '空间不足' }).getByLabel('关闭').click();
  // Opens the rules twice, as Escape closes them the first time, and tries to enter before the box
  // is ticked, which must bring up a request to read them.
  async function acceptRules(): Promise<void> {
    await button(page, '查看详情').click();
    await page.frameLocator('iframe').getByRole('heading', { name: '清理期' }).waitFor();
    await page.frameLocator('iframe').locator('body').press('Escape');
    await button(page, '查看详情').click();
    await button(page, '进入Zyvo').press('Enter');
    await page.getByText('请先阅读完公告').waitFor();
    await page.getByLabel('我已同意并阅读').check();
    await button(page, '进入Zyvo').click();
  }
  // Each comes once the other is settled, and either may be the first.
  const isWarnedFirst = (await page.getByRole('dialog').getAttribute('aria-label')) === '空间不足';
  for (const settle of isWarnedFirst ? [closeWarning, acceptRules] : [acceptRules, closeWarning])
    await settle();
  // Asked of the service, not of the page: the consent has to be stored there, and may arrive a
  // little later.
  await expect.poll(() => valueOf('ZV_SERVICE_TERMS_AGREED')).toBe('1');

  await order('state mira cleanup 30');
  // Has the client start over and find the new state.
  await page.reload();
  const notice = page.getByRole('dialog', { name: '当前账号有被冻结风险' });
  await notice.getByText('30天后账号将被冻结').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await notice.getByRole('link').click();
  // Also takes this address out of the way, so that `openedPage` below gets the one from `清理云盘`.
  expect(await nextAddress()).toMatch(/^http:\/\/[^/]+\/product\/zyvo\.html#hid=2933$/);
  await button(page, '清理云盘').click();
  await deleteFilm(await openedPage());

  // Who comes back with the mouse finds the notice gone.
  await button(page, '了解详情').dispatchEvent('click');
  // 3 KB less the film of 2 KB.
  await page.getByText('已用 1 KB/2 KB').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});

it('covers a frozen account until it has cleaned up', async () => {
  const { page, openedPage } = await startAfter('space mira 2KB', 'state mira frozen');
  const first = await webWindow(page, '/vip_frozen');
  // It would answer to a page that is no longer there.
  await Promise.all([first.waitForEvent('close'), page.reload()]);
  const frozen = await webWindow(page, '/vip_frozen');
  await page.locator('.zv-modal-mask').waitFor();
  // Nothing is deleted yet, so the service has to refuse and the cover stays.
  await button(frozen, '我已清理').click();
  await frozen.getByText('存储空间仍然超额').waitFor();
  expect(await accessibilityFaults(frozen)).toEqual([]);
  // The files must not show while the account is covered.
  expect(await itemNamed(page, 'diary.txt').count()).toBe(0);

  await frozen.getByRole('link', { name: '清理云盘' }).click({ noWaitAfter: true });
  await deleteFilm(await openedPage());
  await clickAway(button(frozen, '我已清理'));
  // The list comes without a reload once the service accepts that the account is clean.
  await itemNamed(page, 'diary.txt').waitFor();
  await page.locator('.zv-modal-mask').waitFor({ state: 'detached' });
});

it('covers an account that is frozen while the client runs, at its next wish, which it then carries out', async () => {
  const { page, order } = await startAfter();
  // The list has to be there before the account is frozen, so that the search below is the first
  // to meet the new state.
  await itemNamed(page, 'diary.txt').waitFor();
  await order('space mira 2KB');
  await order('state mira frozen');
  await page.getByPlaceholder('搜索全部').fill('diary');
  await page.keyboard.press('Enter');
  // The client may ask for the service's notices before or after the space was taken away.
  const warning = page.getByRole('dialog', { name: '空间不足' });
  // Not awaited, since the warning may not come at all; the `catch` keeps that from failing the
  // test.
  void warning
    .getByLabel('关闭')
    .click()
    .catch(() => {});
  const frozen = await webWindow(page, '/vip_frozen');
  // Makes room instead of deleting: 3 KB fit into 2 MB, so the claim to have cleaned up is
  // accepted.
  await order('space mira 2MB');
  await clickAway(button(frozen, '我已清理'));
  // Nobody presses Enter again; the result must come from the search that was held up.
  await page.getByRole('listbox', { name: '搜索结果' }).getByRole('option').waitFor();
});

it('tells of a reset until that was read, and then of what the service announces', async () => {
  const { page, nextAddress, valueOf } = await startAfter(
    'state mira reset delete-all-files',
    'notice bar 周六凌晨维护',
    'notice popup 新版本 更快了 https://news.test/faster',
  );
  await button(page, '了解详情').click();
  await page.getByRole('dialog', { name: '当前账号被重置' }).getByLabel('关闭').click();
  await page.getByText('暂无文件').waitFor();
  // The reload has to wait until the service knows that the reset was read, or its dialog could
  // come back.
  await expect.poll(() => valueOf('ZV_SERVICE_TERMS_KNOW_RESETED')).toBe('1');

  await page.reload();
  await page.getByText('周六凌晨维护').waitFor();
  const notice = await webWindow(page, '/notice/');
  await page.locator('.zv-modal-mask').waitFor();
  await notice.getByRole('link', { name: '查看详情' }).click({ noWaitAfter: true });
  expect(await nextAddress()).toBe('https://news.test/faster');
  await clickAway(notice.locator('.primary'));
  await page.locator('.zv-modal-mask').waitFor({ state: 'detached' });
});
