/*
 * Takes a safebox through its life as a user would: filling it, working with its files, locking
 * it, and regaining it by each recovery method. Both tests hand the drive a clock they can make
 * leap, so a lock comes without waiting; the page learns of it with its next request. What the
 * page shows is compared with the service's own tree and with local folders. The first test ends
 * by stopping the client and searching its data folder and log for names that must not remain.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { createSafebox, safeKeyOf, takeCode } from '@service/safebox/testing';
import { pdfWithoutFont } from '../samples/pdfs';
import { photo, quartersOnScreen, UPRIGHT } from '../samples/photos';
import {
  accessibilityFaults,
  chooseFromMenu,
  cloudTree,
  downloadItem,
  dropPaths,
  fillDrive,
  goTo,
  itemNamed,
  localTree,
  namedService,
  namesOnScreen,
  openDrive,
  openTransferList,
  taskRow,
  writeTree,
} from './harness';
import {
  chooseSecuritySetting,
  enterNewPassword,
  enterPassword,
  filesThatHold,
  leapingClock,
  passwordField,
} from './harness/safebox';

const PHONE = '13800138000';
const MAIL = 'mira@example.org';

/**
 * The last match is taken because a dialog may repeat a name that the page beneath also has. Exact
 * matching keeps 关闭 from meeting 关闭弹窗; it has no effect on a pattern.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
const dialogEnds = (page: Page) => page.getByRole('dialog').waitFor({ state: 'detached' });
/**
 * Compares the whole list, so a surplus name or another order fails too.
 */
const shows = (page: Page, names: string[]) =>
  expect.poll(() => namesOnScreen(page)).toEqual(names);
const open = (page: Page, name: string) => page.getByTitle(name, { exact: true }).last().click();

async function searchSafebox(page: Page, keyword: string): Promise<void> {
  await page.getByPlaceholder('搜索保险箱').fill(keyword);
  await page.keyboard.press('Enter');
}

