/*
 * Fills a drive with files of chosen sizes, starts downloads in the client and pictures the
 * transfer list as they run, are paused and are cleared. The interceptor slows large downloads, so
 * tasks are still running when the pictures are taken, and passes every request on to the shared
 * `Faults`. `startDownloads` prepares the tasks that `walkList` then looks for by name, so the
 * names in both must agree.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { askForDownload, downloadItem, fillDrive, openTransferList, taskRow } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

const faults = new Faults();
const MEGABYTE = 1 << 20;

/** The transfer list in its states, and what a download asks. */
export async function takeTransfers(take: Camera): Promise<void> {
  const desktop = await startSampleDesktop({ intercept });
  try {
    // Sizes decide how long a task lives. The small files pass quickly, while those of 20, 60 and
    // 160 MiB are meant to be still under way in `walkList`. Names with slashes build the folder,
    // including one nested level.
    await fillDrive(desktop, {
      '发布会方案.pptx': randomBytes(600_000),
      '合同扫描件.pdf': randomBytes(800_000),
      [longNames.workbook]: randomBytes(40_000),
      '演示录屏.mp4': randomBytes(160 * MEGABYTE),
      [longNames.archive]: randomBytes(20 * MEGABYTE),
      '旅行照片/行程.docx': randomBytes(30_000),
      '旅行照片/海边.mov': randomBytes(60 * MEGABYTE),
      '旅行照片/第二天/日出.mov': randomBytes(60 * MEGABYTE),
    });
    const page = await (await desktop.start()).window('app');
    await openTransferList(page);
    await page.getByText('当前没有任务记录').waitFor();
    await take(page, 'transfers-empty');
    await page.getByRole('navigation').getByText('全部', { exact: true }).click();
    await startDownloads(page, take, join(desktop.home, 'Downloads'));
    await walkList(page, take);
  } finally {
    await desktop.remove();
  }
}

/** Large files come as over a slow line. */
function intercept(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  if (request.url?.startsWith('/download')) {
    // Kept before `response.write` is replaced; otherwise the replacement would call itself
    // without end.
    const write = response.write.bind(response);
    // Data goes out at once, but the callback is delayed: by 3 seconds for a part of 1,048,576
    // bytes or more, and not noticeably for one of 600,000. A sender that waits for the callback
    // before writing the next part is slowed down by this. The replacement expects calls with a
    // part and a callback, and nothing between them.
    response.write = ((part: Buffer, sent: () => void) =>
      write(part, () => setTimeout(sent, part.length < MEGABYTE ? 0 : 3000))) as never;
  }
  return faults.intercept(request, response);
}

async function startDownloads(page: Page, take: Camera, folder: string): Promise<void> {
  const proposeFolder = (path: string) =>
    page.evaluate(
      (chosen) => void window.ZyvoJSBridge.preferences.setDefaultDownloadPath(chosen),
      path,
    );
  // A folder that nothing here has created, which the dialog then has to deal with.
  await proposeFolder(`${folder}/已删除`);
  await downloadItem(page, '发布会方案.pptx');
  await take(page, 'dialog-download-new-folder');
  await page.getByRole('button', { name: '取消' }).click();
  await proposeFolder(folder);
  const accept = await askForDownload(page, '发布会方案.pptx');
  await take(page, 'dialog-download-to');
  // Removed while the dialog is already open, so accepting it means downloading into a folder that
  // no longer exists.
  rmSync(folder, { recursive: true });
  await accept.click();
  // Checks every 100 ms for the file and sets no limit of its own. Its arrival shows that the
  // folder was made again.
  while (!existsSync(join(folder, '发布会方案.pptx'))) await page.waitForTimeout(100);
  // Planned only after the first download has landed, so that both refusals fall on the downloads
  // started below.
  faults.plan('DiskFileBatchDownload', { kind: 'refuse', code: 1020 });
  faults.plan('DiskFileBatchDownload', { kind: 'refuse', code: 2002021 });
  // The archive is named twice on purpose: the second time, the client asks about the repeated
  // download, which is the dialog pictured next.
  for (const name of [
    '合同扫描件.pdf',
    longNames.workbook,
    '演示录屏.mp4',
    '旅行照片',
    longNames.archive,
    longNames.archive,
  ]) {
    await downloadItem(page, name);
  }
  await take(page, 'dialog-download-repeated');
  await page.getByRole('button', { name: '跳过' }).click();
}

async function walkList(page: Page, take: Camera): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await openTransferList(page);
  // The remaining time appears only on a running task, so this makes sure that the large file is
  // really being transferred.
  await taskRow(page, '演示录屏').getByText('剩余').waitFor();
  await page.getByText('开始下载').last().waitFor({ state: 'hidden' });
  await take(page, 'transfers');
  await button('旅行照片').click();
  await take(page, 'transfers-folder');
  await button('全部任务').click();
  await button('暂停全部').click();
  await page.getByText('项任务已暂停').waitFor();
  await taskRow(page, '合同扫描件').click({ button: 'right' });
  await take(page, 'transfers-paused');
  await page.keyboard.press('Escape');
  await button('更多').click();
  await page.getByRole('menuitem', { name: '清空已暂停' }).click();
  // The name includes the count and must match exactly, so this click waits until clearing the
  // paused tasks has brought the number to 0.
  await button('正在进行 0').click();
  await take(page, 'transfers-none-under-way');
}
