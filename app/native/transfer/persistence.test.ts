/*
 * Runs a task that always fails on a fake clock and measures how long `Persistence` lets it go on.
 * Each row gives the failure, the milliseconds until each try fails, and the minutes after which
 * `failed` has to throw.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { Silence } from '@base/http';
import { Persistence } from './persistence';

it.each([
  ['half a minute while the service refuses', new Error('Refused'), 0, 0.5],
  ['ten minutes while the line is silent', new Silence(), 15_000, 10],
  ['ten minutes while nobody is there', { code: 'EHOSTUNREACH' }, 3_000, 10],
  ['ten minutes while the service is being started', { code: 'ECONNREFUSED' }, 0, 10],
  ['ten minutes while there is no network', { code: 'ENETUNREACH' }, 0, 10],
  ['ten minutes while no name can be looked up', { code: 'EAI_AGAIN' }, 0, 10],
  ['two minutes more once somebody answers', { code: 'ECONNREFUSED' }, 0, 7, new Error('Refused')],
])('goes on for %s', async (_name, failure, takes, minutes, later: unknown = failure) => {
  // `Persistence` reckons with `performance` too, so it must move along with the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const persistence = new Persistence(new AbortController().signal);
  const start = performance.now();
  const tryOn = async () => {
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, takes));
      // In the last row five silent minutes are followed by refusals, which are counted from zero
      // but wait the longest pause each: 5 + 2 = 7.
      const isEarly = performance.now() - start < 5 * 60_000;
      await persistence.failed(isEarly ? failure : later);
    }
  };
  let end = 0;
  tryOn().catch(() => (end = performance.now()));
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  // With no digits the tolerance is half a minute.
  expect((end - start) / 60_000).toBeCloseTo(minutes, 0);
});
