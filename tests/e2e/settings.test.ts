/*
 * Plays one long story: a client signs in through a proxy, changes its settings, restarts and then
 * uses the drive. Of the two proxies, `first` is entered at sign-in and closed once `second` has
 * replaced it, so later traffic can't lean on the old one. What `second` was asked for is checked
 * at the very end, after previews, thumbnails, transfers and a film.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import {
  accessibilityFaults,
  button,
  chooseFromMenu,
  clickAway,
  cloudTree,
  desktopForTest,
  dropPaths,
  fillDrive,
  freePort,
  itemNamed,
  signIn,
  startLoopbackProxy,
  webWindow,
  writeTree,
  type LoopbackProxy,
  type TestClient,
} from './harness';

/**
 * Needs the main window, which holds the button; the settings open in a window of their own.
 */
async function openSettings(client: TestClient): Promise<Page> {
  await button(await client.window('app'), '设置').click();
  return client.window('settings');
}

/**
 * Works on the sign-in screen and in the settings window alike. It only fills the fields: the
 * caller has to save or confirm.
 */
async function enterProxy(page: Page, { address, port, user, password }: LoopbackProxy) {
  await page.getByLabel('HTTP 代理').check();
  await page.getByLabel('服务器').fill(address);
  await page.getByLabel('端口').fill(String(port));
  await page.getByLabel('用户名').fill(user);
  await page.getByLabel('密码', { exact: true }).fill(password);
}

it('keeps its settings over a restart, and does everything through the proxy', async () => {
  // The port is picked beforehand because the address, which contains it, is needed to create the
  // desktop.
  const port = await freePort();
  // Names under `.test` are reserved and have no public DNS entry, so the client relies on the
  // proxy to get there.
  const serviceAddress = `http://drive.test:${port}`;
  const desktop = await desktopForTest({ port, address: serviceAddress });
  const [first, second] = await Promise.all([startLoopbackProxy(), startLoopbackProxy('other')]);
  // `first` is closed during the test as well, so its `close` is called twice.
  onTestFinished(() => [first, second].forEach((proxy) => proxy.close()));
  const blue = sharp({ create: { width: 64, height: 64, channels: 3, background: 'blue' } });
  await fillDrive(desktop, {
    'sea.png': await blue.png().toBuffer(),
    'diary.txt': 'a day at the sea',
    'film.webm': await readFile(new URL('fixtures/film.webm', import.meta.url)),
  });
  const folder = join(desktop.home, 'Saved');
  // Must exist before the picker lists the home folder.
  await mkdir(folder);

  let client = await desktop.start({ serviceAddress, account: '' });
  const screen = await client.signInScreen();
  await button(screen, '代理设置').click();
  await enterProxy(screen, first);
  await button(screen, '保存').click();
  let page = await signIn(client, 'mira');
  await itemNamed(page, 'diary.txt').waitFor();

  let settings = await openSettings(client);
  await settings.getByRole('checkbox', { name: '开机启动' }).check();
  await settings.getByText('设为默认路径').click();
  await button(settings, '修改').click();
  const picker = await webWindow(page, '/.shell/');
  await picker.locator(`nav button[data-path="${desktop.home}"]`).click();
  await picker.getByRole('option', { name: 'Saved' }).click();
  await clickAway(button(picker, '选择'));
  await expect.poll(() => settings.getByLabel('下载位置').inputValue()).toBe(folder);
  expect(await accessibilityFaults(settings)).toEqual([]);
  await settings.getByRole('tab', { name: '网络设置' }).click();
  // Not a number: confirming must bring up the message and leave the window open for the next
  // steps.
  await settings.getByLabel('端口').fill('x');
  await button(settings, '确定').click();
  await settings.getByText('端口应为').waitFor();
  await enterProxy(settings, second);
  // While no proxy is chosen, the server field shows nothing, yet the entries must not be lost:
  // after switching back, nothing is typed again before the confirmation, and all that follows
  // needs `second`.
  await settings.getByLabel('不使用代理').check();
  expect(await settings.getByLabel('服务器').inputValue()).toBe('');
  await settings.getByLabel('HTTP 代理').check();
  expect(await accessibilityFaults(settings)).toEqual([]);
  await clickAway(button(settings, '确定'));
  // From here on, a request still sent to the old proxy fails.
  first.close();
  await chooseFromMenu(page, 'diary.txt', '预览');
  await page.frameLocator('iframe').getByText('a day at the sea').waitFor();
  await page.reload();

  settings = await openSettings(client);
  await settings.getByRole('tab', { name: '网络设置' }).click();
  // A value that must be forgotten. The window is then opened again and confirmed untouched, which
  // would save `cancelled.test` if the form had kept it.
  await settings.getByLabel('服务器').fill('cancelled.test');
  await clickAway(button(settings, '取消'));
  await clickAway(button(await openSettings(client), '确定'));

  await client.stop();
  // No account is given, and the main window comes without a sign-in: the session outlasts the
  // restart as well.
  client = await desktop.start({ serviceAddress, account: '' });
  page = await client.window('app');
  settings = await openSettings(client);
  expect(await settings.getByRole('checkbox', { name: '开机启动' }).isChecked()).toBe(true);
  expect(existsSync(join(desktop.dataFolder, 'autostart/ZyvoApp.desktop'))).toBe(true);
  await clickAway(button(settings, '关闭'));

  const thumbnail = itemNamed(page, 'sea.png').locator('img[src*="/thumb"]');
  // The natural width stays 0 until the picture has loaded and could be decoded, so this shows
  // that the thumbnail really came.
  await expect
    .poll(() => thumbnail.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await itemNamed(page, 'diary.txt').click({ button: 'right' });
  await page.getByRole('menuitem', { name: /^下载/ }).click();
  // Nothing asks for a place: the file goes to the folder that was made the default before the
  // restart.
  await expect.poll(() => readFile(join(folder, 'diary.txt'), 'utf8')).toBe('a day at the sea');
  writeTree(desktop.home, { 'large.bin': Buffer.alloc(2_000_000, 1) });
  // Dropped on the row of a file, not of a folder, so it has to land in the folder on screen.
  await dropPaths(page, [join(desktop.home, 'large.bin')], itemNamed(page, 'diary.txt'));
  await expect
    .poll(() => Object.keys(cloudTree(desktop.service, desktop.user.mainFolder)))
    .toContain('large.bin');
  // Its row pushes the others down.
  await itemNamed(page, 'large.bin').waitFor();
  await itemNamed(page, 'film.webm').getByTitle('film.webm').click();
  const player = await client.player();
  // A position past 0.2 seconds means that the film is playing, not merely loaded.
  await expect
    .poll(() => player.evaluate(() => document.querySelector('video')?.currentTime ?? 0))
    .toBeGreaterThan(0.2);
  // Filtering instead of counting makes a failure list the foreign addresses.
  expect(second.asked.filter((address) => !address.includes('drive.test'))).toEqual([]);
});