it('keeps files, works with them, and leaves no trace of them once it has locked', async () => {
  const clock = leapingClock();
  let top = '';
  const drive = await openDrive({
    ...(await namedService()),
    now: clock.now,
    async fill(desktop) {
      await fillDrive(desktop, {
        'hushed/hushed.jpg': await photo(1, 600, 400),
        'hushed/hushed.txt': 'the combination',
        'plain.txt': 'plain',
      });
      // The parentheses make this an assignment to the outer variable; a bare brace would open a
      // block.
      ({ top } = await createSafebox(desktop.user, 'open1'));
    },
  });
  const { page, service, home, dataFolder } = drive;
  const dialog = page.getByRole('dialog');
  const inSafebox = () => cloudTree(service, top);

  // The drive has listed the folder and shown its picture before it goes in.
  await open(page, 'hushed');
  await open(page, 'hushed.jpg');
  await expect.poll(() => quartersOnScreen(page)).toBe(UPRIGHT);
  await page.keyboard.press('Escape');
  await goTo(page, '全部');
  await chooseFromMenu(page, 'hushed', '移入保险箱');
  await press(page, '确定');
  await shows(page, ['plain.txt']);

  await goTo(page, '保险箱');
  await enterPassword(page, 'wrong');
  // One wrong try leaves nine, so there are ten in all. The recovery test counts on the same
  // limit.
  await page.getByText('密码错误，还有9次机会').waitFor();
  await enterPassword(page, 'open1');
  await open(page, 'hushed');
  await shows(page, ['hushed.jpg', 'hushed.txt']);
  expect(await accessibilityFaults(page)).toEqual([]);
  await open(page, 'hushed.jpg');
  await expect.poll(() => quartersOnScreen(page)).toBe(UPRIGHT);
  await page.keyboard.press('Escape');
  await open(page, 'hushed.txt');
  await page.frameLocator('iframe').getByText('the combination').waitFor();
  await page.keyboard.press('Escape');
  await chooseFromMenu(page, 'hushed.txt', '详细信息');
  await dialog.getByText('保险箱 / hushed').waitFor();
  await press(page, '关闭弹窗');

  await goTo(page, '保险箱');
  await shows(page, ['hushed']);
  const local = join(home, 'local');
  writeTree(local, {
    'tax/2025/scan.bin': randomBytes(1_500_000),
    'bill.pdf': pdfWithoutFont('账单'),
  });
  await dropPaths(page, [join(local, 'tax'), join(local, 'bill.pdf')]);
  // A match on part of the tree, since the safebox also holds the hushed folder that is not among
  // the local files.
  await expect.poll(inSafebox).toMatchObject(localTree(local));
  // The second drop meets a file of the same name. Skipping it must leave one copy, or the
  // downloads compared below would differ from the local tree.
  await dropPaths(page, [join(local, 'bill.pdf')]);
  await press(page, '跳过');
  await downloadItem(page, 'tax');
  await downloadItem(page, 'bill.pdf');
  await expect.poll(() => localTree(join(home, 'Downloads'))).toEqual(localTree(local));

  await itemNamed(page, 'bill.pdf').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'PDF转' }).click();
  await page.getByRole('menuitem', { name: 'Word' }).click();
  // The conversion may take far longer than other steps, so it gets two minutes.
  await dialog.getByText('文档已保存到原文档目录下').waitFor({ timeout: 120_000 });
  await press(page, '关闭');
  await chooseFromMenu(page, 'bill.docx', '重命名');
  await page.getByRole('textbox', { name: '重命名' }).fill('copy.docx');
  await page.keyboard.press('Enter');
  await chooseFromMenu(page, 'copy.docx', '移动到');
  await dialog.getByRole('treeitem', { name: 'tax' }).click();
  await press(page, '确定');
  // The path is given as an array because a plain string would be split at the dot of the file
  // name.
  await expect.poll(inSafebox).toHaveProperty(['tax/copy.docx']);
  await chooseFromMenu(page, 'bill.pdf', '删除');
  await press(page, '确定');
  await shows(page, ['hushed', 'tax']);
  await chooseFromMenu(page, 'tax', '移出保险箱');
  await dialog.getByRole('treeitem', { name: '全部' }).click();
  await press(page, '确定');
  await shows(page, ['hushed']);
  expect(cloudTree(service, drive.user.mainFolder)).toHaveProperty(['tax/2025/scan.bin']);

  const hits = page.getByRole('listbox', { name: '搜索结果' });
  await searchSafebox(page, 'hushed.t');
  await hits.getByText('hushed.t').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '跳转到目录' }).click();
  await hits.waitFor({ state: 'hidden' });
  // The item is marked, and its selection stands where the columns are.
  await itemNamed(page, 'hushed.txt').click({ modifiers: ['ControlOrMeta'] });
  // The click above takes the mark off again, which brings the column headings back. Two presses
  // then leave the files in the order expected below.
  await press(page, /^上次修改时间/);
  await press(page, /^上次修改时间/);
  await expect
    .poll(async () => (await namesOnScreen(page)).slice(-2))
    .toEqual(['hushed.txt', 'hushed.jpg']);

  await searchSafebox(page, 'hushed');
  // Three hits are the folder and its two files. Waiting for the third makes sure that the names
  // stand on the page before the lock has to remove them.
  await hits.getByRole('option').nth(2).waitFor();
  clock.leap();
  // Searching again sends the request by which the page finds the safebox locked.
  await page.keyboard.press('Enter');
  await passwordField(page).waitFor();
  await goTo(page, '保险箱');
  await page.getByPlaceholder('搜索全部').click();
  // Reads the whole markup, so names in hidden elements count as well.
  expect(await page.content()).not.toContain('hushed');

  await openTransferList(page);
  // The second condition keeps out an entry whose name is 保险箱文件.
  await page.locator('button.task-name', { hasText: '保险箱', hasNotText: '文件' }).click();
  await enterPassword(page, 'open1');
  await taskRow(page, 'bill.pdf').waitFor();
  // The password given for the transfers opens that list alone: the safebox itself still asks for
  // it.
  await goTo(page, '保险箱');
  await passwordField(page).waitFor();

  // The client has to end first, so that the search covers what it leaves behind after closing.
  await drive.client.stop();
  for (const name of ['hushed', 'scan.bin']) expect(filesThatHold(name, dataFolder)).toEqual([]);
  // The counter-check: an ordinary name is found in the same folder, which shows that the empty
  // results above come from the names and not from a search that finds nothing.
  expect(filesThatHold('plain.txt', dataFolder)).not.toEqual([]);
  expect(await drive.client.log()).not.toMatch(/scan\.bin|bill\.pdf|open1/);
});

