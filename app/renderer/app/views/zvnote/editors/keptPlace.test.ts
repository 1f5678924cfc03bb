/*
 * Checks keptPlace with texts in which a bar marks the cursor; the bar is taken out before the
 * call.
 */
import { expect, it } from 'vitest';
import { keptPlace } from './keptPlace';

it.each([
  ['behind its place', 'one|', 'one| two'],
  ['before its place', 'a b|c', 'new a b|c'],
  ['around its place', 'a b| c', 'x a|'],
])('keeps the cursor through a change %s', (_where, before, after) => {
  const place = before.indexOf('|');
  expect(keptPlace(before.replace('|', ''), after.replace('|', ''), place)).toBe(
    after.indexOf('|'),
  );
});
