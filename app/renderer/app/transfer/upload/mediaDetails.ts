/*
 * Gathers the measures, time and position of a picture or video for its upload. Videos go through
 * a job of the engine and pictures through their EXIF tags; both answers then pass through
 * detailsOf, which keeps only usable numbers. A failed reading is logged and leaves nothing but
 * the time, taken from the file's own date.
 */
import { isFileDate, timeTaken, type ItemExtInfo } from '@protocol';
import type { LocalFileNode } from './localFileNode';
import type { UploadEngine } from './uploadEngine';

/** When and where a picture or video was taken, and its measures. It never fails. */
export async function readMediaDetails(
  node: LocalFileNode,
  engine: UploadEngine,
  isVideo = node.isVideo(),
): Promise<ItemExtInfo> {
  const { path = '', lastModified } = node.getRawFile() ?? {};
  const details = await readDetails(node, path, engine, isVideo).catch(
    (error: unknown): ItemExtInfo => {
      console.warn('[PIC] read exif error ', error);
      return {};
    },
  );
  // The spread comes first, so that the file's date steps in only where no time taken was found.
  // That date may be undefined as well.
  return { ...details, take_time: details.take_time ?? sendableTime(lastModified) };
}

/** The service knows no time before 1970. */
export function sendableTime(time: number | undefined): number | undefined {
  return isFileDate(time) ? time : undefined;
}

async function readDetails(
  node: LocalFileNode,
  path: string,
  engine: UploadEngine,
  isVideo: boolean,
): Promise<ItemExtInfo> {
  if (isVideo) return detailsOf(await engine.jobs.getVideoInfo(path));
  if (!node.isExifPic()) return {};
  const exif = (await engine.readExif(path)) ?? {};
  const { ExifImageWidth: width, ExifImageHeight: height } = exif;
  return detailsOf({ ...exif, take_time: timeTaken(exif), width, height });
}

function detailsOf(tags: Record<string, unknown> & Pick<ItemExtInfo, 'take_time'> = {}) {
  return {
    take_time: tags.take_time,
    width: count(tags.width),
    height: count(tags.height),
    long_time: count(tags.long_time),
    latitude: degrees(tags.latitude),
    longitude: degrees(tags.longitude),
  };
}

/**
 * Cuts to a whole number of at least 1: "1080.7" gives 1080, while 0, 0.5, -3 and "abc" give
 * undefined.
 */
function count(value: unknown): number | undefined {
  return Number(value) >= 1 ? Math.trunc(Number(value)) : undefined;
}

/**
 * Negative degrees stay as they are; zero and what isn't a number become undefined.
 */
function degrees(value: unknown): number | undefined {
  return Number(value) || undefined;
}
