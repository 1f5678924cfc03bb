/*
 * Drops files on the window in awkward moments and places, and then compares the cloud with what
 * lies on the disk. Some tests leave the view, quit or crash the client right after the drop;
 * others drop where no folder is open, into a group, or choose files for a safebox that locks
 * meanwhile. Most of them write the files first and finish by polling the cloud, because uploads
 * go on after the action that started them.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import { createSafebox } from '@service/safebox/testing';
import {
  button,
  chooseFiles,
  cloudTree,
  crash,
  dropPaths,
  fillDrive,
  goTo,
  inCloud,
  itemNamed,
  loadNothingLater,
  localTree,
  openDrive,
  openTransferList,
  writeTree,
} from './harness';
import { enterPassword, passwordField } from './harness/safebox';
import { dispatchInPage } from './harness/storeInPage';

/** The page learns where files lie only when the client is told to quit. */
const holdPaths = (page: Page) =>
  page.evaluate(`{
    const desktop = remoteRequire('desktop');
    const { filePaths } = desktop;
    const quit = new Promise((resolve) => desktop.on('zv:saveWork', resolve));
    desktop.filePaths = (files) => quit.then(() => filePaths(files));
  }`);

// Each row holds the words to wait for, an optional preparation of the page and the way the client
// ends. In the first the upload has been announced before the crash; in the second the paths are
// held back until the client is told to quit, so the files are known by name alone until then.
it.each<[string, string, typeof holdPaths | undefined, typeof crash]>([
  ['a crash once they are announced', '开始上传 0.txt等 20个文件(夹)', undefined, crash],
  ['a quit that comes first', '0.txt等 20个文件(夹)', holdPaths, (drive) => drive.restart()],
])('loses no dropped file to another view and %s', async (_end, words, prepare, end) => {
  const faults = new Faults();
  const drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'Work/': '' }),
  });
  const { page, home } = drive;
  const names = Array.from({ length: 20 }, (_, index) => `loose/${index}.txt`);
  writeTree(home, Object.fromEntries(names.map((name) => [name, name])));
  // Names are compared before there is any task.
  const letList = faults.hold('DiskDirBatchList');
  await prepare?.(page);
  const paths = names.map((name) => join(home, name));
  // Drops onto the folder Work and leaves that view at once, so the upload cannot depend on the
  // view staying open.
  const drop = async () => {
    await dropPaths(page, paths, itemNamed(page, 'Work'));
    await goTo(page, '文档');
    await openTransferList(page);
  };
  // The wait starts before the drop, since the words might be gone again by the time the drop and
  // the change of view are done.
  await Promise.all([page.getByText(words).first().waitFor(), drop()]);

  const again = await end(drive);
  // The folder lists are let go only after the restart, so the first client never gets its names
  // compared and the next one has to carry on with all 20 files.
  letList();
  await openTransferList(again.page);
  await again.page.getByText('全部任务 20').waitFor();
  // The second argument puts Work/ before the local names, to match where the files were dropped.
  const expected = { Work: 'folder', ...localTree(join(home, 'loose'), 'Work/') };
  await expect.poll(() => inCloud(drive)).toEqual(expected);
});

it('loses no file to a quit in the first moments', async () => {
  const drive = await openDrive();
  const { page, home } = drive;
  writeTree(home, { 'a.txt': 'a' });
  await loadNothingLater(page);
  await dropPaths(page, [join(home, 'a.txt')]);
  // Nothing is awaited between the drop and the restart, so the file has to survive on what the
  // client does while it quits.
  await drive.restart();
  await expect.poll(() => inCloud(drive)).toEqual({ 'a.txt': localTree(home)['a.txt'] });
});

it('takes a drop of the first moments at once, so that a crash loses none', async () => {
  const drive = await openDrive();
  const { page, home } = drive;
  writeTree(home, { 'a.txt': 'a' });
  await loadNothingLater(page);
  await dropPaths(page, [join(home, 'a.txt')]);
  await expect.poll(() => inCloud(drive)).toEqual({ 'a.txt': localTree(home)['a.txt'] });
});

