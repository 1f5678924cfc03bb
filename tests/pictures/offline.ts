/*
 * Photographs downloads that the service makes itself, from a torrent and from links, against a
 * small web host started here. The dialogs come first and start a link and a torrent; two more
 * links are then sent as commands, and the transfer list shows the results. The host starts before
 * the desktop, which has to be told its name, and closes after it.
 */
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { openTransferList, pickFiles, taskRow } from '../e2e/harness';
import { torrentOf } from '../samples/torrents';
import { startWebHost } from '../samples/webHost';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

/**
 * The six entries under "公开课/" become the torrent, which is where the 6 on the save button comes
 * from. The other two are fetched by link.
 */
const files = {
  '公开课/第一讲 绪论.mp4': randomBytes(900_000),
  [`公开课/${longNames.folder}.mp4`]: randomBytes(700_000),
  '公开课/讲义/课后习题.pdf': randomBytes(200_000),
  '公开课/讲义/公式表.docx': randomBytes(30_000),
  '公开课/字幕.txt': randomBytes(2000),
  '公开课/封面.jpg': randomBytes(90_000),
  '年度报告.pdf': randomBytes(60_000),
  [longNames.archive]: randomBytes(3_000_000),
};

/** What the service fetches: the dialogs, and its rows in the transfer list. */
export async function takeOffline(take: Camera): Promise<void> {
  const web = await startWebHost(files);
  const desktop = await startSampleDesktop({ outsideHosts: [web.name] });
  web.pauses = true;
  try {
    const client = await desktop.start();
    const page = await client.window('app');
    await openBox(page);
    await take(page, 'offline-torrent');
    await page.getByRole('tab', { name: '链接下载' }).click();
    await take(page, 'offline-link-empty');
    await page.getByLabel('下载链接').fill(`${web.address}/年度报告.pdf`);
    await take(page, 'offline-link');
    await page.getByRole('button', { name: '下一步' }).click();
    // The closed dialog must be gone before the box is opened again, or openBox could take the old
    // one for the new.
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await openBox(page);
    const course = Object.entries(files).filter(([path]) => path.startsWith('公开课/'));
    // Cuts off "公开课/", four characters, so "公开课/讲义/公式表.docx" becomes "讲义/公式表.docx". The torrent
    // carries the folder as its own name, and a web seed ending in a slash gets name and path
    // appended, which leads back to the path the host knows.
    const contents = Object.fromEntries(course.map(([path, file]) => [path.slice(4), file]));
    const torrent = torrentOf('公开课', contents, { webSeeds: [`${web.address}/`] });
    // Lies in the desktop's home, where the file dialog is then asked for it by name.
    writeFileSync(join(desktop.home, '公开课.torrent'), torrent);
    await page.getByRole('button', { name: '选择本地BT文件' }).click();
    await pickFiles(client, ['公开课.torrent']);
    await chooseFiles(page, take);
    // The host has nothing called "不再提供.zip", so that task ends as the failed row.
    for (const path of [[longNames.archive], '不再提供.zip']) {
      await desktop.user.command('OdAddUrlTask', { url: `${web.address}/${path}` });
    }
    // The client did not add these tasks itself, so it is loaded afresh before its list is read.
    await page.reload();
    await openTransferList(page);
    // One row has to be finished and another failed before the picture, or it would depend on the
    // service's speed.
    await taskRow(page, '年度报告').getByText('离线下载到').waitFor();
    await taskRow(page, '不再提供').getByText('下载错误').waitFor();
    await take(page, 'offline-tasks');
    await taskRow(page, '不再提供').click({ button: 'right' });
    await take(page, 'offline-failed-menu');
  } finally {
    await desktop.remove();
    web.close();
  }
}

async function openBox(page: Page): Promise<void> {
  await page.getByRole('button', { name: '新建' }).click();
  await page.getByRole('menuitem', { name: '离线下载' }).click();
  await page.getByRole('dialog', { name: '离线下载' }).waitFor();
}

async function chooseFiles(page: Page, take: Camera): Promise<void> {
  // The number on the button counts the ticked files: 6 at first, and 5 after the subtitles are
  // unticked below.
  await page.getByRole('button', { name: '保存(6)' }).waitFor();
  await take(page, 'offline-files');
  await page.getByRole('checkbox', { name: '字幕' }).click();
  await page.getByRole('button', { name: '修改', exact: true }).click();
  await take(page, 'offline-folder');
  await page.getByRole('button', { name: '保存(5)' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}
