/*
 * Checks what a client shows and does while it is locked, either by an independent password or
 * because the session has ended. The tests first bring private names onto the screen, then lock
 * the client, send it further work and read what is still within reach. After the unlocking, the
 * work that waited must be carried out. The tests for an ended session move the service's clock
 * instead of waiting.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { video } from '@service/seed/contents';
import {
  chooseFromMenu,
  downloadItem,
  localTree,
  namedService,
  openDrive,
  openTransferList,
  reachesService,
  signInAgain,
  taskRow,
  writeTree,
  type OpenDrive,
} from './harness';

const YEAR = 365 * 24 * 60 * 60_000;

/** As the system starts the client for a link, or the file manager for its menu. */
async function startAgain(drive: OpenDrive, ...args: string[]): Promise<void> {
  await (
    await drive.start({ args })
  ).ended;
}

/** The texts that can be read in the window, and the names of what the keyboard comes to. */
async function withinReach(page: Page): Promise<string[]> {
  const found = new Set(await page.evaluate(() => document.body.innerText.split(/\n+/)));
  for (const start of ['最小化', '关闭']) {
    await page.getByRole('button', { name: start, exact: true }).focus();
    for (let step = 0; step < 12; step++) {
      const name = await page.evaluate(() => {
        const { activeElement: holder } = document;
        return holder!.ariaLabel ?? (holder as HTMLElement).innerText;
      });
      found.add(name);
      await page.keyboard.press('Tab');
    }
  }
  return [...found].filter(Boolean).sort();
}

/** A link to another user's file. */
async function linkTo(name: string, { service }: Pick<OpenDrive, 'service'>): Promise<string> {
  const noah = await service.addUser('noah');
  const { key } = service.addFile(noah.mainFolder, name, Buffer.from(name));
  const file_list = [{ file_id: key, pdir_key: noah.mainFolder }];
  const { share_key } = await noah.command('ZyvoShareAddV2', { file_list });
  return `zyvo://download?share_key=${share_key}`;
}

it('shows and does nothing before the independent password is given, and then what came meanwhile', async () => {
  let drive = await openDrive({
    display: true,
    fill: ({ service, user }) => service.addFile(user.mainFolder, 'diary.txt', Buffer.from('dear')),
  });
  const link = await linkTo('shared.txt', drive);
  const downloads = join(drive.home, 'Downloads');
  writeTree(drive.home, { 'local.txt': 'local' });
  // Puts a row with the name 'diary.txt' into the transfer list, so there is something to hide
  // after the restart.
  await downloadItem(drive.page, 'diary.txt');
  await openTransferList(drive.page);
  await taskRow(drive.page, 'diary.txt').waitFor();
  // The service is given the hash, while the window is later given the word itself.
  const pwd_md5 = createHash('md5').update('opensesame').digest('hex');
  await drive.user.command('PwdAdd', { pwd_md5 });
  // Downloads ask for no folder any more.
  await drive.page.evaluate(() =>
    window.ZyvoJSBridge.preferences.setSkipDownloadPathSelection(true),
  );

  drive = await drive.restart();
  const { page, client } = drive;
  const question = page.getByRole('dialog', { name: '输入独立密码' });
  await question.waitFor();
  // A click on the close button, a link and a menu command all come while the question is open.
  // The line in the log proves that the link has arrived, so its absence from the screen is not a
  // matter of being too early.
  await page.getByRole('button', { name: '关闭', exact: true }).click();
  await startAgain(drive, link);
  await startAgain(drive, 'menushell', join(drive.home, 'local.txt'));
  await expect.poll(() => client.log()).toContain('download share_key after ready');
  expect(await reachesService(page)).toBe(true);
  expect(await page.evaluate(() => document.activeElement!.ariaLabel)).toBe('独立密码');
  const title = ['MorvaneZyvo', '输入独立密码'];
  const own = ['mira', '切换账号', '已开启独立密码保护', '忘记密码', '独立密码', '确定', '账号'];
  // An exact comparison: any name of a file within reach would be one entry too many.
  expect(await withinReach(page)).toEqual([...title, ...own].sort());
  expect(await client.log()).not.toContain('ClipBoardView');

  await question.getByLabel('独立密码').fill('opensesame');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog', { name: '上传到' }).getByText('local.txt').waitFor();
  // The array makes 'shared.txt' a single key; as a string, the dot would be read as a step into a
  // nested object.
  await expect.poll(() => localTree(downloads)).toHaveProperty(['shared.txt']);
});

it('shows no more of the drive in any window once the session has ended', async () => {
  let timePassed = 0;
  const drive = await openDrive({
    ...(await namedService()),
    display: true,
    // The service reads this at each call, so setting timePassed to a year makes the session end
    // at once.
    now: () => Date.now() + timePassed,
    async fill({ service, user }) {
      service.addFile(user.mainFolder, 'film.mp4', await video());
      service.addFile(user.mainFolder, 'diary.txt', 10);
    },
  });
  const { page, client } = drive;
  await page.getByTitle('film.mp4', { exact: true }).last().click();
  const player = await client.player();
  // A duration that is not zero means that the player has really loaded the film before the
  // session ends.
  await player.waitForFunction(() => document.querySelector('video')?.duration);
  await chooseFromMenu(page, 'diary.txt', '详细信息');
  await page.getByRole('dialog').getByText('diary.txt').waitFor();
  await page.evaluate(() => window.ZyvoJSBridge.close());

  timePassed = YEAR;
  // Not awaited yet, because the answer comes only after the new sign-in. The promise is kept and
  // checked then.
  const answered = reachesService(page);
  await page.getByRole('tab', { name: 'Kesh账号登录' }).waitFor();
  await startAgain(drive);
  const text = await page.evaluate(() => document.body.innerText);
  // Only the panel says whose session has ended.
  expect(text.match(/diary|film|mira/g)).toEqual(['mira']);
  await expect.poll(() => player.isClosed()).toBe(true);

  await signInAgain(page);
  expect(await answered).toBe(true);
  // The dialog that was open before comes back by itself.
  await page.getByRole('dialog').getByText('diary.txt').waitFor();
});

it('hides a menu that is open when the session ends, and waits for the password', async () => {
  let timePassed = 0;
  const { page } = await openDrive({
    ...(await namedService()),
    display: true,
    now: () => Date.now() + timePassed,
  });
  await page.getByRole('button', { name: 'mira' }).click();
  await page.getByRole('menuitem', { name: '安全与隐私' }).hover();
  await page.getByRole('menuitem', { name: '开启保险箱' }).hover();

  timePassed = YEAR;
  // Nobody signs in again here, so this request may fail when the client is taken down. The empty
  // catch keeps that from counting as an unhandled rejection.
  void reachesService(page).catch(() => {});
  await page.getByRole('tab', { name: 'Kesh账号登录' }).waitFor();
  expect(await page.evaluate(() => document.body.innerText)).not.toMatch(/安全与隐私|开启保险箱/);
  // The field lies in a frame, and the selector matches it only while it has the focus.
  const password = page.frameLocator('#_kesh_login_frame').locator('[name=password]:focus');
  await password.waitFor();
});
