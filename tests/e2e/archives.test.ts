/*
 * Takes archives through the client from preview to unpacking, with a wrong and a right password,
 * contents that are refused or left out, a cancelled task, and a PDF turned into a Word file. One
 * desktop serves the whole run, so later steps find the files of earlier ones. An interceptor
 * beside the service notes addresses that weren't found and can hold back the answers about
 * progress.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { commandNumbers } from '@protocol';
import { forgedZip, packed } from '../samples/archives';
import { printedPdf, REPORT } from '../samples/pdfs';
import { accessibilityFaults, itemNamed, namedService, namesOnScreen, openDrive } from './harness';

const papers = { '资料/说明.txt': '你好', '资料/b.txt': 'b', '资料/c.txt': 'c', 'top.txt': 'top' };

async function choose(page: Page, item: string, entry: string): Promise<void> {
  await itemNamed(page, item).click({ button: 'right', position: { x: 400, y: 26 } });
  await page.getByRole('menuitem', { name: entry }).click();
}

it('looks into an archive, unpacks with a password, cancels, and converts a PDF', async () => {
  const report = await printedPdf(REPORT);
  // Already fulfilled, so queries pass at first. The interceptor reads the variable anew at each
  // query, so a promise put here later holds those that follow.
  let answersWait = Promise.resolve();
  const notFound: unknown[] = [];
  const intercept = async ({ url }: IncomingMessage, response: ServerResponse) => {
    response.once('finish', () => response.statusCode === 404 && notFound.push(url));
    if (url === `/command/${commandNumbers.FilePreviewCompressedFileProgressQuery}`)
      await answersWait;
    // The interceptor answers nothing itself; it just notes and delays.
    return false;
  };
  const { page, client, service, user } = await openDrive({
    ...(await namedService()),
    intercept,
    async fill({ service, user }) {
      const add = (name: string, content: Buffer) =>
        service.addFile(user.mainFolder, name, content);
      await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: '目标' });
      add('locked.7z', packed('7z', papers, '-psecret'));
      // The entry alone unpacks to 1 << 24 = 16,777,216 bytes of zeros, though the archive that
      // holds it is small.
      add('bomb.zip', forgedZip([{ name: 'zeros', content: Buffer.alloc(1 << 24), twins: 1000 }]));
      add(
        'evil.zip',
        forgedZip(['../out.txt', 'good.txt'].map((name) => ({ name, content: 'x' }))),
      );
      add('报告.pdf', report);
    },
  });
  page.setDefaultTimeout(60_000);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  // Without `exact` the name `解压` would also match the dialog `解压到`.
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true });

  await page.getByText('locked.7z').click();
  const previewer = dialog('locked.7z');
  await previewer.getByText('top.txt').click();
  await previewer.getByText('资料').click();
  await button('解压全部').waitFor();
  await previewer.getByText('说明.txt').click();
  await previewer.getByText('b.txt').click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await button('解压(2)项').click();
  await dialog('解压到').getByText('目标').click();
  await button('确定').click();

  await page.getByPlaceholder('请输入现有密码').fill('wrong');
  await page.keyboard.press('Enter');
  await page.getByText('密码错误，请重新输入').waitFor();
  await page.getByPlaceholder('请输入现有密码').fill('secret');
  await page.keyboard.press('Enter');
  await page.getByText('解压完成').waitFor();
  await page.getByText('目标', { exact: true }).click();
  // Just the two chosen files arrive, directly in the folder, without `资料` around them.
  await expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(['b.txt', '说明.txt']);
  await page.getByRole('navigation', { name: '路径' }).getByText('全部').click();

  await choose(page, 'bomb.zip', '解压到所在目录');
  await page.getByText('压缩包的内容过大或过多').waitFor();
  await button('取消').click();
  await choose(page, 'evil.zip', '解压到所在目录');
  await page.getByText('链接和路径不安全的项目未被解压').waitFor();
  await button('确定').click();
  // `../out.txt` points out of the folder and is left out, but the rest of the archive must still
  // be unpacked.
  await itemNamed(page, 'good.txt').waitFor();

  const tasks = () => service.store.tasks.list('unpack', user.tickets.uin).length;
  const before = tasks();
  let answer = () => {};
  // From here the client can't hear that the unpacking is done, so the dialog stays open long
  // enough to be cancelled. The promise sets `answer` at once, before the next query can come.
  answersWait = new Promise((resolve) => (answer = resolve));
  await choose(page, 'locked.7z', '解压到所在目录');
  await dialog('解压').waitFor();
  expect(tasks()).toBe(before + 1);
  await button('取消').click();
  // The task has to vanish from the service while the query is still held, so it is the cancelling
  // that removes it.
  await expect.poll(tasks).toBe(before);
  answer();

  await choose(page, '报告.pdf', 'PDF转');
  await page.getByRole('menuitem', { name: 'Word' }).click();
  await page.getByText('文档已保存到原文档目录下').waitFor();
  // One dialog has to be left before the click, or `last` could pick the button of one that is
  // about to go.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
  await button('关闭').last().click();
  await itemNamed(page, '报告.docx').waitFor();

  await page.getByText('evil.zip').click();
  await dialog('evil.zip').getByText('good.txt').waitFor();
  await page.keyboard.press('Escape');
  await dialog('evil.zip').waitFor({ state: 'detached' });

  // Added behind the client's back and opened through the bridge, which shows the listing in a
  // window of its own instead of a dialog.
  const { key } = service.addFile(user.mainFolder, 'papers.zip', packed('zip', papers));
  const fileItem = { file_id: key, filename: 'papers.zip', pdir_key: user.mainFolder };
  await page.evaluate(
    (fileItem) => window.ZyvoJSBridge.ui.preview({ fileItem, currentIndex: 0 }),
    fileItem,
  );
  const listing = (await client.window('preview')).frameLocator('iframe');
  await listing.getByText('资料').click();
  await listing.getByText('说明.txt').waitFor();
  // Covers the whole run: a request that ended with 404 at any step above fails the test here.
  expect(notFound).toEqual([]);
});
