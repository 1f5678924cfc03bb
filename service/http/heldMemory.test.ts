/*
 * Plays four streams against a limit of 100 bytes to see which one gives way.
 */
import { PassThrough } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { HeldMemory } from './heldMemory';

it('ends what has kept the most for the longest, and forgets what has gone', async () => {
  const memory = new HeldMemory(100);
  const [large, small, gone, late] = Array.from({ length: 4 }, () => new PassThrough());
  memory.add(gone, 60);
  gone.destroy();
  await wait(10);
  memory.add(large, 60);
  memory.add(small, 10);
  await wait(10);
  // 60 + 10 + 30 is exactly 100, which is not yet beyond the limit.
  memory.add(late, 30);
  expect([large, small, late].map(({ destroyed }) => destroyed)).toEqual([false, false, false]);
  // Of 110 bytes `large` has held 60 the longest, so it goes and leaves 50.
  memory.add(late, 10);
  expect([large, small, late].map(({ destroyed }) => destroyed)).toEqual([true, false, false]);
  memory.add(gone, 1000);
  memory.add(late, 50);
  expect([small, late].map(({ destroyed }) => destroyed)).toEqual([false, false]);
});
