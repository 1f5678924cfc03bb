/*
 * Drives the pages that the service shows inside the client, and checks on the service what came
 * of them. The first test sends feedback and signs in through both login tabs, with a lost
 * connection in each form before the attempt that succeeds. The second sets up three promotions,
 * clicks them in the client, and reads the opened addresses from a browser that records them.
 */
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { manage } from '@service/manage';
import { TEST_PASSWORD } from '@service/testing';
import {
  accessibilityFaults,
  desktopForTest,
  namedService,
  openDrive,
  pressInFrame,
  recordingBrowser,
} from './harness';
import { commitInPage } from './harness/storeInPage';

const picture = fileURLToPath(new URL('../../app/static/icons/logo.svg', import.meta.url));

it('takes feedback, and signs in again on both login pages, also somebody else', async () => {
  const faults = new Faults();
  const options = { ...(await namedService()), intercept: faults.intercept };
  const { page, service, client } = await openDrive(options);
  await page.getByRole('button', { name: 'mira' }).click();
  await page.getByRole('menuitem', { name: '帮助与反馈' }).click();
  const feedback = page.frameLocator('iframe');
  const submit = feedback.getByRole('button', { name: '提交' });
  await pressInFrame(submit);
  await feedback.getByText('请填写问题或建议').waitFor();
  await feedback.getByLabel('问题或建议').fill('上传很快');
  // The service ends while it takes the form.
  const letters = '**/feedback.html*';
  await page.route(letters, (route) => route.abort());
  await submit.click();
  await feedback.getByText('网络连接失败').waitFor();
  // From here on the form gets through again. The text typed before the failure must still be
  // there, as it isn't filled in a second time.
  await page.unroute(letters);
  // One key gives up no text, but two do.
  await feedback.getByLabel('问题或建议').press('Escape');
  await feedback.locator('#close:focus').waitFor();
  await submit.click();
  await page.locator('iframe[height="200"]').waitFor();
  await feedback.getByRole('button', { name: '完成' }).press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await manage(service.store, ['feedback'])).toContain('上传很快');

  // Gives the second kind of account a `mira` with the same password, so that the loop can treat
  // both tabs alike.
  await service.signIn.register('tolli', 'mira', TEST_PASSWORD, '');
  for (const kind of ['Kesh', 'Tolli']) {
    await commitInPage(page, 'userInfo/showLogin');
    await page.getByRole('tab', { name: `${kind}账号登录` }).click();
    // Follows the tab: whichever frame is visible belongs to the kind chosen above.
    const login = page.frameLocator('iframe:visible');
    const signIn = async (password: string) => {
      await login.getByLabel('密码').fill(password);
      await pressInFrame(login.getByRole('button'));
    };
    // Typed once for three attempts; the login page has to keep the name after a wrong password
    // and after a cut connection.
    await login.getByLabel(`${kind}账号`).fill('mira');
    await signIn('wrong horse');
    await login.getByText('账号或密码错误').waitFor();
    expect(await accessibilityFaults(page)).toEqual([]);
    // The service ends once it has taken the form.
    faults.plan('/callback/', { kind: 'cut' }, Infinity);
    await signIn(TEST_PASSWORD);
    await login.getByText('网络连接失败').waitFor();
    // The fault was planned for an endless number of requests, so the next attempt would fail too
    // without this.
    faults.clear();
    await signIn(TEST_PASSWORD);
    // The next round opens the login again, so the first dialog has to be gone. After the second
    // round it is the client that ends, as somebody else has signed in.
    if (kind === 'Kesh') await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  expect(await client.ended).toBe(0);
});

it('shows the three promotions, and counts the clicks that open them', async () => {
  const desktop = await desktopForTest(await namedService());
  // With nothing after the kind, as in `promotion('box')`, the answer tells the clicks so far.
  const promotion = (...words: string[]) => manage(desktop.service.store, ['promotion', ...words]);
  await promotion('link', 'https://news.test/link', '新版本上线');
  await promotion('box', 'https://news.test/box', picture);
  await promotion('card', 'https://news.test/card', picture);
  const { environment, nextAddress } = await recordingBrowser(desktop);
  const client = await desktop.start({ environment });
  const page = await client.window('app');

  const box = page.getByRole('dialog', { name: '推广' });
  // Decoding rejects for a picture that didn't load, which a mere look at the element wouldn't
  // show.
  await box.locator('img').evaluate((image: HTMLImageElement) => image.decode());
  await box.getByRole('button', { name: '查看详情' }).click();
  expect(await nextAddress()).toBe('https://news.test/box');
  // The count may reach the service later than the address reaches the browser, so it is polled.
  await expect.poll(() => promotion('box')).toContain('1 clicks');
  await box.getByRole('button', { name: '关闭' }).click();

  await page.getByRole('link', { name: '新版本上线' }).click();
  expect(await nextAddress()).toBe('https://news.test/link');

  const card = await client.window('promly');
  await card.locator('img').evaluate((image: HTMLImageElement) => image.decode());
  await card.getByRole('button', { name: '查看推广详情' }).click();
  expect(await nextAddress()).toBe('https://news.test/card');
  await expect.poll(() => promotion('card')).toContain('1 clicks');
});
