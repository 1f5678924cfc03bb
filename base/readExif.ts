import { closeSync, readSync } from 'node:fs';
import exifr from './exifr';
import { serverOf } from './mounts';
import { openChosen } from './openChosen';
import { readFar } from './readFar';

/** An animation has a chunk for each of its pictures. */
const MOST_CHUNKS = 10_000;
const MOST_TAGS = 1 << 20;
/** Of a file on a server. Some formats have their tags at the end. */
const MOST_READ = 64 << 20;

export type ExifTags = Record<string, unknown> | undefined;

type ReadPart = (position: number, length: number) => Promise<Buffer>;

/** The tags of a picture. The package doesn't know WebP, so it gets the tags as they stand in it. */
export async function readExif(path: string, options?: boolean | object): Promise<ExifTags> {
  if (serverOf(path)) {
    const content = await readFar(path, MOST_READ);
    const part: ReadPart = async (from, length) => content.subarray(from, from + length);
    return parseIn(part, content, options);
  }
  const file = openChosen(path);
  const part: ReadPart = async (position, length) => {
    const bytes = Buffer.alloc(length);
    return bytes.subarray(0, readSync(file, bytes, 0, length, position));
  };
  // By its own path, the package might open another one.
  const open = process.platform === 'win32' ? path : `/dev/fd/${file}`;
  return parseIn(part, open, options).finally(() => closeSync(file));
}

async function parseIn(
  part: ReadPart,
  whole: string | Buffer,
  options?: boolean | object,
): Promise<ExifTags> {
  const head = await part(0, 12);
  const isWebP = /^RIFF[^]{4}WEBP$/.test(head.toString('latin1'));
  const source = isWebP ? await exifOfWebP(part, head.length) : whole;
  return source === undefined ? undefined : ((await exifr.parse(source, options)) as ExifTags);
}

async function exifOfWebP(part: ReadPart, start: number): Promise<Buffer | undefined> {
  for (let count = 0, at = start; count < MOST_CHUNKS; count += 1) {
    const head = await part(at, 8);
    if (head.length < 8) return undefined;
    const length = head.readUInt32LE(4);
    if (head.toString('latin1', 0, 4) === 'EXIF') {
      const tags = await part(at + 8, Math.min(length, MOST_TAGS));
      // Some programs begin them as they do in a JPEG file.
      return tags.toString('latin1', 0, 6) === 'Exif\0\0' ? tags.subarray(6) : tags;
    }
    at += 8 + length + (length % 2);
  }
  return undefined;
}
