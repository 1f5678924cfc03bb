/*
 * Checks which rules reach which installed version, user and kind of check. `check` assumes an
 * installed 5.2.1611 and an automatic check, so a case states only what differs.
 */
import { expect, it } from 'vitest';
import { matches, type UpdateRule } from './updateRules';

const check = (rule: UpdateRule, uid?: number | string, auto = true, version = '5.2.1611') =>
  matches(rule, { uid, version, auto });
const newer = { version: '5.2.1612' };
/**
 * Of the numbers below, 123 leaves 3 and 9755372257 leaves 7, so both are offered the update; 124
 * leaves 4 and is not.
 */
const someUsers = { ...newer, uid_modulus: 10, uid_modulo_result: [3, 7] };

it.each<[string, UpdateRule, boolean]>([
  ['a newer version', newer, true],
  ['the installed version', { version: '5.2.1611' }, false],
  ['the installed version with a zero more', { version: '5.2.1611.0' }, false],
  ['a longer version', { version: '5.2.1611.1' }, true],
  ['numbers, not texts', { version: '5.10' }, true],
  ['no version', {}, false],
  ['a version that is no number', { version: '5.x.2000' }, false],
  ['up to the installed one', { ...newer, app_max_version: '5.2.1611' }, true],
  ['up to an older one', { ...newer, app_max_version: '5.2.1610' }, false],
  ['from a newer one', { ...newer, app_min_version: '5.2.1612' }, false],
  ['nothing said about bounds', { ...newer, app_min_version: null, uid_modulus: null }, true],
])('matches by version: %s', (_name, rule, expected) => {
  expect(check(rule)).toBe(expected);
});

it.each([
  [123, true],
  ['9755372257', true],
  [124, false],
  [0, false],
  ['', false],
  [undefined, false],
])('offers an update to some users first: %s', (uid, expected) => {
  expect(check(someUsers, uid)).toBe(expected);
  // Without remainders the rule has no limit on users, so even 0 and a missing number match.
  expect(check({ ...someUsers, uid_modulo_result: [] }, uid)).toBe(true);
});

it('keeps an update from automatic checks, or from the user’s own', () => {
  expect([check({ ...newer, auto: false }), check({ ...newer, auto: false }, 1, false)]).toEqual([
    false,
    true,
  ]);
  expect([
    check({ ...newer, manual: false }),
    check({ ...newer, manual: false }, 1, false),
  ]).toEqual([true, false]);
});
