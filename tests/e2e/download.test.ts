/*
 * Downloads files from a filled drive and compares the Downloads folder with the cloud, first
 * undisturbed and then with transfers that are cut or refused. Both tests end one client and look
 * at the task list in the next, so they check what was recorded as well as what was saved. In the
 * second test the faults have to stay in force until the old client is gone, and are lifted before
 * the tasks are expected to finish.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import {
  accessibilityFaults,
  askForDownload,
  button,
  crash,
  downloadItem,
  fillDrive,
  inCloud,
  localTree,
  openDrive,
  openTransferList,
  recordedStates,
  taskRow,
  type TestDesktop,
} from './harness';

const patiently = { timeout: 90_000, interval: 300 };
/**
 * High enough that the planned cuts do not run out during the test; they end when the faults are
 * cleared.
 */
const forEver = 1_000_000;

const downloads = ({ home }: TestDesktop) => join(home, 'Downloads');

async function choose(page: Page, name: string, entry: string): Promise<void> {
  await taskRow(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
}

it('downloads a file and a tree, and lists them as done also after a restart', async () => {
  const drive = await openDrive({
    fill: (desktop) =>
      fillDrive(desktop, {
        'film.mp4': randomBytes(3_500_000),
        'Work/empty.txt': '',
        'Work/nothing here/': '',
        'Work/Work/plan.txt': 'plan',
      }),
  });
  const accept = await askForDownload(drive.page, 'film.mp4');
  expect(await accessibilityFaults(drive.page)).toEqual([]);
  await accept.click();
  await downloadItem(drive.page, 'Work');
  await openTransferList(drive.page);
  await button(drive.page, '已完成 2').waitFor(patiently);
  // The comparison covers the empty file and the empty folder too, not just the files with
  // contents.
  expect(localTree(downloads(drive))).toEqual(inCloud(drive));

  const { page } = await drive.restart();
  await openTransferList(page);
  await page.getByText('任务已完成').waitFor();
  expect(await taskRow(page, 'film.mp4').innerText()).toContain(downloads(drive));
  expect(await accessibilityFaults(page)).toEqual([]);
  await button(page, '清空已完成').click();
  await page.getByText('当前没有任务记录').waitFor();
  // Clearing the records of finished tasks must leave the downloaded files where they are.
  expect(localTree(downloads(drive))).toEqual(inCloud(drive));
});

it('keeps through a crash what was paused, failed and cancelled', async () => {
  const faults = new Faults();
  const names = ['paused.zip', 'cancelled.pdf', 'failed.docx', 'running.mp4'];
  let drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) =>
      fillDrive(desktop, Object.fromEntries(names.map((name) => [name, randomBytes(2_000_000)]))),
  });
  let { page } = drive;
  faults.plan('/download', { kind: 'cut' }, forEver);
  faults.plan('DiskFileBatchDownload', { kind: 'refuse', code: 1020 });
  // The order matters: the one refusal hits the first request, so failed.docx has to come first.
  // The other three get past it and then run into the cut transfers.
  for (const name of ['failed.docx', 'paused.zip', 'cancelled.pdf', 'running.mp4']) {
    await downloadItem(page, name);
  }
  await openTransferList(page);
  // Waiting for the retry makes sure that the transfer has begun and been cut before the task is
  // paused.
  await taskRow(page, 'paused.zip').getByText('正在重试').waitFor();
  await choose(page, 'paused.zip', '暂停');
  await taskRow(page, 'cancelled.pdf').getByText('正在重试').waitFor();
  await choose(page, 'cancelled.pdf', '取消任务');
  await taskRow(page, 'running.mp4').getByText('正在重试').waitFor();
  // The cancelled task is missing here, as cancelling removes its record.
  await expect
    .poll(() => recordedStates(page))
    .toEqual({ 'failed.docx': 'error', 'paused.zip': 'pause', 'running.mp4': 'process' });

  // The crash is started but not yet awaited. Clearing the faults before the old client has ended
  // could let it finish running.mp4 itself, and the test would no longer show that the next client
  // takes the task up.
  const restarted = crash(drive);
  await drive.client.ended;
  faults.clear();
  ({ page } = drive = await restarted);
  await openTransferList(page);
  await button(page, '已完成 1').waitFor(patiently);
  await button(page, '全部任务 3').waitFor();
  await taskRow(page, 'paused.zip').getByText('已暂停').waitFor();
  await taskRow(page, 'failed.docx').getByText('下载错误 [1020]').waitFor();
  // Names with .zv in them are left out; apart from those, the paused and the failed task must
  // have put nothing into the folder.
  expect(readdirSync(downloads(drive)).filter((name) => !/\.zv/.test(name))).toEqual([
    'running.mp4',
  ]);

  // Starts the paused and the failed task again, which with running.mp4 makes three finished.
  await button(page, '开始全部').click();
  await button(page, '已完成 3').waitFor(patiently);
  const others = inCloud(drive);
  delete others['cancelled.pdf'];
  expect(localTree(downloads(drive))).toEqual(others);
});
