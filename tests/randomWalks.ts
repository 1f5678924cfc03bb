import { onTestFailed } from 'vitest';

/** The real ones: a test may have others. */
const { now } = Date;
const TIME = 1000;
/** On a slow machine they take longer. */
const FEWEST = 5;

/** Numbers from 0 to 1, the same ones for the same seed. */
export function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Takes as many walks as fit into a second, each time other ones, and names the seed of the one that fails. */
export async function walkAtRandom(walk: (random: () => number) => unknown): Promise<void> {
  const start = now();
  // To see a walk again, begin with its seed.
  let seed = start;
  onTestFailed(() => console.error(`The walk with the seed ${seed} went wrong`));
  for (; seed < start + FEWEST || now() < start + TIME; seed += 1) await walk(randomNumbers(seed));
}
