/*
 * Checks that colours vary between names and that white text keeps a contrast above 4.5 on each.
 */
import { expect, it } from 'vitest';
import { personColour } from './personColour';

/** As the guidelines for accessible pages count it. */
function contrastWithWhite(colour: string): number {
  const [red, green, blue] = [1, 3, 5]
    .map((start) => parseInt(colour.slice(start, start + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
  // White has a luminance of 1, hence 1.05 above; black would give 1.05 / 0.05 = 21.
  return 1.05 / (0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05);
}

it('has several colours, with white letters readable on each', () => {
  const colours = new Set(Array.from('一二三四五六七八九十abcdefghij', personColour));
  expect(colours.size).toBeGreaterThan(4);
  for (const colour of colours) expect(contrastWithWhite(colour)).toBeGreaterThan(4.5);
});
