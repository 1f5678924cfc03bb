/*
 * Follows share links from both ends: the owner creates, protects, changes and cancels them, while
 * a web browser and a second client open, save, download and play what is shared. The first test
 * goes through the screens and hands values on: the address from the dialog opens the web page,
 * and the play link found there supplies the keys for the second client. The link is cancelled
 * last, so that addresses which worked before can be seen to fail. The other two tests create
 * their shares by command and start from there.
 */
import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import jsQR from 'jsqr';
import type { Locator } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { manage } from '@service/manage';
import { picture, video } from '@service/seed/contents';
import {
  accessibilityFaults,
  askForDownload,
  askForOperation,
  button,
  chooseFromMenu,
  cloudTree,
  fillDrive,
  goTo,
  namedService,
  namesOnScreen,
  openDrive,
  webBrowserForTest,
} from './harness';

/** What a camera reads from the screen. */
async function scan(code: Locator): Promise<string | undefined> {
  // jsQR wants four bytes for each pixel, so 100 × 100 pixels need 40,000; without an alpha
  // channel there would be only 30,000.
  const shot = sharp(await code.screenshot()).ensureAlpha();
  const { data, info } = await shot.raw().toBuffer({ resolveWithObject: true });
  // The size comes from the picture itself, as a screenshot can have more pixels than the element
  // has CSS units. Without a readable code the result is undefined, which lets a caller poll.
  return jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data;
}

