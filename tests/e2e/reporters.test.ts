/*
 * Starts the desktop with both report addresses leading back to its own test service, raises an
 * error in the window, then crashes the page. Reports are kept by path, so a later one replaces
 * the earlier, and polling the same entry again shows the crash.
 */
import { json } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { desktopForTest } from './harness';

it("sends a window's error and its crash to the reporters that have an address, without a link's password", async () => {
  const reports: Record<string, unknown> = {};
  const desktop = await desktopForTest({
    async intercept(request, response) {
      // False leaves other requests to the service, true marks this one as answered.
      if (!request.url?.startsWith('/reports/')) return false;
      reports[request.url] = await json(request);
      response.end();
      return true;
    },
  });
  const environment = {
    ZYVO_CRASH_ADDRESS: `${desktop.serviceAddress}/reports/crash`,
    ZYVO_CRASH_PRODUCT_ID: '0123456789',
    ZYVO_ERROR_REPORT_ADDRESS: `${desktop.serviceAddress}/reports/events`,
  };
  const page = await (await desktop.start({ environment })).window('app');
  await page.getByText('mira').first().waitFor();
  await page.evaluate(() => reportError(new Error('broken ?sharePwd=s3cret')));

  const uin = String(desktop.user.tickets.uin);
  const message = 'broken ?sharePwd=***';
  await expect
    .poll(() => reports)
    .toMatchObject({
      '/reports/crash': { message, uid: uin, productId: '0123456789', env: 'production' },
      '/reports/events': { message, uin, appName: 'Zyvo' },
    });
  expect(JSON.stringify(reports)).not.toContain('s3cret');

  const session = await page.context().newCDPSession(page);
  // The page dies before it can answer the command, so its failure is expected and dropped.
  session.send('Page.crash').catch(() => {});
  await expect
    .poll(() => reports['/reports/crash'])
    .toMatchObject({ message: 'A page has crashed', process: 'main' });
});
