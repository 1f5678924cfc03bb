/*
 * Checks that numbered copies keep within `LONGEST_NAME`, that unseen names are refused and that a
 * free number takes few look-ups.
 */
import { expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import { checkName, freeName, LONGEST_NAME } from './names';

it('numbers a taken name whose ending leaves no room for the number', () => {
  // 2 + 84 × 3 = 254 bytes, 253 of them the ending; with `(1)` that makes 256, so the ending is
  // cut too.
  const name = `1.${'云'.repeat(84)}`;
  const taken = new Set([name]);
  for (let copy = 0; copy < 12; copy += 1) taken.add(freeName(name, (other) => taken.has(other)));
  expect(taken.size).toBe(13);
  for (const given of taken) expect(Buffer.byteLength(given)).toBeLessThanOrEqual(LONGEST_NAME);
});

it.each([' ', '\u3000', '\u200b\u202e', '\u3164', '\u2800'])(
  'takes the unseen name %j for none',
  (name) => {
    expect(() => {
      checkName(name);
    }).toThrow(new Refusal(resultCodes.nameEmpty));
    expect(() => {
      checkName(`${name}a`);
    }).not.toThrow();
  },
);

it('finds a free number among very many taken ones with few look-ups', () => {
  let lookUps = 0;
  const isTaken = (name: string) => {
    lookUps += 1;
    return Number(/\d+/.exec(name)?.[0] ?? 0) <= 3000;
  };
  expect(freeName('a.txt', isTaken)).toBe('a(3001).txt');
  // It takes 36: the name, 1 to 16, eight doublings up to 4096, then eleven halvings.
  expect(lookUps).toBeLessThan(50);
});
