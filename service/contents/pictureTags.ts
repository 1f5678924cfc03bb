import exifr from '@base/exifr';
import { decodeText } from './decodeText';

const MOST_TAGS = 100;
const LONGEST_TAG = 100;

type Tags = string | number | (string | number)[] | undefined;

interface Metadata {
  dc?: { subject?: Tags };
  iptc?: { Keywords?: Tags };
  ifd0?: { XPKeywords?: Tags };
}

/** The keywords that a picture carries, one a line. Programs write them in three places. */
export async function pictureTags(path: string): Promise<string> {
  const wanted = { xmp: true, iptc: true, exif: false, gps: false, mergeOutput: false };
  const { dc, iptc, ifd0 } = ((await exifr.parse(path, wanted)) ?? {}) as Metadata;
  const tags = [
    ...listOf(dc?.subject),
    // These come as one character a byte, whatever their coding.
    ...listOf(iptc?.Keywords).map((tag) => decodeText(Buffer.from(tag, 'latin1')) ?? tag),
    ...listOf(ifd0?.XPKeywords).flatMap((list) => list.split(';')),
  ].map((tag) =>
    tag
      .replace(/[\s\0]+/g, ' ')
      .trim()
      .slice(0, LONGEST_TAG),
  );
  return [...new Set(tags)].filter(Boolean).slice(0, MOST_TAGS).join('\n');
}

function listOf(tags: Tags): string[] {
  return [tags ?? []].flat().flatMap((tag) => (typeof tag === 'object' ? [] : String(tag)));
}
