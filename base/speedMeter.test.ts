/*
 * Moves a clock by hand in steps of 250 ms, reading the meter at each, and checks the speed while
 * blocks arrive, after they stop and once they come again.
 */
import { expect, it } from 'vitest';
import { SpeedMeter } from './speedMeter';

const MB = 1_000_000;

it.each([
  ['a fast line', 1 * MB, 250, 4 * MB],
  ['blocks that take seconds each', 1 * MB, 8_000, MB / 8],
  ['blocks that take half a minute each', 1 * MB, 30_000, MB / 30],
])('tells the speed of %s at any moment', (_line, bytes, gap, speed) => {
  let now = 0;
  const meter = new SpeedMeter(() => now);
  const readFor = (time: number, isUp: boolean) => {
    const speeds = [];
    for (const end = now + time; now < end;) {
      now += 250;
      if (isUp && now % gap === 0) meter.add(bytes);
      speeds.push(meter.read());
    }
    return speeds;
  };
  readFor(5 * gap, true);
  for (const read of readFor(10 * gap, true)) {
    expect(read / speed).toBeGreaterThan(0.8);
    expect(read / speed).toBeLessThan(1.2);
  }
  // Silence counts as a stop after 3 seconds or twice the longest gap, whichever is more: with
  // gaps of 8 seconds after 16, and this waits 27.
  expect(readFor(3_000 + 3 * gap, false).at(-1)).toBe(0);
  readFor(3_000 + 9 * gap, true);
  expect(meter.read() / speed).toBeGreaterThan(0.8);
});
