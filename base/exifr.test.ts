/*
 * Reads a real TIFF by its path, then a file of one byte that is no picture, and checks through
 * the process's open descriptors that both were closed. That list comes from /proc, so the test
 * needs Linux.
 */
import { mkdtempSync, readdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import exifr from './exifr';

it('reads the tags of pictures, and leaves no file open that is none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [picture, other] = [join(folder, 'a.tif'), join(folder, 'b.jpg')];
  // Its tags stand behind its points.
  await sharp({ create: { width: 900, height: 900, channels: 3, background: 'red' } })
    .tiff({ compression: 'none' })
    .toFile(picture);
  writeFileSync(other, 'a');
  expect(await exifr.parse(picture)).toMatchObject({ ImageWidth: 900 });
  await expect(exifr.parse(other)).rejects.toThrow();
  const opened = readdirSync('/proc/self/fd').map((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`);
    } catch {
      // A descriptor may be gone since the listing, such as the one that read the folder itself.
      return '';
    }
  });
  expect(opened.filter((path) => path.startsWith(folder))).toEqual([]);
});
