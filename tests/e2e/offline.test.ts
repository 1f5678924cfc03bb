/*
 * Drives offline downloads, where the service and not the client fetches a web link or the files
 * of a torrent into the drive. Local web hosts stand for the outside world, and only those named
 * in outsideHosts count as such. The first test halts a download halfway, restarts the service and
 * expects the rest to come; the second provokes three failures, then retries one and clears the
 * others.
 */
import { hash, randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { startTestService } from '@service/testing';
import { torrentOf } from '../samples/torrents';
import { startWebHost } from '../samples/webHost';
import {
  accessibilityFaults,
  cloudTree,
  freePort,
  itemNamed,
  openDrive,
  openTransferList,
  pickFiles,
  taskRow,
} from './harness';

/** The client asks for news every ten seconds. */
const patiently = { timeout: 90_000 };

const files = {
  'report.bin': randomBytes(400_000),
  '课程/一.mp4': randomBytes(300_000),
  '课程/二.mp4': randomBytes(50_000),
};

async function openOfflineBox(page: Page): Promise<void> {
  await page.getByRole('button', { name: '新建' }).click();
  await page.getByRole('menuitem', { name: '离线下载' }).click();
  await page.getByRole('dialog', { name: '离线下载' }).waitFor();
}

async function addLink(page: Page, link: string): Promise<void> {
  await openOfflineBox(page);
  await page.getByRole('tab', { name: '链接下载' }).click();
  // Nothing is clicked before typing, so the link field must have the focus once the tab is open.
  await page.keyboard.type(link);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

it('brings a web link and a chosen file of a torrent into the drive, also when the service restarts', async () => {
  const web = await startWebHost(files);
  onTestFinished(() => web.close());
  web.pauses = true;
  // Nobody else may take the port while the service restarts.
  const { page, client, home, service, user } = await openDrive({
    port: await freePort(),
    outsideHosts: [web.name],
  });

  await openOfflineBox(page);
  expect(await accessibilityFaults(page)).toEqual([]);
  const lessons = { '一.mp4': files['课程/一.mp4'], '二.mp4': files['课程/二.mp4'] };
  const torrent = torrentOf('课程', lessons, { webSeeds: [`${web.address}/`] });
  writeFileSync(join(home, '课程.torrent'), torrent);
  await page.getByRole('button', { name: '选择本地BT文件' }).click();
  await pickFiles(client, ['课程.torrent']);
  // The click takes 二.mp4 out of the choice, so the box offers to save one file and only 一.mp4 may
  // arrive.
  await page.getByRole('checkbox', { name: '二.mp4' }).click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('button', { name: '修改' }).click();
  await page.getByText('全部', { exact: true }).last().waitFor();
  await page.getByRole('button', { name: '保存(1)' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  // The service gives a silent host up after a minute.
  await addLink(page, `${web.address}/report.bin`);
  await openTransferList(page);
  // Half of the 400,000 bytes: 200,000 / 1024 is 195.31 and 400,000 / 1024 is 390.63. The task is
  // thus surely unfinished when the service closes.
  await taskRow(page, 'report.bin').getByText('195.31 KB / 390.63 KB').waitFor(patiently);
  const { port, dataFolder } = service;
  await service.close();
  web.pauses = false;
  // The same port lets the client find the service again, and the same data folder brings back its
  // tasks.
  const restarted = await startTestService({ port, dataFolder, outsideHosts: [web.name] });
  onTestFinished(() => restarted.close());
  await taskRow(page, 'report.bin').getByText('离线下载到').waitFor(patiently);
  await taskRow(page, '课程').getByText('离线下载到').waitFor(patiently);
  expect(cloudTree(restarted, user.mainFolder)).toEqual({
    离线下载: 'folder',
    课程: 'folder',
    '离线下载/report.bin': hash('sha1', files['report.bin']),
    '课程/一.mp4': hash('sha1', files['课程/一.mp4']),
  });

  await taskRow(page, '课程').getByRole('button', { name: 'Zyvo/课程' }).click();
  await itemNamed(page, '一.mp4').waitFor();
});

it('says in the list why nothing came, and forgets what the user clears', async () => {
  const [web, inner] = [await startWebHost(files), await startWebHost(files)];
  onTestFinished(() => [web, inner].forEach((host) => host.close()));
  // Only the first host counts as outside, so the address of the second is refused as one of the
  // inner network.
  const { page, service, restart } = await openDrive({ outsideHosts: [web.name] });
  // 100,000 bytes are too few for the 400,000 of report.bin; the 1,000,000 set later let the retry
  // succeed.
  service.store.database.prepare('UPDATE accounts SET total_space = 100000').run();
  await addLink(page, `${web.address}/gone.zip`);
  await addLink(page, `${inner.address}/secret.txt`);
  await addLink(page, `${web.address}/report.bin`);
  await openTransferList(page);
  const row = (name: string) => taskRow(page, name);
  await row('gone.zip').getByText('链接无法访问或已失效（404）').waitFor(patiently);
  await row('secret.txt').getByText('不能下载内部网络中的地址').waitFor(patiently);
  await row('report.bin').getByText('空间不足').waitFor(patiently);
  // The refusal has to come before any connection: the inner host must not have seen a single
  // request.
  expect(inner.requests).toEqual([]);

  service.store.database.prepare('UPDATE accounts SET total_space = 1000000').run();
  await row('report.bin').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '重试' }).click();
  await row('report.bin').getByText('离线下载到').waitFor(patiently);
  await page.getByRole('button', { name: '清空失败项' }).click();
  await row('gone.zip').waitFor({ state: 'detached' });
  const { page: anew } = await restart();
  await openTransferList(anew);
  await taskRow(anew, 'report.bin').waitFor();
  // count() does not wait, so the list must first have shown report.bin; otherwise a list not yet
  // filled would pass.
  expect(await anew.getByRole('listitem').filter({ hasText: 'gone.zip' }).count()).toBe(0);
});
