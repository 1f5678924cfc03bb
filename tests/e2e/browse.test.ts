/*
 * Works the file list of a client by keyboard and mouse and judges each step by the names on the
 * screen. Every test opens a drive of its own with the same content and begins once the three
 * names of its top folder are listed. The drive and its page are shared through two variables. The
 * helpers read them at each call, so a test that restarts the client must assign the new page
 * before it goes on.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import {
  itemNamed,
  loadNothingLater,
  namesOnScreen,
  openDrive,
  type OpenDrive,
  type TestDesktop,
} from './harness';

let drive: OpenDrive;
let page: Page;

beforeEach(async () => {
  drive = await openDrive({ fill });
  ({ page } = drive);
  await expectNames('Work', 'a song.mp3', 'letter.docx');
});

async function fill(desktop: TestDesktop): Promise<void> {
  const mira = desktop.user;
  const work = await mira.command('DiskDirCreate', { pdir_key: mira.mainFolder, dir_name: 'Work' });
  desktop.service.addFile(mira.mainFolder, 'letter.docx', 3000);
  desktop.service.addFile(mira.mainFolder, 'a song.mp3', 10);
  // These two names tell number order from text order: as plain text, 'plan 10.pdf' would come
  // before 'plan 2.pdf'.
  desktop.service.addFile(work.dir_key!, 'plan 2.pdf', 2000);
  desktop.service.addFile(work.dir_key!, 'plan 10.pdf', 1000);
}

/**
 * Looks for the bytes of the key in the raw files of the browser's storage. A hit proves that the
 * key has reached the disk, not which value it has.
 */
function isKept(key: string): boolean {
  const profile = join(drive.dataFolder, 'Morvane/ZyvoApp/shell/browser/Default');
  const folder = join(profile, 'Local Storage/leveldb');
  return readdirSync(folder).some((name) => readFileSync(join(folder, name)).includes(key));
}

const item = (name: string) => itemNamed(page, name);
/**
 * Polls until the whole list agrees, order included, so a name too many fails as well as a missing
 * one.
 */
const expectNames = (...names: string[]) => expect.poll(() => namesOnScreen(page)).toEqual(names);

it('walks the drive by keyboard alone: opens a folder, selects, renames, goes back', async () => {
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => item('Work').getAttribute('aria-selected')).toBe('true');
  await pressUntilFocused('Tab', page.getByRole('listbox'));
  await page.keyboard.press('Home');
  await page.keyboard.press('Enter');
  await expectNames('plan 2.pdf', 'plan 10.pdf');

  // End goes to the last row, 'plan 10.pdf'. The typing goes to whatever has the focus, hence the
  // wait for the field. It replaces only the part before the extension, which gives 'idea.pdf',
  // and that sorts to the front.
  await page.keyboard.press('End');
  await page.keyboard.press('F2');
  await page.getByRole('textbox', { name: '重命名' }).waitFor();
  await page.keyboard.type('idea');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  await expectNames('idea.pdf', 'plan 2.pdf');

  await page.keyboard.press('Backspace');
  await expectNames('Work', 'a song.mp3', 'letter.docx');
});

it('keeps a name that was given in the first moments, also when the client quits at once', async () => {
  await loadNothingLater(page);
  await item('letter.docx').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '重命名' }).click();
  // Typed without waiting for the field, since the first keys must not get lost either.
  await page.keyboard.type('idea');
  await page.keyboard.press('Enter');
  ({ page } = await drive.restart());
  await expectNames('Work', 'a song.mp3', 'idea.docx');
});

it('opens nothing by the Enter that the first question is to get', async () => {
  await loadNothingLater(page);
  await item('Work').click();
  await page.keyboard.press('Delete');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').locator('button:focus', { hasText: '确定' }).waitFor();
  // The top folder is still listed with 'Work' in it, so the Enter has neither opened nor deleted
  // it.
  await expectNames('Work', 'a song.mp3', 'letter.docx');
});

it('creates a folder, under a name that is free', async () => {
  await page.getByRole('button', { name: '新建' }).click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  const field = page.getByRole('textbox', { name: '新名称' });
  await field.fill('Work');
  await field.press('Enter');
  await page.getByText('Work已存在').waitFor();
  // The field stays open after the refusal and takes another name.
  await field.fill('Home');
  await field.press('Enter');
  await page.getByText('新建文件夹成功').waitFor();
  await expectNames('Home', 'Work', 'a song.mp3', 'letter.docx');
});

it('sorts with an arrow that says what the user sees', async () => {
  await page.getByRole('button', { name: '名称' }).click();
  await expectNames('Work', 'letter.docx', 'a song.mp3');
  await page.getByRole('button', { name: '名称' }).click();
  await expectNames('Work', 'a song.mp3', 'letter.docx');
  await page.getByRole('button', { name: '上次修改时间' }).click();
  // The files now stand in the order in which they were added, with the folder still in front.
  await expectNames('Work', 'letter.docx', 'a song.mp3');
});

it('finds everything as it was after a restart', async () => {
  await page.getByRole('button', { name: '缩略图' }).click();
  await expect.poll(() => page.locator('.thumb-item').count()).toBe(3);
  // The browser keeps a choice within some seconds. At a quit it does so at once, but not on a busy machine.
  await expect.poll(() => isKept('disk_view_mode'), { timeout: 30_000 }).toBe(true);

  ({ page } = await drive.restart());
  await expectNames('Work', 'a song.mp3', 'letter.docx');
  expect(await page.locator('.thumb-item').count()).toBe(3);
  await item('Work').dblclick();
  // Sorted here as plain text, which puts 10 before 2, because only the content of the folder
  // matters.
  await expect
    .poll(async () => (await namesOnScreen(page)).sort())
    .toEqual(['plan 10.pdf', 'plan 2.pdf']);
});

it('lists the music of all folders, and the next key is for it', async () => {
  await page.getByRole('navigation').getByText('音乐').click();
  await expectNames('a song.mp3');
  // The click went to the navigation, yet the key must move the selection in the list.
  await page.keyboard.press('ArrowDown');
  await expect.poll(() => item('a song.mp3').getAttribute('aria-selected')).toBe('true');
});

/**
 * Looks at the focus after each press and gives up after 60, so a target out of reach ends in an
 * error and not in an endless loop.
 */
async function pressUntilFocused(key: string, target: ReturnType<Page['getByRole']>) {
  for (let press = 0; press < 60; press += 1) {
    await page.keyboard.press(key);
    if (await target.evaluate((element) => element === document.activeElement)) return;
  }
  throw new Error(`${key} never reached the list`);
}
