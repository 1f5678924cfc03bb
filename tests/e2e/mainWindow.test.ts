/*
 * Checks how the main window starts, reloads and recovers: with a user at hand, with the service
 * out of reach, and with the user's data still on its way. Each test opens its own drive; two of
 * them pass a `Faults` object as `intercept`, so that they can cut or hold commands at a chosen
 * moment. The last one checks that the window's own buttons stay usable while a dialog covers the
 * page.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { button, dropPaths, fillDrive, goTo, itemNamed, openDrive, writeTree } from './harness';

it('shows the drive with the user that was fetched ahead', async () => {
  const { client, page: window } = await openDrive();
  await window.getByText('mira').first().waitFor();
  await expect.poll(() => new URL(window.url()).hash).toBe('#/disk');
  await expect.poll(() => client.log()).toContain('FetchUserInfo get the cachedData');
});

it('keeps the user signed in, and the view, over a reload', async () => {
  const { page: window } = await openDrive();
  await window.getByText('mira').first().waitFor();
  await window.evaluate(() => (location.hash = '#/disk/recycle'));
  await window.reload();
  await window.getByText('mira').first().waitFor();
  expect(new URL(window.url()).hash).toBe('#/disk/recycle');
});

it('comes up by a refresh when the service was out of reach at first', async () => {
  const faults = new Faults();
  const { page: window } = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'letter.txt': 'Dear Mira' }),
  });
  await itemNamed(window, 'letter.txt').waitFor();
  // Infinity keeps every command failing until `faults.clear()`, so no retry can succeed before
  // the message is seen.
  faults.plan('/command', { kind: 'cut' }, Infinity);
  await window.reload();
  await window.getByText('重试').waitFor();
  const { x, width } = (await window.locator('.zv-toast.is-visible').boundingBox())!;
  // The middle of the toast has to lie on the middle of the window, to within half a pixel: 300
  // wide at x 350 gives 500, right for a window 1000 wide.
  expect(x + width / 2).toBeCloseTo((await window.evaluate(() => innerWidth)) / 2, 0);
  await window.locator('.zv-toast-close').click();

  faults.clear();
  await window.getByRole('button', { name: '刷新' }).first().click();
  await itemNamed(window, 'letter.txt').waitFor();
});

it('does what was asked for before it knew the user, once it does', async () => {
  const faults = new Faults();
  const { page, home } = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'letter.txt': 'Dear Mira' }),
  });
  await itemNamed(page, 'letter.txt').waitFor();
  writeTree(home, { 'a.txt': 'a' });
  // Has to be in place before the reload, or the user would be known before the drop and the
  // search are made.
  const letUserIn = faults.hold('DiskUserInfoGet');
  await page.reload();
  await goTo(page, '文档');
  await dropPaths(page, [join(home, 'a.txt')]);
  await page.getByText('开始上传 a.txt').waitFor();
  // The drop is accepted and announced already, but the button stays disabled while the user is
  // unknown.
  expect(await button(page, '上传').isEnabled()).toBe(false);
  await page.getByPlaceholder('搜索全部').fill('letter');
  await page.keyboard.press('Enter');
  await page.getByText('搜索结果').waitFor();

  letUserIn();
  // The dropped file's question appears only now, and its folder list must have loaded before it
  // can be confirmed.
  const question = page.getByRole('dialog', { name: '上传到' });
  await question.getByText('全部', { exact: true }).waitFor();
  await button(question, '开始上传').click();
  await itemNamed(page, 'letter.txt').waitFor();
});

it('can be moved and put away while a dialog is open, which keeps the mouse from the page', async () => {
  const { page } = await openDrive();
  await goTo(page, '回收站');
  await button(page, '更多帮助').click();
  await page.getByRole('dialog').waitFor();
  for (const name of ['最小化', '最大化', '关闭']) {
    // A trial click does all the checks of a click, including that nothing covers the button,
    // without closing or minimizing the window.
    await button(page.getByRole('banner'), name).first().click({ trial: true });
  }
  const met = await page.getByRole('navigation', { name: '导航' }).evaluate((navigation) => {
    const { x, y } = navigation.getBoundingClientRect();
    // Asks which element a click 20 pixels inside the navigation would hit; the dialog's layer has
    // to be in front of it.
    return document.elementFromPoint(x + 20, y + 20)?.className;
  });
  expect(met).toContain('zv-dialog-layer');
});
