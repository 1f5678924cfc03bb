import type { ServiceCore, ServicePart } from '../part';
import { Unreadable } from '../readers';

/** Nobody asks for it, so it takes turns of its own. */
const BACKGROUND = 'days';
/** Contents for each commit. */
const PART_LENGTH = 20;

/**
 * Pictures and films of former times stand on the day of their last change. This gives them the one on
 * which they were taken, once and in the background.
 */
export function startPastDays({ store, blobs, readers, log }: ServiceCore): ServicePart {
  const { libraries, commits } = store;

  const readTime = (sha: string, isVideo: boolean) =>
    readers
      .read(BACKGROUND, 'timeTaken', blobs.path(sha), isVideo)
      .catch((error: unknown): undefined => {
        if (!(error instanceof Unreadable)) throw error;
      });

  const run = async () => {
    while (!readers.isClosed) {
      const part = libraries.undated(PART_LENGTH);
      if (part.length === 0) return;
      const times: (number | undefined)[] = [];
      for (const { sha, isVideo } of part) times.push(await readTime(sha, isVideo === 1));
      await commits.run(() => part.forEach(({ sha }, index) => libraries.date(sha, times[index])));
    }
  };
  const running = run().catch((error: Error) => {
    if (!readers.isClosed) log(`Finding the days of pictures stopped: ${error.message}`);
  });
  return { close: () => running };
}
