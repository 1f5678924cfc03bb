/*
 * Works on files and folders the way a user does, by keys, menus, dialogs and drags, and checks
 * the result in the names on the screen and in the paths that the service's database holds. Two
 * tests share one small tree, the others set up the drive for their own case. Where timing
 * matters, a Faults object between client and service holds or refuses a chosen command, so that
 * the test can act while an answer is outstanding. The last test goes on in a web browser, where
 * documents are made and an appeal is sent.
 */
import { spawn, spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Locator, Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import type { ServiceCore } from '@service/part';
import { Refusal } from '@service/refusal';
import { addTeam } from '@service/teams/testing';
import {
  accessibilityFaults,
  button,
  chooseFromMenu,
  cloudTree,
  desktopForTest,
  goTo,
  itemNamed,
  namesOnScreen,
  namedService,
  openDrive,
  recordingBrowser,
  switchTo,
  webBrowserForTest,
  writeTree,
  type TestDesktop,
} from './harness';

/**
 * A spot in the row to the right of the name: a click there selects the item, while one on the
 * name opens it.
 */
const BLANK = { position: { x: 400, y: 26 } };

/**
 * Lays out Work/Old/song.mp3 and, at the top, a.txt, b.txt and c.txt. The 2048 bytes of the song
 * are what the details later show as 2 KB.
 */
async function fill({ user, service }: TestDesktop): Promise<void> {
  const folder = async (pdir_key: string, dir_name: string) =>
    (await user.command('DiskDirCreate', { pdir_key, dir_name })).dir_key!;
  const work = await folder(user.mainFolder, 'Work');
  service.addFile(await folder(work, 'Old'), 'song.mp3', 2048);
  for (const name of ['a.txt', 'b.txt', 'c.txt']) service.addFile(user.mainFolder, name, 1024);
}

/** The paths of all that is not deleted, as the service has them. */
function cloudPaths({ service, user }: TestDesktop): string[] {
  // The main folder starts with an empty path, so names come out relative to it, as in
  // 'Work/Old/song.mp3'. Only files give rows: an empty folder leaves no trace in the result, and
  // recycled files are left out.
  return service.store.database
    .prepare(
      `WITH RECURSIVE below (id, path) AS (
         SELECT id, '' FROM folders WHERE key = ? UNION ALL
         SELECT folders.id, path || name || '/' FROM folders JOIN below ON parent = below.id)
       SELECT path || name FROM files JOIN below ON folder = below.id
       WHERE recycled IS NULL ORDER BY 1`,
    )
    .pluck()
    .all(user.mainFolder) as string[];
}

function hands(page: Page) {
  const dialog = page.getByRole('dialog');
  return {
    dialog,
    // Compares the whole list in its order, and polls since the screen follows the service with a
    // delay.
    expectNames: (...names: string[]) => expect.poll(() => namesOnScreen(page)).toEqual(names),
    select: (name: string) => itemNamed(page, name).click(BLANK),
    open: (name: string) => itemNamed(page, name).getByTitle(name).click(),
    step: (name: string) => page.getByRole('navigation', { name: '路径' }).getByText(name),
    view: (name: string) => page.getByRole('navigation', { name: '导航' }).getByText(name),
    press: (name: string) => dialog.getByRole('button', { name, exact: true }).click(),
    drag: (name: string, target: Locator) => itemNamed(page, name).getByTitle(name).dragTo(target),
  };
}

it('copies, cuts and pastes by keys and menus, also files of the desktop', async () => {
  const drive = await openDrive({ fill, display: true });
  const { page } = drive;
  const { expectNames, select, open, step } = hands(page);
  await select('a.txt');
  await page.keyboard.press('Control+c');
  await open('Work');
  await expectNames('Old');
  await page.keyboard.press('Control+v');
  await expectNames('Old', 'a.txt');

  await step('全部').click();
  await chooseFromMenu(page, 'b.txt', '剪切');
  await itemNamed(page, 'b.txt').locator('.is-cut').waitFor();
  await open('Work');
  await expectNames('Old', 'a.txt');
  await page.locator('.item-view-body').click({ button: 'right', position: { x: 300, y: 400 } });
  await page.getByRole('menuitem', { name: '粘贴' }).click();
  await expectNames('Old', 'a.txt', 'b.txt');
  await step('全部').click();
  await expectNames('Work', 'a.txt', 'c.txt');

  await chooseFromMenu(page, 'c.txt', '剪切');
  await page.locator('.is-cut').waitFor();
  const { environment: env } = drive.client;
  const offered = () =>
    spawnSync('xclip', ['-selection', 'clipboard', '-t', 'TARGETS', '-o'], { env });
  // The client's own offer must be on the system clipboard first; if it came after xclip's, it
  // would replace the files meant to be pasted.
  await expect.poll(() => String(offered().stdout)).toContain('zyvo-items');
  writeTree(drive.home, { '本地 1.txt': 'local', 'Trip/day.txt': 'sun' });
  const addresses = ['本地 1.txt', 'Trip'].map((name) => pathToFileURL(join(drive.home, name)));
  const owner = spawn('xclip', ['-quiet', '-selection', 'clipboard', '-t', 'text/uri-list'], {
    env,
  });
  onTestFinished(() => void owner.kill());
  owner.stdin.end(addresses.join('\r\n'));
  // Once another program owns the clipboard, the cut of c.txt lapses: the mark goes, and the paste
  // uploads the two local items while c.txt stays where it is.
  await page.locator('.is-cut').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+v');
  await page.getByText('开始上传 Trip等 2个文件(夹)').waitFor();
  await expect
    .poll(() => cloudPaths(drive))
    .toEqual([
      'Trip/day.txt',
      'Work/Old/song.mp3',
      'Work/a.txt',
      'Work/b.txt',
      'a.txt',
      'c.txt',
      '本地 1.txt',
    ]);
});

it('copies all of a folder whose rest is still being listed, and pastes nothing older in its place', async () => {
  const faults = new Faults();
  const drive = await openDrive({
    intercept: faults.intercept,
    async fill({ service, user }) {
      const folder = (dir_name: string) =>
        user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
      const { dir_key: many } = await folder('Many');
      await folder('Target');
      service.addFile(user.mainFolder, 'older.txt');
      service.store.transaction(() => {
        for (let number = 100; number < 250; number += 1) service.addFile(many!, `${number}.txt`);
      });
    },
  });
  const { page } = drive;
  const { select, open, step } = hands(page);
  /** The service cuts off the first page by itself while the whole list takes its time. */
  async function takeAllBy(keys: string): Promise<() => void> {
    // The promise runs its callback at once, so letList is the real resolver before anything can
    // call it; until it is called, the listing request waits.
    let letList = () => {};
    const until = new Promise<void>((resolve) => (letList = resolve));
    faults.plan('DiskDirBatchList', { kind: 'hold', until });
    await open('Many');
    await itemNamed(page, '100.txt').waitFor();
    await page.keyboard.press('Control+a');
    await page.keyboard.press(keys);
    return letList;
  }
  async function pasteIntoTarget(): Promise<void> {
    await step('全部').click();
    await open('Target');
    await page.keyboard.press('Control+v');
  }
  await select('older.txt');
  await page.keyboard.press('Control+c');
  await pasteIntoTarget();
  await page.getByText('复制成功').waitFor();

  await step('全部').click();
  const letFirst = await takeAllBy('Control+c');
  await pasteIntoTarget();
  // The copied folder is not fully listed yet, so the paste must refuse. It may not fall back to
  // older.txt, which was copied before.
  await page.getByText('未能列出全部项目，请重新复制').waitFor();
  letFirst();

  await step('全部').click();
  const letSecond = await takeAllBy('Control+x');
  // A field for a new folder's name opens while the cut still waits for its list; the cut has to
  // be completed all the same.
  await page.getByRole('button', { name: '新建' }).click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  letSecond();
  await page.locator('.is-cut').first().waitFor();
  await pasteIntoTarget();
  await page.getByText('移动成功').waitFor();
  const moved = Array.from({ length: 150 }, (_, index) => `Target/${index + 100}.txt`);
  expect(cloudPaths(drive)).toEqual([...moved, 'Target/older.txt', 'older.txt']);
});

it('moves by dialog and by drop, tells details, locates and deletes', async () => {
  const faults = new Faults();
  const drive = await openDrive({ fill, intercept: faults.intercept });
  const { page } = drive;
  const { dialog, expectNames, select, open, step, view, press, drag } = hands(page);
  const inTree = (name: string) => dialog.getByRole('treeitem', { name });

  await chooseFromMenu(page, 'Work', '移动到');
  await inTree('Work').click();
  await inTree('Old').click();
  // Old lies in Work, so it is as impossible a target as Work itself.
  await dialog.getByText('不能将文件移动到自身或其子文件夹下').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  expect(await dialog.getByRole('button', { name: '确定' }).isDisabled()).toBe(true);
  await press('取消');

  await chooseFromMenu(page, 'a.txt', '移动到');
  await inTree('Work').waitFor();
  await dialog.getByRole('button', { name: '新建文件夹' }).dblclick();
  await page.keyboard.type('New');
  // The answer is held while 'er' is typed and another folder clicked; the new folder must still
  // be called New.
  const createFolder = faults.hold('DiskDirCreate');
  await page.keyboard.press('Enter');
  await page.keyboard.type('er');
  await inTree('Work').click();
  createFolder();
  await page.getByText('新建文件夹成功').waitFor();
  await inTree('New').click();
  await press('确定');
  await expectNames('New', 'Work', 'b.txt', 'c.txt');

  await select('c.txt');
  // The drag takes b.txt although c.txt is selected, and c.txt must stay.
  await drag('b.txt', itemNamed(page, 'Work').getByTitle('Work'));
  await expectNames('New', 'Work', 'c.txt');
  await open('Work');
  await expectNames('Old', 'b.txt');
  await drag('b.txt', step('全部'));
  await expectNames('Old');

  await chooseFromMenu(page, 'Old', '详细信息');
  await expect
    .poll(() => dialog.getByRole('definition').allTextContents())
    .toEqual([
      '文件目录',
      '2 KB',
      '1个文件, 0个文件夹',
      expect.any(String),
      expect.stringMatching(/ \/ Work$/),
    ]);
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('关闭弹窗');

  await view('音乐').click();
  await chooseFromMenu(page, 'song.mp3', '跳转到目录');
  await step('Old').waitFor();
  await expectNames('song.mp3');
  // Dropping on the entry of the navigation moves the song to the top of the drive, which empties
  // Old.
  await drag('song.mp3', view('全部'));
  await page.getByText('暂无文件').waitFor();
  await step('全部').click();
  await expectNames('New', 'Work', 'b.txt', 'c.txt', 'song.mp3');

  await select('c.txt');
  await page.keyboard.press('Delete');
  await dialog.getByText('确定要删除这个文件？').waitFor();
  await page.keyboard.press('Enter');
  await expectNames('New', 'Work', 'b.txt', 'song.mp3');

  await view('音乐').click();
  await expectNames('song.mp3');
  await chooseFromMenu(page, 'song.mp3', '删除');
  await press('确定');
  await expectNames();
  await view('全部').click();
  await expectNames('New', 'Work', 'b.txt');
  // Work and Old still exist but hold no files, so they give no paths.
  expect(cloudPaths(drive)).toEqual(['New/a.txt', 'b.txt']);
});

it('says which of a thousand items failed, and shows what the service has left', async () => {
  const faults = new Faults();
  const locked = ['file 0250', 'file 0500', 'file 0750'];
  function lockFiles({ rights }: ServiceCore) {
    // bind keeps the object the method belongs to, since rights.check is about to be replaced and
    // the old one is called as a plain function.
    const check = rights.check.bind(rights);
    rights.check = (caller, need, item, unknownCode) => {
      // 0029 is the last of the 30 files that go before the failure. Checking it plans the refusal
      // of the next delete request, so the one in hand still succeeds.
      if (need === 'remove' && item.name === 'file 0029') {
        faults.plan('DiskDirFileBatchDelete', { kind: 'refuse', code: resultCodes.notAllowed });
      }
      // Thrown for a single item, this fails that item alone; the other files of the same request
      // are still deleted.
      if (need === 'remove' && locked.includes(item.name))
        throw new Refusal(resultCodes.notAllowed);
      check(caller, need, item, unknownCode);
    };
    return [];
  }
  const drive = await openDrive({
    intercept: faults.intercept,
    moreParts: lockFiles,
    fill: ({ service, user }) =>
      service.store.transaction(() => {
        for (let number = 0; number < 1030; number += 1) {
          service.addFile(user.mainFolder, `file ${String(number).padStart(4, '0')}`);
        }
      }),
  });
  const { page } = drive;
  const { expectNames, select, press } = hands(page);
  async function removeAll(): Promise<void> {
    await page.keyboard.press('Control+a');
    await page.keyboard.press('Delete');
    await press('确定');
  }
  await select('file 0000');
  // End is pressed again in each poll, because the last files may not be loaded yet; once file
  // 1029 shows, the list reaches its end.
  await expect
    .poll(() => page.keyboard.press('End').then(() => itemNamed(page, 'file 1029').count()))
    .toBe(1);
  await page.keyboard.press('Home');

  // The fourth request fails as a whole.
  await removeAll();
  await page.getByText('共1000项').waitFor({ state: 'attached' });
  await expect.poll(async () => (await namesOnScreen(page))[0]).toBe('file 0030');
  expect(cloudPaths(drive)).toHaveLength(1000);

  // File 0029 is gone by now, so nothing plans another refusal, and only the three locked files
  // are left over.
  await removeAll();
  await page.getByText('部分文件删除失败:没有权限执行该操作（“file 0250”等3项）').waitFor();
  await expectNames(...locked);
  // What failed stays selected, ready for another try.
  await expect.poll(() => page.getByRole('option', { selected: true }).count()).toBe(3);
  expect(cloudPaths(drive)).toEqual(locked);
});

it('finishes what it does to many items before it quits', async () => {
  const faults = new Faults();
  const drive = await openDrive({
    intercept: faults.intercept,
    fill: ({ service, user }) =>
      service.store.transaction(() => {
        for (let number = 10; number < 70; number += 1) {
          service.addFile(user.mainFolder, `${number}.txt`);
        }
      }),
  });
  const { page, client } = drive;
  const { select, press } = hands(page);
  await select('10.txt');
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  // The hold stops the first request, so the count stands at 0 of 60 when the client is told to
  // end.
  const letGo = faults.hold('DiskDirFileBatchDelete');
  await press('确定');
  await page.getByText('正在删除 0/60').waitFor();
  client.process.kill('SIGTERM');
  // Gives a client that would quit too early a second to do so. The wait rejects when the page
  // closes with it, hence the empty catch.
  await Promise.race([client.ended, page.waitForTimeout(1000).catch(() => {})]);
  letGo();
  await client.ended;
  expect(cloudPaths(drive)).toEqual([]);
});

it('makes documents by the browser, also in a team, where an appeal can be sent too', async () => {
  const desktop = await desktopForTest(await namedService());
  const { service, user } = desktop;
  const plans = addTeam(service, 'design', user).addFolder('plans');
  const { environment, nextAddress } = await recordingBrowser(desktop);
  const client = await desktop.start({ environment });
  const browser = await webBrowserForTest(desktop, client.environment);
  const page = await client.window('app');
  // The menu makes the client hand an address to the recording browser; the test then opens it in
  // a web browser, and only after that looks for the document.
  const make = async (kind: string) => {
    await button(page, '新建').click();
    await page.getByRole('menuitem', { name: kind }).click();
    await browser.open(await nextAddress());
  };
  await page.getByText('暂无文件').waitFor();
  await make('在线表格');
  expect(cloudPaths(desktop)).toEqual(['新建表格.xlsx']);
  await goTo(page, '文档');
  await page.getByRole('tab', { name: '在线表格' }).click();
  await expect.poll(() => namesOnScreen(page)).toEqual(['新建表格.xlsx']);

  await switchTo(page, 'design');
  await itemNamed(page, 'plans').getByTitle('plans').click();
  await page.getByText('暂无文件').waitFor();
  await make('在线文档');
  await expect.poll(() => namesOnScreen(page)).toEqual(['新建文档.docx']);
  expect(Object.keys(cloudTree(service, plans))).toEqual(['新建文档.docx']);
  expect(cloudPaths(desktop)).toEqual(['新建表格.xlsx']);

  // %26 is an escaped &, so the name must arrive whole as a&b.txt; read as a separator, it would
  // cut the name to 'a'.
  const form = await browser.open(`${desktop.service.address}/appeal?filename=a%26b.txt`);
  await form.getByLabel('申诉理由').fill('这是我的作品');
  await form.getByRole('button', { name: '提交申诉' }).click();
  await form.getByRole('heading', { name: 'a&b.txt' }).waitFor();
});