it('shares with a password; a browser and a second client use the link until it is cancelled', async () => {
  // Kept in a variable so that the downloads can be compared with it byte for byte.
  const photo = await picture('jpeg', 320, 240, ['#93c5fd', '#d8b4fe']);
  const contents = {
    'Trip/sea.jpg': photo,
    'Trip/plan.txt': 'north',
    'Trip/film.mp4': await video(),
  };
  const drive = await openDrive({
    ...(await namedService()),
    fill: (it) => fillDrive(it, contents),
  });
  const { page, service } = drive;
  await goTo(page, '分享链接');
  await page.getByText('暂无分享链接').waitFor();
  await goTo(page, '全部');

  await chooseFromMenu(page, 'Trip', '分享');
  const dialog = page.getByRole('dialog', { name: '分享' });
  const address = await dialog.getByRole('link').innerText();
  // The picture may appear later than the link, so it is scanned until it matches.
  await expect.poll(() => scan(dialog.getByRole('img', { name: '二维码' }))).toBe(address);
  await button(dialog, '添加访问密码').click();
  // The password is typed without a click, so the field has to be there, and take the focus by
  // itself.
  await dialog.getByLabel('访问密码').waitFor();
  await page.keyboard.type('abc123');
  await page.keyboard.press('Enter');
  await page.getByText('修改成功').waitFor();
  await button(dialog, '邮件分享').click();
  await page.keyboard.type('noah@example.org;');
  expect(await dialog.getByLabel('说明').inputValue()).toContain(`${address} 密码：abc123`);
  await button(dialog, '发送').click();
  await page.getByText('邮件未寄出').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // Told once, though the press on the cross could leave the field first.
  await dialog.getByLabel('访问密码').fill('ab');
  await button(dialog, '关闭弹窗').click();
  await page.getByText('请输入6位数字或字母').waitFor();
  // The first press only brought the message, because `ab` is too short, and left the dialog open.
  // This one closes it, and `abc123` stays the password, as the browser shows below.
  await button(dialog, '关闭弹窗').click();

  const browser = await webBrowserForTest(drive);
  const web = await browser.open(address);
  // The width of a small phone. The page's scroll width is compared with the same 360 below:
  // anything wider would mean scrolling sideways.
  await web.setViewportSize({ width: 360, height: 720 });
  const enter = async (password: string) => {
    await web.getByLabel('请输入分享密码').fill(password);
    await button(web, '确定').click();
  };
  await enter('wrong1');
  await web.getByText('访问密码错误').waitFor();
  await enter('abc123');
  await web.getByRole('link', { name: 'Trip', exact: true }).click();
  const thumbnail = web.getByRole('row').filter({ hasText: 'sea.jpg' }).locator('img');
  await expect
    .poll(() => thumbnail.evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeGreaterThan(0);
  // Remembered for the end, when the picture must be gone together with the link.
  const thumbnailAddress = await thumbnail.evaluate((img: HTMLImageElement) => img.src);
  expect(await web.evaluate(() => document.documentElement.scrollWidth)).toBe(360);
  expect(await accessibilityFaults(web)).toEqual([]);
  const download = async (name: string) => {
    // Waits from before the click, as the download may begin at once.
    const coming = web.waitForEvent('download');
    await web.getByRole('link', { name }).click();
    return (await coming).path();
  };
  expect(photo.equals(await readFile(await download('下载 sea.jpg')))).toBe(true);
  // `-so` writes the entry to standard output, so nothing has to be unpacked on disk. Its path
  // also shows that the archive keeps the folder `Trip`.
  expect(
    String(execFileSync('7z', ['e', '-so', await download('下载全部'), 'Trip/plan.txt'])),
  ).toBe('north');
  await web.getByRole('link', { name: '用客户端播放' }).click();
  const player = web.getByRole('link', { name: '用客户端播放', exact: true });
  // The link is read, not clicked: its address belongs to the client and is handed over as an
  // argument later. Its query gives the `shareKey` and `fileId` used below.
  const playLink = new URL((await player.getAttribute('href'))!);
  const payload = Object.fromEntries(playLink.searchParams);
  await web.goBack();

  await service.addUser('noah');
  // A data folder of its own lets this client run beside the first one. Both share the home
  // folder, so downloads end up in `drive.home`.
  const noahsDesktop = { account: 'noah', dataFolder: join(drive.dataFolder, 'noah') };
  const second = await drive.start(noahsDesktop);
  const noah = await second.window('app');
  const givePassword = async (password: string) => {
    await noah.getByLabel('请输入分享密码').fill(password);
    await noah.keyboard.press('Enter');
  };
  await noah.getByRole('navigation', { name: '导航' }).waitFor();
  await askForOperation(noah, 'saveShared', { payload });
  await givePassword('wrong2');
  await noah.getByText('访问密码错误').waitFor();
  await givePassword('abc123');
  await button(noah.getByRole('dialog', { name: '保存到' }), '确定').click();
  await noah.getByText('转存成功').waitFor();
  await expect.poll(() => namesOnScreen(noah)).toEqual(['Trip']);
  await (await askForDownload(noah, 'Trip')).click();
  // Until the file exists, reading it fails; the empty buffer then differs from the photo, and the
  // poll goes on.
  const saved = () => readFile(join(drive.home, 'Downloads/Trip/sea.jpg')).catch(() => Buffer.of());
  await expect.poll(async () => photo.equals(await saved())).toBe(true);
  // Starts the program once more with a link. This start ends by itself, and the dialogs open in
  // the window of the client already running.
  const follow = async (link: string) =>
    (await drive.start({ ...noahsDesktop, args: [link] })).ended;
  await follow(`zyvo://download?share_key=${payload.shareKey}`);
  await button(noah.getByRole('dialog'), '下载').click();
  // `Trip` is taken by the download of the saved copy, so this one gets the next free name,
  // `Trip(1)`.
  const shared = () => readFile(join(drive.home, 'Downloads/Trip(1)/plan.txt'), 'utf8');
  await expect.poll(() => shared().catch(() => '')).toBe('north');
  await follow(playLink.href);
  // Playing asks for the password although it was given before for saving.
  await givePassword('abc123');
  // The duration is NaN until the film's metadata has loaded, and undefined without a video; both
  // count as false, so the wait goes on.
  await (await second.player()).waitForFunction(() => document.querySelector('video')?.duration);

  await goTo(page, '分享链接');
  const row = page.getByRole('option').filter({ hasText: '访问密码：abc123' });
  await row.waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await chooseFromMenu(page, 'Trip', '取消分享');
  await page.getByText('暂无分享链接').waitFor();
  // The thumbnail, the direct download and the page itself must all fail. `address` comes last
  // because the text checked after the loop is on that page.
  for (const dead of [thumbnailAddress, `${address}?download=${payload.fileId}`, address]) {
    expect((await web.goto(dead))!.status()).toBe(404);
  }
  await web.getByText('分享链接不存在或已被取消').waitFor();
});

it('saves a shared film before it plays where the service wants that, and then plays the copy', async () => {
  const drive = await openDrive({
    ...(await namedService()),
    fill: async (it) => fillDrive(it, { 'film.mp4': await video() }),
  });
  const { service, user, dataFolder } = drive;
  // Set before the client starts, so that its first attempt to play already meets this rule.
  await manage(service.store, ['films', 'saved']);
  const { folders, files } = service.store;
  const file_id = files.inFolder(folders.byKey(user.mainFolder)!.id, 'film.mp4')!.key;
  const file_list = [{ file_id, pdir_key: user.mainFolder }];
  const { share_key } = await user.command('ZyvoShareAddV2', { file_list });
  const own = await service.addUser('noah');
  const link = `zyvo://playVideo?shareKey=${share_key}&fileId=${file_id}&pDirKey=${user.mainFolder}`;
  const noahsDesktop = { account: 'noah', dataFolder: join(dataFolder, 'noah') };
  // The link comes with the very first start, so it must be kept until the window can show the
  // dialog.
  const client = await drive.start({ ...noahsDesktop, args: [link] });
  const noah = await client.window('app');
  const dialog = noah.getByRole('dialog', { name: '保存到' });
  await button(dialog, '新建文件夹').click();
  await noah.keyboard.type('films');
  await noah.keyboard.press('Enter');
  await dialog.getByText('films').click();
  await button(dialog, '确定').click();
  await noah.getByText('转存成功').waitFor();
  const plays = async () => {
    const player = await client.player();
    await player.waitForFunction(() => document.querySelector('video')?.duration);
    // Closed so that the next call can't take this player for a new one.
    await player.close();
  };
  await plays();
  const names = Object.keys(cloudTree(service, own.mainFolder));
  expect(names).toEqual(['films', 'films/film.mp4']);
  // The main window has moved into the new folder: it lists the film, not `films`.
  await expect.poll(() => namesOnScreen(noah)).toEqual(['film.mp4']);

  await (
    await drive.start({ ...noahsDesktop, args: [link] })
  ).ended;
  await plays();
  // The second visit plays the copy saved before; another save would have added a name.
  expect(Object.keys(cloudTree(service, own.mainFolder))).toEqual(names);
});

it('pages the links, changes a password, tells of an ended one, and cancels many', async () => {
  // Overwritten in each round of the loop below, so it ends up as the key of `45.txt`, the file
  // whose link is changed and then broken.
  let file_id = '';
  const { page, user } = await openDrive({
    async fill({ service, user }) {
      for (let number = 1; number <= 45; number += 1) {
        file_id = service.addFile(user.mainFolder, `${number}.txt`).key;
        await user.command('ZyvoShareAddV2', { file_list: [{ file_id }] });
      }
    },
  });
  const links = async () => (await user.command('ZyvoShareList', {})).item!;
  await goTo(page, '分享链接');
  const list = page.getByRole('listbox', { name: '分享链接列表' });
  await chooseFromMenu(page, '45.txt', '创建访问密码');
  // The hyphen doesn't count: `ab-123` leaves `ab123`, five characters and one too few. The `4`
  // typed next completes `ab1234`.
  await page.getByLabel('访问密码', { exact: true }).fill('ab-123');
  await page.getByText('密码不足6位').waitFor();
  await page.keyboard.type('4');
  await page.keyboard.press('Enter');
  await list.getByText('访问密码：ab1234').waitFor();
  // The newest link comes first, so index 0 is that of `45.txt`.
  expect((await links())[0]).toMatchObject({ share_pwd: 'ab1234' });

  await goTo(page, '全部');
  // Deletes the file by command, not on the screen; its link stays in the list but must be shown
  // as ended.
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] });
  await goTo(page, '分享链接');
  await list.getByText('文件已被删除，分享链接已失效').waitFor();

  // Pressed anew at each try, since more links may load after the list has reached its end. The
  // total shows that all are there, which selecting everything relies on.
  await expect.poll(() => list.press('End').then(() => list.innerText())).toContain('共45项');
  await list.press('Control+a');
  await button(page, '取消分享').click();
  await page.getByText('暂无分享链接').waitFor();
  // Asks the service too, as an empty screen alone wouldn't prove that the links are gone, the
  // ended one included.
  expect(await links()).toEqual([]);
});
