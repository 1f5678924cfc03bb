import type { Page } from 'playwright-core';
import sharp from 'sharp';

const colours = { r: [200, 40, 40], g: [40, 200, 40], b: [40, 40, 200], y: [200, 200, 40] };

/** The quarters of every photo as it should be seen: top left, top right, bottom left, bottom right. */
export const UPRIGHT = 'rgby';
/** The same as a camera stores them under the EXIF orientations 1 to 8. */
const stored = ['rgby', 'gryb', 'ybgr', 'byrg', 'rbgy', 'gyrb', 'ygbr', 'bryg'];

export const ORIENTATIONS = stored.map((_, index) => index + 1);

/** A JPEG of four coloured quarters, with as much grain as makes it the size of a real photo. */
export function photo(orientation: number, width: number, height: number): Promise<Buffer> {
  const quarters = [...stored[orientation - 1]!].map((name) => colours[name as 'r']);
  const pixels = Buffer.allocUnsafe(width * height * 3);
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const colour = quarters[(y < height / 2 ? 0 : 2) + (x < width / 2 ? 0 : 1)]!;
      const grain = Math.random() * 24;
      for (let channel = 0; channel < 3; channel++) pixels[at++] = colour[channel]! + grain;
    }
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .withMetadata({ orientation })
    .jpeg({ quality: 90 })
    .toBuffer();
}

/** The quarters of the viewer's picture, read from the screen. */
export async function quartersOnScreen(page: Page): Promise<string> {
  const clip = (await page.locator('#_zv_preview_pic').boundingBox())!;
  const screen = sharp(await page.screenshot({ clip })).removeAlpha();
  const pixels = await screen.resize(2, 2, { fit: 'fill', kernel: 'nearest' }).raw().toBuffer();
  const nameOf = (quarter: number) =>
    Object.entries(colours).find(([, colour]) =>
      colour.every((value, channel) => Math.abs(pixels[quarter * 3 + channel]! - value) < 60),
    )?.[0] ?? '?';
  return [0, 1, 2, 3].map(nameOf).join('');
}
