import { pause } from '@shared/base/pause';
import { toErrorInfo } from './vocabulary';

/** The service could not be reached, did not answer in time, or was lost in the middle of a transfer. */
const OUTAGE_CODES: unknown[] = [-101, -102, -8001];
/** In milliseconds; as long as the engines keep trying. */
const PAUSES = [250, 500, 1000, 2000, 4000, 8000, 15_000];

/** The request may or may not have been carried out. */
export function isOutage(failure: unknown): boolean {
  return OUTAGE_CODES.includes(toErrorInfo(failure).ret);
}

/** Repeats a request while the service is away, about half a minute long, and while it is wanted. */
export async function outlastOutage<Answer>(
  request: () => Promise<Answer>,
  isWanted: () => boolean,
  tellOfOutage: () => void = () => {},
): Promise<Answer> {
  for (const time of PAUSES) {
    try {
      return await request();
    } catch (failure) {
      if (!isOutage(failure)) throw failure;
      tellOfOutage();
      await pause(time);
      if (!isWanted()) throw failure;
    }
  }
  return request();
}