it('takes a drop of so many files that the browser tells of none', async () => {
  const drive = await openDrive({ fill: (desktop) => fillDrive(desktop, { 'Work/': '' }) });
  const { page, home } = drive;
  writeTree(home, { 'a.txt': 'a', 'Tree/b.txt': 'b' });
  const paths = JSON.stringify(['a.txt', 'Tree'].map((name) => join(home, name)));
  // The page gets a bridge that inherits everything from the real one except the clipboard, which
  // now names the two paths. The drop that follows carries no files, so those paths are the one
  // way to learn what was dropped.
  await page.evaluate(`{
    const clipboard = { value: { draggedFiles: async () => ${paths} } };
    window.ZyvoJSBridge = Object.create(ZyvoJSBridge, { clipboard });
  }`);
  await dropPaths(page, [], itemNamed(page, 'Work'));
  await goTo(page, '文档');
  await expect
    .poll(() => Object.keys(inCloud(drive)).sort())
    .toEqual(['Work', 'Work/Tree', 'Work/Tree/b.txt', 'Work/a.txt']);
});

it('asks where to put what has no folder, one question at a time', async () => {
  const drive = await openDrive();
  const { page, home } = drive;
  writeTree(home, { 'a.txt': 'a', 'Tree/b.txt': 'b', 'hollow/': '' });
  const pathOf = (name: string) => join(home, name);
  const question = page.getByRole('dialog', { name: '上传到' });
  for (const library of ['文档', '视频', '音乐', '照片', '图片']) {
    // The question of the previous round is still open and has to be answered before the next
    // library is visited. The one from the last round stays open on purpose for the steps after
    // the loop.
    if (await question.count()) await button(question, '取消').click();
    await goTo(page, library);
    await dropPaths(page, [pathOf('a.txt')]);
    await question.getByText('a.txt', { exact: true }).waitFor();
  }
  const args = ['menushell', ['Tree', 'hollow', 'gone.txt'].map(pathOf).join(';')];
  // A second client is started with three paths and ends by itself, while the running window
  // reports on them: gone.txt does not exist, and hollow has nothing in it.
  await (
    await drive.start({ args })
  ).ended;
  await page.getByText(/gone\.txt.*未上传/).waitFor();
  await page.getByText('选择上传的文件夹为空').waitFor();
  // The question about a.txt is still the only one; the one about the new paths waits until it is
  // answered.
  expect(await question.count()).toBe(1);
  await button(question, '开始上传').click();
  await question.getByText('Tree等 2个文件(夹)').waitFor();
  await button(question, '开始上传').click();
  // The question counted hollow as one of two folders, but being empty it does not appear in the
  // cloud.
  await expect
    .poll(() => inCloud(drive))
    .toEqual({
      'a.txt': localTree(home)['a.txt'],
      Tree: 'folder',
      ...localTree(pathOf('Tree'), 'Tree/'),
    });
});

it('puts nothing of a group into the list of groups', async () => {
  const drive = await openDrive({ fill: ({ service, user }) => addGroup(service, 'Trip', user) });
  const { page, home } = drive;
  writeTree(home, { 'a.txt': 'a', 'b.txt': 'b' });
  await goTo(page, '共享组');
  await button(page, 'Trip').click();
  const entry = page
    .getByRole('navigation', { name: '导航' })
    .getByRole('button', { name: '共享组' });
  // A drop on the entry that leads to the list of groups must start nothing. The next one goes
  // into the open group, so the transfer list ends up with one task, for b.txt.
  await dropPaths(page, [join(home, 'a.txt')], entry);
  await dropPaths(page, [join(home, 'b.txt')]);
  await itemNamed(page, 'b.txt').waitFor();
  await openTransferList(page);
  await page.getByText('全部任务 1').waitFor();
});

it('puts chosen files into the safebox where the dialog was opened, also when that has locked', async () => {
  let safebox = '';
  const drive = await openDrive({
    async fill({ user }) {
      safebox = (await createSafebox(user, 'open1')).top;
    },
  });
  const { page, service, home } = drive;
  writeTree(home, { 'hushed.txt': 'a' });
  await goTo(page, '保险箱');
  await enterPassword(page, 'open1');
  // The callback locks the safebox and waits for the password field, so the choice has to keep the
  // folder in which the dialog was opened.
  await chooseFiles(drive, '文件', ['hushed.txt'], async () => {
    await dispatchInPage(page, 'safebox/close', {});
    await passwordField(page).waitFor();
  });
  await expect
    .poll(() => cloudTree(service, safebox))
    .toEqual({ 'hushed.txt': localTree(home)['hushed.txt'] });
  // The main folder stays empty, so the file was not put there instead.
  expect(inCloud(drive)).toEqual({});
});
