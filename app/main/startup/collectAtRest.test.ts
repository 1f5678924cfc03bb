import {
  constants,
  performance,
  PerformanceObserver,
  type NodeGCPerformanceDetail,
} from 'node:perf_hooks';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, it, vi } from 'vitest';
import { collectAtRest } from './collectAtRest';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('collects when a busy spell is over, not in the middle of it, and comes to an end', async () => {
  const collections: string[] = [];
  let spell = 'busy';
  const observer = new PerformanceObserver((list) => {
    const forced = list.getEntries().filter(isForced);
    collections.push(...forced.map(() => spell));
  });
  observer.observe({ entryTypes: ['gc'] });
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const load = vi.spyOn(performance, 'eventLoopUtilization');
  const pass = async (utilization: number): Promise<void> => {
    load.mockReturnValue({ idle: 1, active: 1, utilization });
    vi.advanceTimersByTime(20_000);
    // The observer hears of a collection a few turns later.
    for (let turn = 0; turn < 10; turn++) await nextTurn();
  };

  collectAtRest();
  await pass(0.5);
  spell = 'at rest';
  await pass(0.01);
  observer.disconnect();
  expect(collections).toEqual(['at rest', 'at rest', 'at rest']);
});

function isForced(entry: object): boolean {
  const { flags = 0 } = 'detail' in entry ? (entry.detail as NodeGCPerformanceDetail) : {};
  return (flags & constants.NODE_PERFORMANCE_GC_FLAGS_FORCED) !== 0;
}
