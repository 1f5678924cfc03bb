/*
 * Opens the web drive as one user and then follows a form and a link from a page on another host
 * name. The service is started with an `intercept` that serves those pages itself, so both sites
 * share one port.
 */
import { expect, it, onTestFinished } from 'vitest';
import { jumpAddress, startTestService } from '@service/testing';
import { namedService, startWebBrowser } from './harness';

it('leaves a browser with its account and its files, whatever other pages lead it to', async () => {
  const named = await namedService();
  // Filled in later by the test; `intercept` looks the page up at each request.
  const pages: Record<string, string> = {};
  const service = await startTestService({
    ...named,
    async intercept({ headers, url }, response) {
      // Somebody else's site: a name below lets browsers send the cookies along, too.
      if (!headers.host?.startsWith('blog.')) return false;
      response.writeHead(200, { 'content-type': 'text/html' }).end(pages[url!]);
      return true;
    },
  });
  const browser = await startWebBrowser(process.env, named.address);
  onTestFinished(() => browser.close().then(() => service.remove()));
  const [mira, mallory] = [await service.addUser('mira'), await service.addUser('mallory')];
  const { key } = service.addFile(mira.mainFolder, 'diary.txt');

  const page = await browser.open(await jumpAddress(service, mira, `${named.address}/disk`));
  await page.getByText('diary.txt').waitFor();
  const blog = named.address.replace('//', '//blog.');
  pages['/delete'] = `<form method="post" action="${named.address}/disk/cleardir">
    <input name="file" value="${key}"><button>more</button></form>`;
  await page.goto(`${blog}/delete`);
  // The wait starts before the click, so that a quick navigation isn't missed.
  await Promise.all([page.waitForNavigation(), page.getByText('more').click()]);
  // The posted form named a real file, which must not have gone to the recycle bin.
  expect(service.store.files.byKey(key)!.recycled).toBeNull();

  const link = await jumpAddress(service, mallory, `${named.address}/disk`);
  pages['/link'] = `<a href="${link.replaceAll('&', '&amp;')}">my photos</a>`;
  await page.goto(`${blog}/link`);
  await page.getByText('my photos').click();
  await page.getByText('要切换账号吗').waitFor();
  await page.getByText('继续使用当前账号').click();
  await page.getByText('diary.txt').waitFor();

  // Back at the question, the other answer switches the account.
  await page.goBack();
  await page.getByRole('button', { name: '登录 mallory' }).click();
  await page.getByText('账号 mallory').waitFor();
  await page.waitForURL(`${named.address}/disk`);
});
