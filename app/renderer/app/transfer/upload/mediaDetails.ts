import type { ItemExtInfo } from '@protocol';
import type { LocalFileNode } from './localFileNode';
import type { UploadEngine } from './uploadEngine';

/** When and where a picture or video was taken, and its measures. It never fails. */
export async function readMediaDetails(
  node: LocalFileNode,
  engine: UploadEngine,
): Promise<ItemExtInfo> {
  const { path = '', lastModified } = node.getRawFile() ?? {};
  try {
    if (node.isVideo()) return videoDetails(await engine.jobs.getVideoInfo(path));
    // The reader leaves a file open that is too short for its signature.
    if (node.isExifPic() && node.getSize() > 1)
      return getExtInfo((await engine.readExif(path)) ?? {}, lastModified);
  } catch (error) {
    console.warn('[PIC] read exif error ', error);
  }
  return { take_time: sendableTime(lastModified) };
}

/** The service knows no time before 1970. */
export function sendableTime(time: number | undefined): number | undefined {
  return time !== undefined && time > 0 ? time : undefined;
}

function getExtInfo(exif: Record<string, unknown>, lastModified?: number): ItemExtInfo {
  const changed = new Date(exif.ModifyDate as Date | string).getTime();
  return {
    take_time: sendableTime(changed) ?? sendableTime(lastModified),
    width: count(exif.ExifImageWidth),
    height: count(exif.ExifImageHeight),
    latitude: degrees(exif.latitude),
    longitude: degrees(exif.longitude),
  };
}

function videoDetails(video: ItemExtInfo = {}): ItemExtInfo {
  return {
    width: count(video.width),
    height: count(video.height),
    long_time: count(video.long_time),
    latitude: degrees(video.latitude),
    longitude: degrees(video.longitude),
  };
}

function count(value: unknown): number | undefined {
  return Number(value) >= 1 ? Math.trunc(Number(value)) : undefined;
}

function degrees(value: unknown): number | undefined {
  return Number(value) || undefined;
}
