/*
 * Tests the QR code route over HTTP, against one service that all the cases share. Pictures are
 * read back with a decoder, texts of a wrong length have to be refused, and a batch of codes must
 * not hold up another page.
 */
import jsQR from 'jsqr';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from '../testing';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.remove());

const fetchCode = (data: string, size = '4') =>
  fetch(`${service.address}/php/phpqrcode/qrcode.php?${new URLSearchParams({ data, size })}`);

it.each([
  ['http://zyvo.localhost:47000/s/0123456789abcdef0123456789abcdef', '4'],
  ['https://example.org/收集?a=1&b=二', '99999'],
])('draws %s so that a decoder reads it back', async (text, size) => {
  const picture = sharp(await (await fetchCode(text, size)).arrayBuffer());
  const { data, info } = await picture.ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  // The size 99999 is cut to 10 pixels a dot, so a code of 33 dots with its border is 330 pixels
  // wide.
  expect(info.width).toBeLessThan(1000);
  expect(jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data).toBe(text);
});

it('lets others have their turn between the codes that somebody asks for', async () => {
  let drawn = 0;
  const askForMany = () =>
    Array.from({ length: 200 }, async () => {
      await (await fetchCode('x'.repeat(200))).arrayBuffer();
      drawn += 1;
    });
  // Connections are taken one by one: only those that are there already can ask at once.
  await Promise.all(askForMany());
  drawn = 0;
  const codes = askForMany();
  await (await fetch(`${service.address}/privacy.html`)).text();
  // Were the codes drawn in one go, the page would come after nearly all 200. Fewer than 100 may
  // be finished by then.
  expect(drawn).toBeLessThan(codes.length / 2);
  await Promise.all(codes);
});

it.each([0, 5000])('refuses a text of %i characters', async (length) => {
  expect((await fetchCode('x'.repeat(length))).status).toBe(400);
});
