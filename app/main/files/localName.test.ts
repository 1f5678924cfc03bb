/*
 * Checks which local names cloud items get on each system, which names are refused, and how too
 * long ones are shortened.
 */
import { describe, expect, it } from 'vitest';
import { CloudNameError, localName, numberedName } from './localName';

describe('localName', () => {
  it.each<[NodeJS.Platform, string, string]>([
    ['linux', 'a:b?.txt', 'a:b?.txt'],
    ['linux', '../../etc/passwd', '.._.._etc_passwd'],
    ['linux', '..\\up', '..\\up'],
    ['darwin', 'a/b', 'a_b'],
    ['win32', '..\\..\\a:b?.txt', '.._.._a_b_.txt'],
    ['win32', 'con.txt', 'con_.txt'],
    ['win32', 'name. ', 'name__'],
  ])('keeps on %s the item "%s" as %s', (platform, name, kept) => {
    expect(localName(name, platform)).toBe(kept);
  });

  it.each<[NodeJS.Platform, string]>([
    ['linux', ''],
    ['linux', '.'],
    ['linux', '..'],
    ['win32', '..'],
    ['win32', ' . '],
  ])('refuses on %s the name "%s"', (platform, name) => {
    expect(() => localName(name, platform)).toThrow(CloudNameError);
  });

  it('cuts nothing from a name that a file can have, and of a longer one the end of its base', () => {
    // Linux counts bytes: 83 × 3 + 1 + 5 = 255 just fits. One more 长 makes 258, so `a` goes (257),
    // then one 长 (254).
    const longest = `${'长'.repeat(83)}a.docx`;
    expect(localName(longest, 'linux')).toBe(longest);
    expect(localName(`长${longest}`, 'linux')).toBe(`${'长'.repeat(83)}.docx`);
  });
});

// "(12)" takes four bytes, which leaves 251 for the folder. The second keeps 82 letters, as 82 × 3
// + 7 = 253. The third's ending exceeds 60 letters, so it counts as base and the number goes last.
it.each([
  ['a', true, 'a'.repeat(255), `${'a'.repeat(251)}(12)`],
  ['a file with an ending', false, `${'长'.repeat(84)}.md`, `${'长'.repeat(82)}(12).md`],
  ['what only looks like one', false, `a.${'b'.repeat(253)}`, `a.${'b'.repeat(249)}(12)`],
])('numbers the longest name of %s', (_what, isFolder, name, numbered) => {
  expect(numberedName(name, 12, isFolder, 'linux')).toBe(numbered);
});
