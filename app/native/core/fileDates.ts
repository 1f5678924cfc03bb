import { latestTime } from '@protocol';

interface Dated {
  file_attr_mtime?: unknown;
  ext_info?: { take_time?: unknown };
}

/** A file with a date that the service can't hold, such as one before 1970, goes without it. */
export function withSendableDates<Request extends object>(request: Request): Request {
  const { file_attr_mtime: modified, ext_info: details } = request as Dated;
  return {
    ...request,
    ...(modified !== undefined && { file_attr_mtime: sendable(modified) }),
    ...(details?.take_time !== undefined && {
      ext_info: { ...details, take_time: sendable(details.take_time) },
    }),
  };
}

function sendable(date: unknown): number | undefined {
  const time = Math.trunc(Number(date));
  return time >= 0 && time <= latestTime ? time : undefined;
}
