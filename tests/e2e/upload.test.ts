/*
 * Uploads files through the client's window, by choosing, by dropping and by arguments at the
 * start, and compares the drive with the local tree. `localFiles` writes the sources, `openDrive`
 * or `desktopForTest` brings up client and service, and `inCloud` is polled until it equals what
 * `localTree` gives. Other tests change the conditions on the way: a full drive, a restart, held
 * requests or names that are taken. Since the comparison covers the whole drive, a surplus file
 * fails a test as surely as one that is absent.
 */
import { randomBytes } from 'node:crypto';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { Faults } from '@service/faults';
import {
  accessibilityFaults,
  button,
  chooseFiles,
  desktopForTest,
  dropPaths,
  goTo,
  inCloud,
  itemNamed,
  localTree,
  namesOnScreen,
  openDrive,
  openTransferList,
  taskRow,
  writeTree,
} from './harness';

const patiently = { timeout: 40_000 };

/**
 * Has to be called while a test runs, since it registers the folder's removal for the end of that
 * test.
 */
function localFiles(contents: Parameters<typeof writeTree>[1]): string {
  const home = mkdtempSync(join(tmpdir(), 'upload-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  writeTree(home, contents);
  return home;
}

it('uploads the files and the tree that the user chooses, and shows them', async () => {
  // Holds the awkward cases: an empty file and folder, media endings on plain text, folders named
  // like their parents, and two files with the same content.
  const home = localFiles({
    'letter.txt': 'Dear Mira',
    'large.bin': randomBytes(3_500_000),
    'Work/empty.txt': '',
    'Work/no picture.jpg': 'text',
    'Work/no film.mp4': 'text too',
    'Work/nothing here/': '',
    'Work/Work/Work/plan.txt': 'plan',
    'Work/Work/the same plan.txt': 'plan',
  });
  // Read before the client starts: its HOME is the same folder, and what it may write there is not
  // to be expected in the drive.
  const expected = localTree(home);
  const drive = await openDrive({ environment: { HOME: home } });
  await chooseFiles(drive, '文件', ['letter.txt', 'large.bin']);
  await chooseFiles(drive, '文件夹', ['Work']);
  await expect.poll(() => inCloud(drive), patiently).toEqual(expected);
  // `sort` goes by character codes, which puts the capital W before the small letters.
  await expect
    .poll(async () => (await namesOnScreen(drive.page)).sort())
    .toEqual(['Work', 'large.bin', 'letter.txt']);

  await openTransferList(drive.page);
  await taskRow(drive.page, 'letter.txt').getByTitle('跳转到目录').click();
  const letter = itemNamed(drive.page, 'letter.txt');
  await expect.poll(() => letter.getAttribute('aria-selected')).toBe('true');
});

it('takes a real tree whole, and says what a full drive has refused', async () => {
  const home = localFiles({ 'too large.bin': randomBytes(6_000_000) });
  // Follows links, so that the copy holds real files even where the package is linked into place.
  cpSync('node_modules/markdown-it', join(home, 'tree'), { recursive: true, dereference: true });
  const drive = await openDrive({
    // 5,000,000 bytes in all are too few for the file of 6,000,000, but leave room for the tree.
    fill: ({ service }) => service.store.database.exec('UPDATE accounts SET total_space = 5000000'),
  });
  const { page } = drive;
  const paths = ['too large.bin', 'tree'].map((name) => join(home, name));
  await dropPaths(page, paths);
  // `localTree` lists what is inside the folder, so the folder itself is added by hand.
  await expect
    .poll(() => inCloud(drive), patiently)
    .toEqual({ tree: 'folder', ...localTree(join(home, 'tree'), 'tree/') });
  await page.getByText('任务列表').click();
  await page
    .getByText(/空间不足|容量不足/)
    .first()
    .waitFor();
  await button(page, '清理回收站').first().click();
  await page.getByText('回收站为空').waitFor();

  // With 15,000,000 bytes there is room for both, and the refused task can succeed when it is
  // tried again.
  drive.service.store.database.exec('UPDATE accounts SET total_space = 15000000');
  await openTransferList(page);
  await taskRow(page, 'too large.bin').getByRole('button', { name: '重试', exact: true }).click();
  await page.getByText('任务已完成').waitFor(patiently);
});

it('goes on after a restart in the middle of a tree, and makes no file twice', async () => {
  // Spreads 400 files over eight folders: index 13 gives `Tree/5/13.txt`. Each file holds its own
  // name, so mixed-up contents would show in the comparison.
  const names = Array.from({ length: 400 }, (_, index) => `Tree/${index % 8}/${index}.txt`);
  const home = localFiles(Object.fromEntries(names.map((name) => [name, name])));
  const drive = await openDrive();
  await dropPaths(drive.page, [join(home, 'Tree')]);
  const count = () => Object.keys(inCloud(drive)).length;
  // Looks every 10 ms, so that the restart comes soon after the 20th entry, with most of the 400
  // files still to go.
  await expect.poll(count, { ...patiently, interval: 10 }).toBeGreaterThan(20);
  const { page } = await drive.restart();
  await page.getByText('任务列表').click();
  // The tree is a single task, so one is the full count.
  await page.getByText('已完成 1').waitFor(patiently);
  expect(inCloud(drive)).toEqual(localTree(home));
});

it('leaves nothing of what was cancelled while its content was on its way', async () => {
  const names = Array.from({ length: 40 }, (_, index) => `Tree/${index}.txt`);
  const home = localFiles(Object.fromEntries([...names, 'later.txt'].map((name) => [name, name])));
  const faults = new Faults();
  // Requests for contents wait until `arrive` is called, which keeps the files on their way while
  // the test cancels them.
  const arrive = faults.hold('/contents');
  const drive = await openDrive({ intercept: faults.intercept });
  const { page } = drive;
  await dropPaths(page, [join(home, 'Tree')]);
  await expect.poll(() => inCloud(drive), patiently).toEqual({ Tree: 'folder' });
  await openTransferList(page);
  await page.getByText('取消全部').click();
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click();
  await page.getByText('当前没有任务记录').waitFor(patiently);
  arrive();
  await goTo(page, '全部');
  // A file sent after the release serves as a mark: once it is in the drive, the test looks for
  // remains of the cancelled tree.
  await dropPaths(page, [join(home, 'later.txt')]);
  const later = { 'later.txt': localTree(home)['later.txt'] };
  await expect.poll(() => inCloud(drive), patiently).toMatchObject(later);
  // `toMatchObject` above tolerates more entries; this comparison doesn't.
  expect(inCloud(drive)).toEqual({ Tree: 'folder', ...later });
});

it('asks about names that are taken: merges, replaces, skips, or stops altogether', async () => {
  const home = localFiles({ 'Work/a.txt': 'new a', 'Work/b.txt': 'new b', 'c.txt': 'new text' });
  const drive = await openDrive({
    async fill({ user, service }) {
      const work = { pdir_key: user.mainFolder, dir_name: 'Work' };
      const { dir_key } = await user.command('DiskDirCreate', work);
      for (const name of ['a.txt', 'b.txt']) service.addFile(dir_key!, name, Buffer.from('old'));
      service.addFile(user.mainFolder, 'c.txt', Buffer.from('old'));
    },
  });
  const { page } = drive;
  const before = inCloud(drive);
  const press = (name: string) => page.getByRole('dialog').getByRole('button', { name }).click();
  // Drops onto a file, not a folder, so the things go into the folder on screen.
  const drop = (name: string) => dropPaths(page, [join(home, name)], itemNamed(page, 'c.txt'));

  await drop('Work');
  await press('合并');
  // Answers for the first name only. Since the whole upload is stopped below, this replacement
  // must not take effect either, as the last comparison shows.
  await press('替换');
  await page.getByLabel('应用到全部').check();
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('关闭');
  // Declining to stop leads back to the question, with the tick still set.
  await press('取消');
  expect(await page.getByLabel('应用到全部').isChecked()).toBe(true);
  await press('关闭');
  await press('确定');

  await drop('Work');
  await press('合并');
  // With the tick, one answer covers both names in the folder.
  await page.getByLabel('应用到全部').check();
  await press('跳过');

  await drop('c.txt');
  await page.getByRole('dialog', { name: '同名文件' }).waitFor();
  // Meant for something else: the question came after a wait.
  await page.keyboard.press('Enter');
  await press('替换');
  // "new text" has 8 bytes and the old content 3, so the size on screen tells that the new file
  // has come.
  await itemNamed(page, 'c.txt')
    .getByText(/^8\s?B$/)
    .waitFor();
  expect(inCloud(drive)).toEqual({ ...before, 'c.txt': localTree(home)['c.txt'] });
});

it('uploads into the folder under the pointer, and hands its own items to the move', async () => {
  const home = localFiles({ 'a.txt': 'a', 'Tree/b.txt': 'b' });
  const drive = await openDrive({
    async fill({ user, service }) {
      await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'Work' });
      service.addFile(user.mainFolder, 'letter.docx');
    },
  });
  const { page } = drive;
  await dropPaths(page, [join(home, 'a.txt'), join(home, 'Tree')], itemNamed(page, 'Work'));
  // The number counts the two things that were dropped, not the files within them.
  await page.getByText('开始上传 Tree等 2个文件(夹)').waitFor();
  await expect
    .poll(() => Object.keys(inCloud(drive)).sort(), patiently)
    .toEqual(['Work', 'Work/Tree', 'Work/Tree/b.txt', 'Work/a.txt', 'letter.docx']);

  await page.getByTitle('letter.docx', { exact: true }).hover();
  await page.mouse.down();
  await page.getByTitle('Work', { exact: true }).hover();
  // A second movement inside the same item, so that the page sees the pointer move over it and not
  // just arrive.
  await page.getByTitle('Work', { exact: true }).hover({ position: { x: 2, y: 2 } });
  await expect.poll(() => itemNamed(page, 'Work').getAttribute('class')).toContain('dragin');
  await page.mouse.up();
  await page.getByText(/该功能暂未开放|移动成功/).waitFor();
});