it('is created, gets another password, and recovers a forgotten one by each method', async () => {
  const clock = leapingClock();
  const { page, service, user } = await openDrive({
    now: clock.now,
    fill: (desktop) => fillDrive(desktop, { 'a.txt': 'a' }),
  });
  const field = (label: string) => page.getByRole('textbox', { name: label });
  const submit = async (label: string, text: string) => {
    await field(label).fill(text);
    await page.keyboard.press('Enter');
  };
  const codeFor = async (receiver: string) => {
    let code = '';
    // The assignment inside the poll keeps the code that ended the waiting; until one has arrived
    // the value is falsy and the poll goes on.
    await expect.poll(() => (code = takeCode(service, receiver))).toBeTruthy();
    return code;
  };
  const opensWith = async (password: string) => {
    // The recovery dialog must be gone before the password is typed, or the text could end up in
    // it. The heading of the empty folder then shows that the password was accepted.
    await dialogEnds(page);
    await enterPassword(page, password);
    await page.getByRole('heading', { name: '暂无文件' }).waitFor();
  };
  const letItLock = async () => {
    // Leaves the safebox before the leap, so that coming back is what meets the lock.
    await goTo(page, '全部');
    clock.leap();
    await goTo(page, '保险箱');
    await passwordField(page).waitFor();
  };

  // There is no safebox yet, so the move leads into creating one.
  await chooseFromMenu(page, 'a.txt', '移入保险箱');
  await press(page, '确定');
  await press(page, '开启保险箱');
  await press(page, '开启保险');
  await enterNewPassword(page, 'first');
  await press(page, '设置安全问题');
  // Opens the choice of the first question and replaces it. The recovery by answers below must
  // then ask the new question, while the second stays as it was offered.
  await press(page, /你小学班主任的名字是？$/);
  await page.getByRole('menuitemradio', { name: '你小时候的绰号是？' }).click();
  await field('问题1的答案').fill('小米');
  expect(await accessibilityFaults(page)).toEqual([]);
  await submit('问题2的答案', '杭州');
  await opensWith('first');

  await chooseSecuritySetting(page, '修改保险箱密码');
  await press(page, '修改保险箱密码');
  await enterNewPassword(page, 'second');
  await dialogEnds(page);
  await chooseSecuritySetting(page, '密码找回设置');
  await press(page, /^验证邮箱/);
  await field('邮箱地址').fill(MAIL);
  await press(page, '发送验证码');
  await submit('邮箱验证码', await codeFor(MAIL));
  await dialogEnds(page);

  await letItLock();
  // With the safebox locked, the settings ask for the current password first, which the change
  // above has made the second one.
  await chooseSecuritySetting(page, '密码找回设置');
  await page.getByRole('dialog', { name: '身份验证' }).getByRole('textbox').fill('second');
  await page.keyboard.press('Enter');
  await press(page, /^验证手机/);
  // Typed with country code, spaces and a dash, yet the code is looked up under the bare eleven
  // digits, so the number must have been reduced to them.
  await field('手机号').fill('+86 138-0013 8000');
  await press(page, '发送验证码');
  await submit('短信验证码', await codeFor(PHONE));
  await dialogEnds(page);

  await press(page, '忘记密码?');
  await page.getByText('验证码已发送至 138****8000').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // The right code is fetched before the wrong one is entered, and then still has to work: a
  // failed try does not use it up.
  const code = await codeFor(PHONE);
  await submit('短信验证码', 'wrong');
  await page.getByText('验证码错误或已失效').waitFor();
  await submit('短信验证码', code);
  await enterNewPassword(page, 'byphone');
  await opensWith('byphone');

  await letItLock();
  await press(page, '忘记密码?');
  await press(page, '其他验证方式');
  await press(page, /^验证安全问题/);
  await field('你小时候的绰号是？').fill('小米');
  await submit('你第一次独自旅行去了哪里？', '杭州');
  await enterNewPassword(page, 'byanswers');
  await opensWith('byanswers');

  await letItLock();
  // Nine wrong tries go straight to the service and the tenth through the page, which uses up the
  // ten and brings the notice of the lock.
  const safe_key = await safeKeyOf(user, 'guess');
  await Promise.all(
    Array.from({ length: 9 }, () => user.command('SafeBoxPasswordVerify', { safe_key })),
  );
  await enterPassword(page, 'guess');
  await page.getByText('文件保险箱已锁定').waitFor();
  // The button in this notice has no question mark, unlike the link under the password field, and
  // exact matching tells them apart.
  await press(page, '忘记密码');
  await press(page, '其他验证方式');
  await press(page, /^验证邮箱/);
  await submit('邮箱验证码', await codeFor(MAIL));
  await enterNewPassword(page, 'bymail');
  await opensWith('bymail');
});
