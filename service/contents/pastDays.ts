import type { ServiceCore, ServicePart } from '../part';
import { Unreadable } from '../readers';

/** Contents for each commit. */
const PART_LENGTH = 20;

/**
 * Pictures and films of former times stand on the day of their last change. This gives them the one on
 * which they were taken, once, in the background and `rest` milliseconds after the start, which has
 * enough to do.
 */
export function startPastDays(core: ServiceCore, rest: number): ServicePart {
  const { store, blobs, readers, log } = core;
  const { libraries, commits } = store;

  /** Nothing when it ran out of time, as a sound one does on a busy machine. */
  const readTime = (sha: string) =>
    blobs
      .read(sha, (path) => readers.read({}, 'timeTaken', path))
      .then((time) => ({ sha, time }))
      .catch((error: unknown) => {
        if (!(error instanceof Unreadable)) throw error;
        return error.isExcessive ? undefined : { sha, time: undefined };
      });

  /** Goes through them once: what ran out of time is left to the next start. */
  const run = async () => {
    let part = libraries.undated(PART_LENGTH);
    while (part.length > 0 && !readers.isClosed) {
      const found: { sha: string; time: number | undefined }[] = [];
      for (const sha of part) {
        const reading = await readTime(sha);
        if (reading) found.push(reading);
      }
      await commits.run(() => found.forEach(({ sha, time }) => libraries.date(sha, time)));
      part = libraries.undated(PART_LENGTH, part.at(-1));
    }
  };
  let running: Promise<void> | undefined;
  const begin = () => {
    running = run().catch((error: Error) => {
      if (!readers.isClosed) log(`Finding the days of pictures stopped: ${error.message}`);
    });
  };
  const timer = Number.isFinite(rest) ? setTimeout(begin, rest).unref() : undefined;
  return {
    async close() {
      clearTimeout(timer);
      await running;
    },
  };
}
