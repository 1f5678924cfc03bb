/*
 * Replaces the flush with promises settled by hand, to show when flushes start and that an early
 * failure outlasts a later success.
 */
import { expect, it } from 'vitest';
import { DiskFlush } from './diskFlush';

it('ends only when the disk has everything, and forgets no failure on the way', async () => {
  const steps: { resolve: () => void; reject: (reason: Error) => void }[] = [];
  const flush = new DiskFlush(
    1,
    () => new Promise((resolve, reject) => void steps.push({ resolve, reject })),
  );
  flush.wrote(1);
  expect(steps).toHaveLength(0);
  // Passes the 16 MiB step; the next write finds that flush still running and starts none.
  flush.wrote(64 << 20);
  flush.wrote(64 << 20);
  expect(steps).toHaveLength(1);
  const end = flush.end();
  steps[0].reject(new Error('The disk is broken'));
  await expect.poll(() => steps).toHaveLength(2);
  steps[1].resolve();
  await expect(end).rejects.toThrow('broken');
});
