/*
 * Puts one picture of a foreign site into a rich text note and one into a Markdown note, and reads
 * from that site's own server what the client sent for them. The server keeps the headers by URL,
 * which are compared once both pictures are on screen.
 */
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import { NoteType } from '@service/notes/noteItems';
import { addNote } from '../samples/notes';
import { openDrive } from './harness';

it('shows the pictures of other sites in notes, and those learn nothing of the reader', async () => {
  const asked = new Map<string, IncomingHttpHeaders>();
  const create = { width: 9, height: 9, channels: 3 as const, background: 'red' };
  const picture = await sharp({ create }).png().toBuffer();
  const site = createServer(({ url = '', headers }, response) => {
    asked.set(url, headers);
    response.setHeader('content-type', 'image/png').end(picture);
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  // close() alone would wait for connections that the client keeps open.
  onTestFinished(() => void site.close().closeAllConnections());
  const host = `127.0.0.1:${(site.address() as AddressInfo).port}`;

  const { page, user } = await openDrive({ outsideHosts: [host] });
  // The rich address stands in an HTML attribute, hence &amp;amp;, and the server is asked for
  // /rich?a=1&b=2.
  const [rich, plain] = [`http://${host}/rich?a=1&amp;b=2`, `http://${host}/markdown`];
  await addNote(user, 'Markdown', `![](${plain})`, NoteType.markdown);
  await addNote(user, '富文本', `<p>富文本</p><p><img src="${rich}"></p>`);
  await page.getByText('笔记', { exact: true }).click();
  const widthIn = (frame: Pick<typeof page, 'locator'>, selector: string) =>
    frame.locator(selector).evaluate((shown: HTMLImageElement) => shown.naturalWidth);
  await page.getByRole('option', { name: '富文本' }).click();
  // A picture that has not loaded has a natural width of 0, so 9 shows that it came.
  await expect.poll(() => widthIn(page, '.ql-editor img')).toBe(9);
  await page.getByRole('option', { name: 'Markdown' }).click();
  await expect.poll(() => widthIn(page.frameLocator('#markdown'), 'img')).toBe(9);

  expect([...asked.keys()].sort()).toEqual(['/markdown', '/rich?a=1&b=2']);
  for (const headers of asked.values()) {
    // The exact list rules out a referer, a cookie and a user agent as well.
    expect(Object.keys(headers).sort()).toEqual(['accept', 'connection', 'host']);
  }
});
