/*
 * Sends appeals over HTTP to a running test service as two users, then checks who gets to read
 * them, on the page and through the `feedback` command.
 */
import { expect, it, onTestFinished } from 'vitest';
import { manage } from '../manage';
import { browserCookie, startTestService } from '../testing';

it('keeps an appeal, as text, for its author and whoever runs the service', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const author = await browserCookie(service, await service.addUser('author'));
  const other = await browserCookie(service, await service.addUser('other'));
  // Without `redirect: 'manual'`, `fetch` would follow the redirect and hide the status 303.
  const send = (cookie: string, reason: string) =>
    fetch(`${service.address}/appeal`, {
      method: 'POST',
      redirect: 'manual',
      headers: { cookie },
      body: new URLSearchParams({ filename: '<b>a.txt', reason }),
    });
  const listOf = async (cookie: string) =>
    (await fetch(`${service.address}/appeal/my_appeal`, { headers: { cookie } })).text();

  // Neither is stored: without a cookie the sender is led elsewhere, and a reason of one blank is
  // trimmed to nothing.
  expect([(await send('', 'mine')).status, (await send(author, ' ')).status]).toEqual([303, 400]);
  await send(author, '这是我的作品');
  expect(await listOf(author)).toMatch(/&#60;b&#62;a\.txt[^]*这是我的作品/);
  expect(await listOf(other)).toMatch(/暂无申诉记录[^]*href="\/appeal"/);
  expect(await manage(service.store, ['feedback'])).toMatch(/author.*<b>a\.txt\n这是我的作品$/);
});
