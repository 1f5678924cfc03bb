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
  if (isVideo) return videoDetails(await engine.jobs.getVideoInfo(path));
  if (!node.isExifPic()) return {};
  const exif = (await engine.readExif(path)) ?? {};
  return {
    take_time: timeTaken(exif),
    width: count(exif.ExifImageWidth),
    height: count(exif.ExifImageHeight),
    latitude: degrees(exif.latitude),
    longitude: degrees(exif.longitude),
  };
}

function videoDetails(video: ItemExtInfo = {}): ItemExtInfo {
  return {
    take_time: video.take_time,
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
