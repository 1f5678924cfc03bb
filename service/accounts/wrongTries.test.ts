import { expect, it } from 'vitest';
import { WrongTries } from './wrongTries';

it('takes what is repeated for one guess', () => {
  const tries = new WrongTries(() => 0);
  for (let count = 0; count < 9; count += 1) tries.add('mira', 'old');
  expect(tries.waitFor('mira')).toBe(0);
  for (let count = 0; count < 4; count += 1) tries.add('mira', String(count));
  expect(tries.waitFor('mira')).toBe(1000);
});

it('lets nobody wait longer because the clock was set back', () => {
  let now = Date.UTC(2026, 0);
  const tries = new WrongTries(() => now);
  for (let count = 0; count < 5; count += 1) tries.add('mira');
  now -= 24 * 60 * 60 * 1000;
  expect(tries.waitFor('mira')).toBe(1000);
  now += 1000;
  expect(tries.waitFor('mira')).toBe(0);
});
