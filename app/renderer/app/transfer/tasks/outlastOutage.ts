import { LONGEST_OUTAGE, outagePauses } from '@base/outage';
import { pause } from '@shared/base/pause';
import { unasked } from '@shared/requests/asked';
import { toErrorInfo } from './vocabulary';

/** The service could not be reached, did not answer in time, or was lost in the middle of a transfer. */
const OUTAGE_CODES: unknown[] = [-101, -102, -8001];
/** Between two looks whether the next try is still wanted. */
const LOOK = 250;

/** The request may or may not have been carried out. */
export function isOutage(failure: unknown): boolean {
  return OUTAGE_CODES.includes(toErrorInfo(failure).ret);
}

/**
 * Repeats a request while the service is away, about half a minute or so many milliseconds long, and while it
 * is wanted. Whoever waits so long shows it in their own way.
 */
export async function outlastOutage<Answer>(
  request: () => Promise<Answer>,
  isWanted: () => boolean,
  tellOfOutage: () => void = () => {},
  longest = 0,
): Promise<Answer> {
  const start = performance.now();
  for (let tries = 0; ; tries += 1) {
    try {
      return await unasked(request);
    } catch (failure) {
      const mayComeBack = tries < outagePauses.length || performance.now() - start < longest;
      if (!isOutage(failure) || !mayComeBack) throw failure;
      tellOfOutage();
      await pauseWhile(isWanted, outagePauses[tries] ?? outagePauses.at(-1)!);
      if (!isWanted()) throw failure;
    }
  }
}

/** As patiently as a transfer: a service or a router that starts anew is back by then. */
export function outlastRestart<Answer>(
  request: () => Promise<Answer>,
  isWanted = () => true,
): Promise<Answer> {
  return outlastOutage(request, isWanted, undefined, LONGEST_OUTAGE);
}

/**
 * Ends early when the service is back, which goes on with its work at once, and when the request is not wanted any
 * more: a task that is resumed waits for that.
 */
async function pauseWhile(isWanted: () => boolean, milliseconds: number): Promise<void> {
  const back = new AbortController();
  const end = () => back.abort();
  window.addEventListener('online', end);
  for (let left = milliseconds; left > 0 && isWanted() && !back.signal.aborted; left -= LOOK) {
    await pause(LOOK, back.signal);
  }
  window.removeEventListener('online', end);
}
