import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';

interface Contents<Result> {
  /** The next ones that still wait for it, in order. */
  waiting(count: number, after?: string): string[];
  read(path: string): Promise<Result>;
  /** Nothing is found in what can't be read. */
  save(sha: string, found: Result | undefined): void;
}

/**
 * Reads what former versions have read otherwise, or not at all: once, one after the other in the
 * background, and `rest` milliseconds after the start, which has enough to do.
 */
export function readAnew<Result>(
  { store, blobs, readers, log }: ServiceCore,
  rest: number,
  { waiting, read, save }: Contents<Result>,
): { close(): Promise<void> } {
  /** Goes through them once: what runs out of time, as a sound one does on a busy machine, is left to the next start. */
  const run = async () => {
    for (let [sha] = waiting(1); sha && !readers.isClosed; [sha] = waiting(1, sha)) {
      let found: Result | undefined;
      try {
        found = await blobs.read(sha, read);
      } catch (error) {
        if (!(error instanceof Unreadable)) throw error;
        if (error.isExcessive) continue;
      }
      const content = sha;
      await store.commits.run(() => save(content, found));
    }
  };
  let running: Promise<void> | undefined;
  const begin = () => {
    running = run().catch((error: Error) => {
      if (!readers.isClosed) log(`Reading contents anew stopped: ${error.message}`);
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
