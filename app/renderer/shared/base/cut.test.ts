/*
 * Checks the limit on both sides of an emoji's second UTF-16 unit.
 */
import { expect, it } from 'vitest';
import { cut } from './cut';

it('halves no emoji', () => {
  expect(cut('夏天🌞.jpg', 3)).toBe('夏天');
  expect(cut('夏天🌞.jpg', 4)).toBe('夏天🌞');
});
