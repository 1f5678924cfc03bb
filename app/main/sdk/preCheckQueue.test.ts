import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PreCheckQueue } from './preCheckQueue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  { what: 'slow checks', places: 1, took: 1000, fails: false, starts: [0, 300, 600] },
  { what: 'quick checks', places: 1, took: 50, fails: false, starts: [0, 50, 100] },
  { what: 'failed checks', places: 1, took: 10, fails: true, starts: [0, 300, 600] },
  { what: 'quick checks', places: 2, took: 50, fails: false, starts: [0, 0, 50] },
  { what: 'failed checks', places: 2, took: 10, fails: true, starts: [0, 0, 300] },
  { what: 'refused uploads', places: 2, took: 10, fails: true, starts: [0, 0, 10] },
])(
  'starts $what in $places places as they come free',
  async ({ what, places, took, fails, starts }) => {
    const begun = Date.now();
    const started: number[] = [];
    const queue = new PreCheckQueue(
      () => {},
      places,
      () => what === 'refused uploads',
    );
    const checks = starts.map((_, index) =>
      queue.run(
        () =>
          new Promise((resolve, reject) => {
            started.push(Date.now() - begun);
            setTimeout(() => (fails ? reject(index) : resolve(index)), took);
          }),
      ),
    );
    const settled = Promise.allSettled(checks);
    await vi.runAllTimersAsync();
    expect(started.map((time) => Math.round(time / 10) * 10)).toEqual(starts);
    const results = await settled;
    expect(
      results.map((result) =>
        fails
          ? (result as PromiseRejectedResult).reason
          : (result as PromiseFulfilledResult<unknown>).value,
      ),
    ).toEqual([0, 1, 2]);
  },
);
