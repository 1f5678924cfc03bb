/*
 * Runs joinChanges over a table of cases, each a test of its own: a text, the user's version of
 * it, somebody else's, and the text that joins both. `undefined` stands where the two changes
 * overlap and no join is possible.
 */
import { expect, it } from 'vitest';
import { joinChanges } from './joinChanges';

// In `<p>a</p>` both versions insert at offset 4 and replace nothing, so neither change comes
// first and the other's is put before the user's: `a y x`.
it.each([
  [
    'in two places',
    '<p>a</p><p>b</p>',
    '<p>ax</p><p>b</p>',
    '<p>a</p><p>by</p>',
    '<p>ax</p><p>by</p>',
  ],
  ['in one place', '<p>a</p>', '<p>a x</p>', '<p>a y</p>', '<p>a y x</p>'],
  [
    'as lines of their own',
    '<p>a</p>',
    '<p>a</p><p>x</p>',
    '<p>a</p><p>y</p>',
    '<p>a</p><p>y</p><p>x</p>',
  ],
  ['in a line and behind it', '<p>a</p>', '<p>ax</p>', '<p>a</p><p>ay</p>', '<p>ax</p><p>ay</p>'],
  ['beside an entity', 'a &lt; b', 'a &lt;&gt; b', 'a &lt; bc', 'a &lt;&gt; bc'],
  ['beside a sign of two halves', '😀', '😁😀', '😀b', '😁😀b'],
  ['into what was empty', '<p><br></p>', '<p>x</p>', '<p><br></p><p>y</p>', '<p>x</p><p>y</p>'],
  ['before what the other has replaced', 'a b', 'a xb', 'a c', 'a xc'],
  ['where one has deleted', 'a b c', 'a c', 'a b c d', 'a c d'],
  ['in the same words', 'a b c', 'a x c', 'a y c', undefined],
  ['in what the other has deleted', '<p>a</p><p>b</p>', '<p>a</p><p>bx</p>', '<p>a</p>', undefined],
  ['to the same', 'a', 'ab', 'ab', 'ab'],
])('joins what two have written %s', (_where, before, own, others, joined) => {
  expect(joinChanges(before, own, others)).toBe(joined);
});
