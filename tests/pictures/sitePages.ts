/*
 * Pictures web pages of a test service in one browser, without a desktop client. It registers an
 * account through the form, visits a table of addresses, sends an appeal, and ends at the drive's
 * separate password. The same page is used throughout, so the registered account's session carries
 * over to the last step.
 */
import { hash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startTestService } from '@service/testing';
import { button, startWebBrowser } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames } from './sampleDesktops';

/** The service's pages that are no part of a walk through the client. */
export async function takeSitePages(take: Camera): Promise<void> {
  const service = await startTestService();
  const browser = await startWebBrowser(process.env, service.address);
  const { address } = service;
  // Describes a release for Linux before the update page is visited; only the description is
  // written, not the archive it names.
  const feed = join(service.dataFolder, 'updates', 'feed');
  mkdirSync(feed, { recursive: true });
  writeFileSync(
    join(feed, 'latest-linux.yml'),
    `path: a.zip\nversion: 5.2.1\nsize: 9e7\nsha512: ${hash('sha512', '', 'base64')}`,
  );
  try {
    const page = await browser.open(`${address}/register`);
    await page.getByLabel('账号').fill(longNames.colleague);
    await page.getByLabel('密码').fill('correct horse');
    await take(page, 'web-register');
    await button(page, '创建账号').click();
    await page.getByText('暂无文件').waitFor();

    const post = { url: `${address}/s/a`, title: longNames.folder, desc: longNames.document };
    const blocked = new URLSearchParams({ filename: longNames.archive, file_id: 'a' });
    // Each key becomes part of a picture's name, so `support` gives `web-support`. The entries are
    // visited in the order written, and `appeal` has to stay last because the steps after the loop
    // fill in the form it leaves open.
    const paths = {
      support: '/support?version=5.2.1611',
      download: '/update/',
      'open-client': '/open_client?method=download&share_key=a',
      'pass-on': `/share/kesh?${new URLSearchParams(post)}`,
      feedback: '/feedback.html',
      message: '/create?type=none',
      appeal: `/appeal?${blocked}`,
    };
    for (const [name, path] of Object.entries(paths)) {
      await page.goto(address + path);
      await take(page, `web-${name}`);
    }
    await page.getByLabel('申诉理由').fill('这是我们自己拍摄和制作的宣传资料。');
    await button(page, '提交申诉').click();
    await page.getByText('已提交').waitFor();
    await take(page, 'web-appeals');

    const user = await service.signInUser(longNames.colleague);
    // Set from outside the browser after registration, so the next visit to the drive asks for
    // this password. The one typed below differs from it on purpose, to bring up the alert.
    await user.command('PwdAdd', { pwd_md5: hash('md5', 'opensesame') });
    await page.goto(`${address}/disk`);
    await page.getByLabel('独立密码').fill('not the one');
    await button(page, '确定').click();
    await page.getByRole('alert').filter({ hasText: '密码' }).waitFor();
    await take(page, 'web-independent-password');
  } finally {
    await browser.close();
    await service.remove();
  }
}
