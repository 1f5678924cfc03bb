/*
 * Checks what a lock does to everything around the safebox: an open film and preview, names in the
 * transfer list, a half-filled form and an interrupted upload. The last test covers the drive
 * without a safebox, where another password guards the recovery settings. The lock is brought on
 * in two ways, by a clock that the drive is given or by the page's own timers run forward. Uploads
 * are kept unfinished by holding their requests across a restart.
 */
import { createHash, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { createSafebox, takeCode } from '@service/safebox/testing';
import { video } from '@service/seed/contents';
import { packed } from '../samples/archives';
import {
  cloudTree,
  downloadItem,
  dropPaths,
  goTo,
  itemNamed,
  localTree,
  namedService,
  openDrive,
  openTransferList,
  taskRow,
  writeTree,
} from './harness';
import {
  chooseSecuritySetting,
  enterPassword,
  filesThatHold,
  leapingClock,
  passwordField,
} from './harness/safebox';

const MAIL = 'mira@example.org';

it('ends the film and the preview when it locks, and covers the names of its downloads', async () => {
  const clock = leapingClock();
  const { page, client, home, dataFolder } = await openDrive({
    ...(await namedService()),
    display: true,
    now: clock.now,
    async fill({ service, user }) {
      const { top } = await createSafebox(user, 'open1');
      service.addFile(top, 'hushed.mp4', await video());
      service.addFile(top, 'hushed.zip', packed('zip', { 'inner.txt': 'x' }));
      service.addFile(top, 'fetched.bin', Buffer.from('bytes'));
    },
  });
  const open = (name: string) => page.getByTitle(name, { exact: true }).last().click();

  await goTo(page, '保险箱');
  await enterPassword(page, 'open1');
  await itemNamed(page, 'hushed.zip').waitFor();
  await page.getByRole('button', { name: '新建', exact: true }).click();
  await page.getByRole('menuitem', { name: '文件夹' }).click();
  // The new folder bears the same word as the files, so a name typed by the user falls under the
  // same checks at the end.
  await page.getByRole('textbox', { name: '新名称' }).fill('hushed');
  await page.keyboard.press('Enter');
  await page.getByText('新建文件夹成功').waitFor();
  await downloadItem(page, 'fetched.bin');
  await expect.poll(() => localTree(join(home, 'Downloads'))).toHaveProperty(['fetched.bin']);

  await open('hushed.mp4');
  const player = await client.player();
  // The duration is falsy until the film's data has been read, so this waits for a film that is
  // really loaded before the lock has to end it.
  await player.waitForFunction(() => document.querySelector('video')?.duration);
  await open('hushed.zip');
  await page.frameLocator('iframe').getByText('inner.txt').waitFor();

  // The click below is sent as an event, because a real one would be stopped by the preview on
  // top. The navigation is looked up with hidden elements included, as a search by role passes
  // them over otherwise.
  clock.leap();
  // The preview covers the page, whose next request is to learn of the lock.
  await page
    .getByRole('navigation', { name: '导航', includeHidden: true })
    .getByText('保险箱', { exact: true })
    .dispatchEvent('click');
  await passwordField(page).waitFor();
  // The player is a page of its own and closes in its own time, hence the poll.
  await expect.poll(() => player.isClosed()).toBe(true);
  await expect.poll(() => page.content()).not.toMatch(/hushed|inner\.txt/);

  await openTransferList(page);
  await page.locator('button.task-name', { hasText: '保险箱文件' }).waitFor();
  // The message that the download has begun may still stand there.
  await expect.poll(() => page.content()).not.toContain('fetched');
  // Opening the covered entry brings up the password field, and the file's name must still be
  // absent then. It may return only once the password has been given.
  await page.locator('button.task-name', { hasText: '保险箱文件' }).click();
  await passwordField(page).waitFor();
  expect(await page.content()).not.toContain('fetched');
  await enterPassword(page, 'open1');
  await taskRow(page, 'fetched.bin').waitFor();

  await client.stop();
  for (const name of ['hushed', 'fetched']) expect(filesThatHold(name, dataFolder)).toEqual([]);
  expect(await client.log()).not.toMatch(/hushed|fetched/);
});

it('locks while its window is put away, and asks whoever comes back who they are', async () => {
  const drive = await openDrive({
    display: true,
    async fill({ service, user }) {
      const { top } = await createSafebox(user, 'open1');
      service.addFile(top, 'hushed.txt', 10);
    },
  });
  const { page } = drive;
  await goTo(page, '保险箱');
  await enterPassword(page, 'open1');
  await itemNamed(page, 'hushed.txt').waitFor();
  await chooseSecuritySetting(page, '修改保险箱密码');
  await page.getByRole('button', { name: '修改保险箱密码' }).last().click();
  // The form is left filled in and not sent. Whoever comes back must find the question for the
  // password as the one dialog, with this form gone.
  await page.getByLabel('新密码').fill('stolen');
  await page.getByLabel('再次输入').fill('stolen');

  // The clock fails for a page that comes up while it is installed, and the browser prepares one for the next window.
  const pages = () => page.context().pages();
  await expect.poll(() => pages().length).toBe(2);
  await Promise.all(pages().map((each) => each.waitForLoadState()));
  // Installed before the window closes, so that timers started by the closing belong to this clock
  // and can be run forward.
  await page.clock.install();
  await page.evaluate(() => window.ZyvoJSBridge.close());
  // Minutes and seconds: 301 seconds pass for the page at once, one more than five minutes.
  await page.clock.fastForward('05:01');
  // A further start while the client is running ends by itself. The checks below go on with the
  // same page, which shows that the first client was called back.
  await (
    await drive.start()
  ).ended;
  await page.getByRole('dialog', { name: '身份验证' }).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(1);
  expect(await page.content()).not.toContain('hushed');
});

it('goes on with its uploads after a restart as soon as the password is given', async () => {
  const faults = new Faults();
  let top = '';
  const drive = await openDrive({
    intercept: faults.intercept,
    // The parentheses turn the assignment into the value of the arrow function and pass the tree's
    // top to the outer variable.
    fill: async ({ user }) => ({ top } = await createSafebox(user, 'open1')),
  });
  const local = join(drive.home, 'local');
  writeTree(local, { 'scan.bin': randomBytes(1_500_000) });
  await goTo(drive.page, '保险箱');
  await enterPassword(drive.page, 'open1');
  await drive.page.getByRole('heading', { name: '暂无文件' }).waitFor();
  // With the upload's requests held, the file cannot be finished before the restart. The pause
  // button below tells that the task is under way.
  const goOn = faults.hold('/upload');
  await dropPaths(drive.page, [join(local, 'scan.bin')]);
  await openTransferList(drive.page);
  await drive.page.getByRole('button', { name: '暂停保险箱' }).waitFor();

  // The page and the service are taken anew from the restart; the earlier page belongs to the
  // client that has ended.
  const { page, service } = await drive.restart();
  // Released only after the restart, so it is the new client that has to complete the file once
  // the password is given.
  goOn();
  await openTransferList(page);
  await page.getByRole('button', { name: '继续' }).click();
  await enterPassword(page, 'open1');
  await expect.poll(() => cloudTree(service, top)).toEqual(localTree(local));
});

it('sets recovery methods by the independent password where there is no safebox', async () => {
  // The service's commands take the hash as hexadecimal text, while the page is given the password
  // itself.
  const pwd_md5 = createHash('md5').update('opensesame').digest('hex');
  const { page, service, user } = await openDrive({
    fill: (desktop) => desktop.user.command('PwdAdd', { pwd_md5 }),
  });
  const answer = async (dialog: string, password: string) => {
    // Two dialogs use the same label for their field, so the field is sought within the dialog of
    // the given name.
    await page.getByRole('dialog', { name: dialog }).getByLabel('独立密码').fill(password);
    await page.keyboard.press('Enter');
  };
  await answer('输入独立密码', 'opensesame');
  await chooseSecuritySetting(page, '密码找回设置');
  // The wrong password must leave the dialog standing, since the right one is entered in it next.
  await answer('身份验证', 'openbarley');
  await page.getByText('密码错误').waitFor();
  await answer('身份验证', 'opensesame');
  await page.getByRole('button', { name: /^验证邮箱/ }).click();
  await page.locator('input:focus').fill(MAIL);
  await page.getByRole('button', { name: '发送验证码' }).click();
  let code = '';
  await expect.poll(() => (code = takeCode(service, MAIL))).toBeTruthy();
  await page.getByRole('textbox', { name: '邮箱验证码' }).fill(code);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await user.command('PwdVerify', { pwd_md5 });
  const { safe_strategy } = await user.command('SafeBoxGetSafeStrategy', {});
  // Here the dot does divide the path: verify_id is looked for inside mail_item. The answer comes
  // from the service, so it shows that the address was stored and not merely displayed.
  expect(safe_strategy).toHaveProperty('mail_item.verify_id');
});