it('asks once where the paths of the file manager go, which came before the window', async () => {
  const home = localFiles({ 'a.txt': 'a', 'Tree/b.txt': 'b' });
  const desktop = await desktopForTest();
  // `gone.txt` is not among the files written above; the others have to be uploaded all the same.
  const paths = ['a.txt', 'gone.txt', 'Tree'].map((name) => join(home, name));
  const client = await desktop.start({ args: ['menushell', paths.join(';')] });
  const page = await client.window('app');
  const dialog = page.getByRole('dialog', { name: '上传到' });
  await dialog.getByRole('button', { name: '新建文件夹' }).click();
  await dialog.getByRole('textbox').fill('Inbox');
  await page.keyboard.press('Enter');
  // The field goes away once the folder has its name; only then is its entry chosen in the tree.
  await dialog.getByRole('textbox').waitFor({ state: 'detached' });
  await dialog.getByRole('treeitem', { name: 'Inbox' }).click();
  await dialog.getByRole('button', { name: '开始上传' }).click();
  await expect
    .poll(() => inCloud(desktop), patiently)
    .toEqual({ Inbox: 'folder', ...localTree(home, 'Inbox/') });
  // Both things went into the chosen folder, and nothing was put beside it.
  expect(await namesOnScreen(page)).toEqual(['Inbox']);
});
