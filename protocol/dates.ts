/** Dates of files are Unix milliseconds from 0 up to this; the service refuses others. */
export const latestTime = Date.UTC(10_000, 0);

/** 0 stands for no date. */
export function isFileDate(time: number | undefined): time is number {
  return time !== undefined && time > 0 && time <= latestTime;
}

/** Where pictures and films tell when they were taken, the surest first. */
const takenTags = [
  'DateTimeOriginal',
  'CreateDate',
  'ModifyDate',
  'com.apple.quicktime.creationdate',
  'creation_time',
];

/** When a picture or film was taken, by its tags. A clock that was never set tells nothing. */
export function timeTaken(tags: Record<string, unknown> = {}): number | undefined {
  return takenTags.map((tag) => new Date(tags[tag] as Date | string).getTime()).find(isFileDate);
}
