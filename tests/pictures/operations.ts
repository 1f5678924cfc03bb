/*
 * Walks through one folder of a seeded drive and photographs moving, a blocked preview, details,
 * dragging and deleting. The steps run on a single page, and each closes its dialog or ends its
 * drag before the next begins. Deleting comes late because it removes the items the earlier steps
 * need.
 */
import type { Page } from 'playwright-core';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { chooseFromMenu, itemNamed } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

const faults = new Faults();
const program = `${longNames.folder}.bin`;

/** Moving, deleting and the details of items. */
export async function takeOperations(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  try {
    const { mainFolder } = await desktop.service.signInUser('lin');
    // Added before the client starts and to the main folder, not to "工作", so it survives the
    // deletion and is there for the last picture.
    desktop.service.addFile(mainFolder, program, 48_000_000);
    const client = await desktop.start({ account: 'lin' });
    await walk(await client.window('app'), take);
  } finally {
    await desktop.remove();
  }
}

async function walk(page: Page, take: Camera): Promise<void> {
  const dialog = page.getByRole('dialog');
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  await page.getByText('工作', { exact: true }).click();

  await chooseFromMenu(page, '项目资料', '移动到');
  // The folder already lies in "工作", so choosing that as the target shows the refusal.
  await dialog.getByRole('treeitem', { name: '工作' }).click();
  await dialog.getByRole('treeitem', { name: '项目资料' }).waitFor();
  await take(page, 'move-refused');
  await press('新建文件夹');
  await take(page, 'move-new-folder');
  await dialog.getByRole('textbox').fill('');
  await press('取消');

  // Refusing the download with this code makes the preview offer an appeal instead of the
  // document.
  faults.plan('DiskFileDocDownloadAbs', { kind: 'refuse', code: resultCodes.contentBlocked });
  await chooseFromMenu(page, '合同扫描件.pdf', '预览');
  await dialog.getByText('申诉').waitFor();
  await take(page, 'appeal');
  await press('关闭弹窗');

  await chooseFromMenu(page, '项目资料', '详细信息');
  await dialog.getByText(/个文件,/).waitFor();
  await take(page, 'details-folder');
  await press('关闭弹窗');
  // With everything selected, the menu of one item speaks for the whole selection, so the same
  // command now gives the details of several items.
  await page.keyboard.press('Control+a');
  await chooseFromMenu(page, '项目资料', '详细信息');
  await take(page, 'details-mixed');
  await press('关闭弹窗');

  await itemNamed(page, '项目资料').getByTitle('项目资料').hover();
  await page.mouse.down();
  const top = page.getByRole('navigation', { name: '路径' }).getByText('全部');
  // Two hovers a few pixels apart give the drag more than one movement over the target while the
  // button is down.
  for (const x of [4, 8]) await top.hover({ position: { x, y: 8 } });
  await take(page, 'drop-on-path');
  // Leaves the path before the button is released; otherwise the folder would be dropped into the
  // top folder.
  await page.mouse.move(700, 10, { steps: 2 });
  await page.mouse.up();

  await chooseFromMenu(page, '项目资料', '删除');
  await take(page, 'delete-question');
  // The planned delay of nothing lets the first request through and the hold catches the next. The
  // progress therefore stands still at 10 until letDelete is called.
  faults.plan('DiskDirFileBatchDelete', { kind: 'delay', milliseconds: 0 });
  const letDelete = faults.hold('DiskDirFileBatchDelete');
  await press('确定');
  await page.getByText('正在删除 10/').waitFor();
  await take(page, 'delete-progress');
  letDelete();

  await top.click();
  await itemNamed(page, program).getByTitle(program).dblclick();
  await dialog.getByText('此文件类型无法预览').waitFor();
  await take(page, 'file-notice');
}
