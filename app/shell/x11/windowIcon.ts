import { readFile } from 'node:fs/promises';
import { words } from '@base/x11/connection';

/** The true-colour bitmaps of an .ico file as window managers want them; nothing without the file. */
export async function readWindowIcon(path: string): Promise<Buffer | undefined> {
  const file = await readFile(path).catch(() => undefined);
  if (!file) return undefined;
  const bitmaps = Array.from({ length: file.readUInt16LE(4) }, (_, index) =>
    file.subarray(file.readUInt32LE(6 + index * 16 + 12)),
  );
  return Buffer.concat(bitmaps.filter(isTrueColor).flatMap(sizeAndRows));
}

const HEAD_LENGTH = 40;

function isTrueColor(bitmap: Buffer): boolean {
  return bitmap.readUInt32LE(0) === HEAD_LENGTH && bitmap.readUInt16LE(14) === 32;
}

/** The file holds the lowest row first. */
function sizeAndRows(bitmap: Buffer): Buffer[] {
  const size = bitmap.readUInt32LE(4);
  const rows = Array.from({ length: size }, (_, row) =>
    bitmap.subarray(HEAD_LENGTH + row * size * 4, HEAD_LENGTH + (row + 1) * size * 4),
  );
  return [words(size, size), ...rows.reverse()];
}
