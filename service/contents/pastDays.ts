import type { ServiceCore, ServicePart } from '../part';
import { readAnew } from './readAnew';

/**
 * Pictures and films of former times stand on the day of their last change. This gives them the one on
 * which they were taken.
 */
export function startPastDays(core: ServiceCore, rest: number): ServicePart {
  const { libraries } = core.store;
  return readAnew(core, rest, {
    waiting: (count, after) => libraries.undated(count, after),
    read: (path) => core.readers.read({}, 'timeTaken', path),
    save: (sha, time) => libraries.date(sha, time),
  });
}
