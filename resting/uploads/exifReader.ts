/*
 * Finds out when and where a picture was taken. `getExifByFile` has `fileExif` read the tags with
 * the exifr library, maps them through `getExif`, and hands the result to a callback. A file whose
 * tags can't be read still gets an answer, with its modification time as `take_time`.
 */
import type { ItemExtInfo } from '@protocol';

/** The tags that are read, by their standard names. */
export interface ExifTags {
  DateTimeOriginal?: string;
  DateTime?: string;
  GPSLatitude?: number[];
  GPSLongitude?: number[];
  GPSLatitudeRef?: string;
  GPSLongitudeRef?: string;
  PixelXDimension?: number;
  PixelYDimension?: number;
}

/** When and where a picture was taken, and its measures. */
export const exifReader = {
  getExifByFile(file: File, callback: (info: ItemExtInfo) => void): void {
    const fallback = file.lastModified;
    void fileExif(file).then((tags) => {
      const info = tags ? exifReader.getExif(tags) : exifReader.getDefaultExif(fallback);
      // `||` also replaces the NaN that an unreadable date gives.
      callback({ ...info, take_time: info.take_time || fallback });
    });
  },

  getDefaultExif(lastModified: number): ItemExtInfo {
    return { take_time: lastModified };
  },

  getExif(tags: ExifTags): ItemExtInfo {
    const { east, north } = exifReader.getGpsRef(tags);
    const info = {
      take_time: exifReader.getTakeTime(tags),
      longitude: coordinate(tags.GPSLongitude, east),
      latitude: coordinate(tags.GPSLatitude, north),
      width: tags.PixelXDimension,
      height: tags.PixelYDimension,
    };
    // Drops absent values, so the result has no keys without a value.
    return Object.fromEntries(Object.entries(info).filter(([, value]) => value !== undefined));
  },

  /** In local time. Not a number when the tag can't be read. */
  getTakeTime(tags: ExifTags): number | undefined {
    const text = tags.DateTimeOriginal || tags.DateTime;
    // With a text pattern `replace` changes the first match only, so two calls turn `2021:05:03
    // 10:20:30` into `2021/05/03 10:20:30` and leave the time's colons alone.
    return text ? new Date(text.replace(':', '/').replace(':', '/')).getTime() : undefined;
  },

  getGpsRef(tags: ExifTags): { east: boolean; north: boolean } {
    return {
      east: tags.GPSLongitudeRef?.toLowerCase() === 'e',
      north: tags.GPSLatitudeRef?.toLowerCase() === 'n',
    };
  },

  getGps(degrees: number, minutes: number, seconds: number): number | undefined {
    const isInRange =
      Math.abs(degrees) <= 180 && Math.abs(minutes) <= 60 && Math.abs(seconds) <= 60;
    // 30 degrees, 15 minutes and 36 seconds give 30 + 0.25 + 0.01 = 30.26. A missing part fails
    // the comparison, as NaN does, and gives undefined.
    return isInRange ? degrees + minutes / 60 + seconds / 3600 : undefined;
  },
};

function coordinate(parts: number[] | undefined, isPositive: boolean): number | undefined {
  const value = parts && exifReader.getGps(parts[0]!, parts[1]!, parts[2]!);
  if (!value) return undefined;
  // The parts carry no sign of their own: 30.26 with the reference `S` becomes -30.26.
  return isPositive ? value : -value;
}

async function fileExif(file: File): Promise<ExifTags | undefined> {
  try {
    const { parse } = await import('exifr');
    // Dates must stay text, as `getTakeTime` takes them apart itself. The library names some tags
    // differently, so they are copied below to the names that `getExif` reads.
    const tags = (await parse(file, { reviveValues: false, translateValues: false })) as
      | (ExifTags & { ModifyDate?: string; ExifImageWidth?: number; ExifImageHeight?: number })
      | undefined;
    return (
      tags && {
        ...tags,
        DateTime: tags.ModifyDate,
        PixelXDimension: tags.ExifImageWidth,
        PixelYDimension: tags.ExifImageHeight,
      }
    );
  } catch {
    return undefined;
  }
}
