/*
 * Compares the merged ranges with a plain array of one flag per byte, over random parts from a
 * fixed seed, so a failing run repeats exactly.
 */
import { expect, it } from 'vitest';
import { ByteRanges } from './byteRanges';

it('knows what is there and what is missing, in whatever order the parts came', () => {
  const size = 64;
  let seed = 7;
  const random = (limit: number) => (seed = (seed * 48_271) % 2_147_483_647) % limit;
  for (let round = 0; round < 300; round += 1) {
    const there = new Array<boolean>(size).fill(false);
    const ranges = new ByteRanges();
    for (let part = 0; part < 8; part += 1) {
      const from = random(size);
      // The length may be 0, which adds an empty part that must change nothing.
      const to = Math.min(size, from + random(12));
      ranges.add(from, to);
      there.fill(true, from, to);
    }
    const missing = new Array<boolean>(size).fill(true);
    for (const [from, to] of ranges.missing(size)) missing.fill(false, from, to);
    expect(missing).toEqual(there);
    expect(ranges.total).toBe(there.filter(Boolean).length);
    // With all 64 bytes there, the added false is found at 64, where indexOf would otherwise give
    // -1.
    expect(ranges.prefix).toBe([...there, false].indexOf(false));
    const restored = new ByteRanges(JSON.parse(JSON.stringify(ranges)));
    expect(restored.missing(size)).toEqual(ranges.missing(size));
  }
});
