/*
 * Takes downloads through what can go wrong on the user's machine: a file that cannot be written,
 * a target folder that does not exist, a file that is already on its way, and one that has gone
 * from the disk. The first test limits the file size of the running client and then restarts it.
 * The second is one long sequence in which the tasks add up, so the count near its end depends on
 * each answer given before.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import { Faults } from '@service/faults';
import {
  askForDownload,
  button,
  cloudTree,
  downloadItem,
  fillDrive,
  localTree,
  openDrive,
  openTransferList,
  taskRow,
} from './harness';

it('says nothing is done that a full disk refused, and goes on when there is room', async () => {
  const contents = {
    'Work/fits.txt': 'fits',
    'Work/small.dat': randomBytes(900_000),
    'Work/deep/large.dat': randomBytes(5_000_000),
  };
  const drive = await openDrive({ fill: (desktop) => fillDrive(desktop, contents) });
  const downloads = join(drive.home, 'Downloads');
  const accept = await askForDownload(drive.page, 'Work');
  // Sets the soft limit on file size for the running process to 500,000 bytes. The 4 bytes of
  // fits.txt pass, while small.dat with 900,000 and large.dat with 5,000,000 fail, hence two
  // failed files. It has to be in place before the download is accepted.
  execFileSync('prlimit', [`--pid=${drive.client.process.pid}`, '--fsize=500000:']);
  await accept.click();
  await openTransferList(drive.page);
  await taskRow(drive.page, 'Work').getByText('2个文件 下载失败').waitFor();
  await button(drive.page, 'Work').click();
  await taskRow(drive.page, 'small.dat').getByText('[30302]文件写入失败，请检查文件路径').waitFor();
  const arrived = Object.keys(localTree(downloads)).filter((path) => !/\.zv/.test(path));
  expect(arrived.sort()).toEqual(['Work', 'Work/deep', 'Work/fits.txt']);

  // The limit belonged to the old process, so the new client can write the large files.
  const { page } = await drive.restart();
  await openTransferList(page);
  await button(page, '重试失败项').click();
  await button(page, '已完成 1').waitFor();
  expect(localTree(downloads)).toEqual(cloudTree(drive.service, drive.user.mainFolder));
});

it('asks about a missing folder and a file that is on its way, and shows where a file went', async () => {
  const faults = new Faults();
  // Its folder comes first in the client's PATH, so its dbus-send is found before the real one.
  const fileManager = standInFileManager();
  const { page, home } = await openDrive({
    intercept: faults.intercept,
    environment: { PATH: fileManager.folder + delimiter + process.env.PATH },
    fill: (desktop) => fillDrive(desktop, { 'plan.txt': 'plan', 'odd.txt': 'odd' }),
  });
  const downloads = join(home, 'Chosen');
  // Waits until the question has gone, so that the next call cannot take the old one for its own.
  const answer = async (question: string, name: string) => {
    const notice = page
      .getByRole('dialog')
      .or(page.getByRole('alertdialog'))
      .filter({ hasText: question });
    await notice.getByRole('button', { name, exact: true }).click();
    await notice.waitFor({ state: 'hidden' });
  };

  // The folder that the client itself proposes needs no question; one that the user once chose does.
  rmSync(join(home, 'Downloads'), { recursive: true });
  await downloadItem(page, 'odd.txt');
  await expect.poll(() => existsSync(join(home, 'Downloads/odd.txt'))).toBe(true);
  await page.evaluate(
    (path) => window.ZyvoJSBridge.preferences.setDefaultDownloadPath(path),
    downloads,
  );
  await downloadItem(page, 'odd.txt');
  await answer('目标路径不存在，将自动创建目录', '取消');
  // Declining the question must not leave the folder behind.
  expect(existsSync(downloads)).toBe(false);
  // With its transfers cut, plan.txt stays unfinished, and so asking for it again raises the
  // question about a file already in the list.
  faults.plan('/download', { kind: 'cut' }, 1_000_000);
  await downloadItem(page, 'plan.txt');
  await answer('目标路径不存在，将自动创建目录', '确定');
  await expect.poll(() => existsSync(downloads)).toBe(true);
  // Skipping adds no task, while downloading again adds a second one, which ends up as
  // plan(1).txt.
  for (const choice of ['跳过', '重新下载']) {
    await downloadItem(page, 'plan.txt');
    await answer('文件“plan.txt”已在下载列表', choice);
  }
  faults.clear();
  await expect.poll(() => Object.keys(localTree(downloads))).toEqual(['plan(1).txt', 'plan.txt']);
  faults.plan('DiskFileBatchDownload', { kind: 'refuse', code: 2002021 });
  await downloadItem(page, 'odd.txt');
  await openTransferList(page);
  // Four tasks: odd.txt from the start, plan.txt, plan(1).txt and the refused odd.txt. The
  // cancelled and the skipped download do not count.
  await button(page, '全部任务 4').waitFor();

  await taskRow(page, 'plan(1).txt').getByText(downloads).click();
  await expect
    .poll(fileManager.heard)
    .toContain(pathToFileURL(join(downloads, 'plan(1).txt')).href);
  // With the file gone, a click on its folder has to bring up a message instead.
  rmSync(join(downloads, 'plan.txt'));
  await taskRow(page, 'plan.txt').getByText(downloads).click();
  await page.getByText('目标文件已被移动或删除。').waitFor();
  await button(page, '请点击反馈联系我们').click();
  await page.getByRole('dialog').locator('iframe').waitFor();
});

/** Notes what the desktop's file manager is asked to show. */
function standInFileManager() {
  const folder = mkdtempSync(join(tmpdir(), 'file-manager-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const notes = join(folder, 'notes');
  // Created empty so that the notes can be read before the file manager has been asked for
  // anything.
  writeFileSync(notes, '');
  // A script in place of the real program that appends its arguments to the notes; the mode makes
  // it executable.
  writeFileSync(join(folder, 'dbus-send'), `#!/bin/sh\necho "$@" >> '${notes}'\n`, { mode: 0o755 });
  return { folder, heard: () => readFileSync(notes, 'utf8') };
}
