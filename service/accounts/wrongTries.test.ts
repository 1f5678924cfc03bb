/*
 * Checks how long `WrongTries` makes a guesser wait, with clocks that stand still or are moved by
 * hand. Five different guesses at one name are what first costs a second.
 */
import { expect, it } from 'vitest';
import { WrongTries } from './wrongTries';

it('takes what is repeated for one guess', () => {
  const tries = new WrongTries(() => 0);
  for (let count = 0; count < 9; count += 1) tries.add('net', 'mira', 'old');
  expect(tries.waitFor('net', 'mira')).toBe(0);
  // The nine equal tries count as one guess, and these four make it five.
  for (let count = 0; count < 4; count += 1) tries.add('net', 'mira', String(count));
  expect(tries.waitFor('net', 'mira')).toBe(1000);
});

it('lets nobody wait longer because the clock was set back', () => {
  let now = Date.UTC(2026, 0);
  const tries = new WrongTries(() => now);
  for (let count = 0; count < 5; count += 1) tries.add('net', 'mira');
  now -= 24 * 60 * 60 * 1000;
  // The clock is a day behind the last try, yet the wait is one second and not a day more.
  expect(tries.waitFor('net', 'mira')).toBe(1000);
  now += 1000;
  expect(tries.waitFor('net', 'mira')).toBe(0);
});

it('forgets nobody for the sake of ever new names, and keeps nobody else waiting', () => {
  const tries = new WrongTries(() => 0);
  const guessAt = (name: string) => tries.add('net', name, 'a');
  for (let count = 0; count < 5; count += 1) tries.add('net', 'mira', String(count));
  for (let count = 0; count < 20_000; count += 1) guessAt(`other ${count}`);
  expect(tries.waitFor('net', 'mira')).toBe(1000);
  // Flooding costs the network its free tries at new names, while other networks keep theirs.
  expect(tries.waitFor('net', 'never heard of')).toBeGreaterThan(1000);
  expect(tries.waitFor('another net', 'mira')).toBe(0);
});
