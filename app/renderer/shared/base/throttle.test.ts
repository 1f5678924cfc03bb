/*
 * Drives a throttle through its interval by fake timers, and past it by `flush`, and compares
 * which values have run.
 */
import { expect, it, vi } from 'vitest';
import { throttle } from './throttle';

it.each([
  [true, [1, 3, 4]],
  [false, [1, 4]],
])('runs at once, then once an interval; trailing %s', (trailing, expected) => {
  vi.useFakeTimers();
  const runs: number[] = [];
  const run = throttle((value: number) => runs.push(value), 100, { trailing });
  run(1);
  run(2);
  run(3);
  // With trailing, 3 runs at 100; at 250 that interval is over too, so 4 runs at once and 5 waits
  // until it is cancelled.
  vi.advanceTimersByTime(250);
  run(4);
  run(5);
  run.cancel();
  vi.advanceTimersByTime(250);
  expect(runs).toEqual(expected);
  vi.useRealTimers();
});

it('runs a waiting call, and only one, at once when told to', () => {
  const runs: number[] = [];
  // An interval this long never ends within the test, so only `flush` can bring the 3 that has
  // replaced 2.
  const run = throttle((value: number) => runs.push(value), 100_000);
  run(1);
  run.flush();
  run(2);
  run(3);
  run.flush();
  run.flush();
  expect(runs).toEqual([1, 3]);
});
