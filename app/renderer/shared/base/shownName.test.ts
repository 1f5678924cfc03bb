/*
 * Checks names whose real ending is disguised or pushed out of sight, beside harmless ones that
 * must stay as they are.
 */
import { expect, it } from 'vitest';
import { nameEnding, shownName } from './shownName';

it.each([
  ['invoice\u202efdp.exe', 'invoice�fdp.exe', '.exe'],
  ['a\u2067b\u200f.txt\u200b', 'a�b�.txt�', '.txt�'],
  ['a.pdf\n\u2028\u3164\u2800.exe', 'a.pdf����.exe', '.exe'],
  ['👨‍👩‍👧 ❤️ 合影.tar.gz', '👨‍👩‍👧 ❤️ 合影.tar.gz', '.gz'],
  ['a.pdf\u3000\u3000\u2003.exe', 'a.pdf .exe', '.exe'],
  ['计划\t草稿.txt', '计划 草稿.txt', '.txt'],
  ['a.pdf.exe. ', 'a.pdf.exe. ', '.exe. '],
  ['2024.年度总结', '2024.年度总结', ''],
  ['.profile', '.profile', ''],
  ['1. 第一章 开始', '1. 第一章 开始', ''],
  ['a.pdf\t\t\t.exe', 'a.pdf .exe', '.exe'],
])('shows %j as %j, ending in %j', (name, shown, ending) => {
  // The ending is read from the shown name, so a hidden character behind '.txt' appears in it as a
  // mark.
  expect([shownName(name), nameEnding(shownName(name))]).toEqual([shown, ending]);
});
