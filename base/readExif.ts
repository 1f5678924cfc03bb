import { open, type FileHandle } from 'node:fs/promises';

/** An animation has a chunk for each of its pictures. */
const MOST_CHUNKS = 10_000;
const MOST_TAGS = 1 << 20;

export type ExifTags = Record<string, unknown> | undefined;

/**
 * The tags of a picture. `parse` gets the file or, for WebP, which the packages don't know, the tags as
 * they stand in it.
 */
export async function readExif(
  path: string,
  parse: (source: string | Buffer) => Promise<unknown>,
): Promise<ExifTags> {
  const file = await open(path);
  const source = await sourceIn(file, path).finally(() => file.close());
  return source === undefined ? undefined : ((await parse(source)) as ExifTags);
}

async function sourceIn(file: FileHandle, path: string): Promise<string | Buffer | undefined> {
  const head = await part(file, 0, 12);
  const isWebP = /^RIFF[^]{4}WEBP$/.test(head.toString('latin1'));
  return isWebP ? exifOfWebP(file, head.length) : path;
}

async function exifOfWebP(file: FileHandle, start: number): Promise<Buffer | undefined> {
  for (let count = 0, at = start; count < MOST_CHUNKS; count += 1) {
    const head = await part(file, at, 8);
    if (head.length < 8) return undefined;
    const length = head.readUInt32LE(4);
    if (head.toString('latin1', 0, 4) === 'EXIF') {
      const tags = await part(file, at + 8, Math.min(length, MOST_TAGS));
      // Some programs begin them as they do in a JPEG file.
      return tags.toString('latin1', 0, 6) === 'Exif\0\0' ? tags.subarray(6) : tags;
    }
    at += 8 + length + (length % 2);
  }
  return undefined;
}

async function part(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
}
