/*
 * Takes one safebox through its life: created, filled, opened, forgotten and locked. The three
 * parts must run in this order, since the first sets the password "open1" that the second enters,
 * and the last uses up the day's tries. Most pictures go through takeAt, which waits for a text of
 * the screen first. Changes sent as commands bypass the client, so the page is visited again or
 * reloaded after them.
 */
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { safeKeyOf } from '@service/safebox/testing';
import { fillDrive, goTo, itemNamed, type TestDesktop } from '../e2e/harness';
import { chooseSecuritySetting, enterNewPassword, enterPassword } from '../e2e/harness/safebox';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

/** The safebox's screens and dialogs, from its creation to the day's lock. */
export async function takeSafebox(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSampleDesktop({ intercept: faults.intercept });
  try {
    // The name ending in a slash makes an empty folder, the others files with their folder.
    await fillDrive(desktop, {
      '证件/护照.pdf': 'x',
      [`证件/${longNames.document}`]: 'x',
      '证件/旧件/': '',
    });
    const page = await (await desktop.start()).window('app');
    await takeCreation(page, take);
    await takeFiles(desktop, page, take, faults);
    await takeRecovery(desktop, page, take);
  } finally {
    await desktop.remove();
  }
}

/**
 * A pattern such as /班主任/ matches a part of the name; "exact" counts only for strings.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).click();

/**
 * The same text may also stand in a hidden part of the page or appear more than once, so the first
 * visible one decides.
 */
async function takeAt(page: Page, take: Camera, text: string, name: string): Promise<void> {
  await page.getByText(text).filter({ visible: true }).first().waitFor();
  await take(page, `safebox-${name}`);
}

async function takeCreation(page: Page, take: Camera): Promise<void> {
  await goTo(page, '保险箱');
  await takeAt(page, take, '未雨绸缪', 'unopened');
  await press(page, '开启保险');
  // "abc" against "abcd": the two differ, which brings up the message for the picture. The valid
  // password is entered afterwards.
  await page.getByLabel('再次输入').fill('abc');
  await page.getByLabel('新密码').fill('abcd');
  await takeAt(page, take, '两次输入密码不一致', 'new-password');
  await enterNewPassword(page, 'open1');
  await takeAt(page, take, '设置手机', 'methods');
  await press(page, '设置手机');
  await page.getByLabel('手机号').fill('13800138000');
  await press(page, '发送验证码');
  await takeAt(page, take, '重发', 'phone');
  // The phone is left without a code being entered, and the questions become the way to recover
  // the password.
  await press(page, '其他验证方式');
  await press(page, '设置安全问题');
  // Opens the choice of questions for the picture; none is picked, so the answers below belong to
  // the ones already set.
  await press(page, /班主任/);
  await takeAt(page, take, '绰号', 'questions');
  await page.getByLabel('问题1的答案').fill('王老师');
  await page.getByLabel('问题2的答案').fill('杭州');
  await press(page, '完成');
  await takeAt(page, take, '忘记密码?', 'password');
}

async function takeFiles({ user }: TestDesktop, page: Page, take: Camera, faults: Faults) {
  await enterPassword(page, 'open1');
  await takeAt(page, take, '暂无文件', 'empty');
  const listed = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  // Moves the folders at the top of the drive into the box, as the listing just returned them.
  await user.command('SafeBoxMoveIn', { dir_list: listed.dir_list![0].dir_list });
  await goTo(page, '保险箱');
  await itemNamed(page, '证件').waitFor();
  // Held before the folder is opened, so that its list cannot arrive ahead of the picture.
  const letList = faults.hold('SafeBoxDirBatchList');
  await page.getByText('证件').click();
  await take(page, 'safebox-loading');
  letList();
  await itemNamed(page, '护照.pdf').click({ button: 'right', position: { x: 400, y: 26 } });
  await takeAt(page, take, '详细信息', 'selection');
  await page.keyboard.press('Escape');
  await chooseSecuritySetting(page, '修改保险箱密码');
  await takeAt(page, take, '已设置', 'settings');
}

async function takeRecovery({ user }: TestDesktop, page: Page, take: Camera): Promise<void> {
  // After the reload the box asks for its password again, which is where the link for a forgotten
  // one is.
  await page.reload();
  await goTo(page, '保险箱');
  await page.getByText('忘记密码').click();
  await takeAt(page, take, '班主任', 'retrieval');
  await press(page, '其他验证方式');
  await takeAt(page, take, '找回保险箱密码', 'retrieval-methods');
  const safe_key = await safeKeyOf(user, 'guess');
  // Ten wrong passwords in a row use up the day's tries and lock the box. They go straight to the
  // service, so the client learns of the lock only by reloading.
  for (let tries = 0; tries < 10; tries += 1)
    await user.command('SafeBoxPasswordVerify', { safe_key });
  await page.reload();
  await goTo(page, '保险箱');
  await takeAt(page, take, '已锁定', 'locked');
  await chooseSecuritySetting(page, '修改保险箱密码');
  await takeAt(page, take, '身份验证', 'identity');
  // With the tries used up, this way to recover the password ends in a message too, so it has to
  // come after the lock.
  await page.getByRole('dialog').getByText('忘记密码').click();
  await takeAt(page, take, '今天的尝试次数已经用完', 'retrieval-ended');
}
