/*
 * Runs each entry rule over good and bad texts together and expects just the good ones back, in
 * their order.
 */
import { expect, it } from 'vitest';
import { isMail, isNewPassword, isPhone } from './entryRules';

/**
 * Gives the same text twice, so length and characters alone decide.
 */
const isPassword = (text: string) => isNewPassword(text, text);

it.each([
  [isPassword, ['0000', 'a'.repeat(16)], ['abc', 'a'.repeat(17), 'ab cd']],
  [isPhone, ['13800138000', '1380013'], ['12800138000', '138001', '138001380001', '138 0013']],
  [
    isMail,
    ['a@ab.c', 'a..b@mail.ex-ample.org'],
    ['A@ab.c', 'a@b.c', 'a@example', 'a.@ab.c', 'a@b@ab.c', `${'a'.repeat(5000)}!`],
  ],
])('%o tells what may be entered', (accepts, good, bad) => {
  expect([...good, ...bad].filter(accepts)).toEqual(good);
});
