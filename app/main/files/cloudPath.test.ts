/*
 * Checks how the name of a cloud item becomes a path in a local folder: what is replaced on each
 * platform, which names are refused and how long ones are cut.
 */
import { posix } from 'node:path';
import { describe, expect, it } from 'vitest';
import { cloudPath, CloudNameError } from './cloudPath';

describe('cloudPath', () => {
  // A backslash separates folders on win32 and is replaced there; on linux it is an ordinary
  // letter and stays.
  it.each<[NodeJS.Platform, string, string, string]>([
    ['linux', '/down', 'a:b?.txt', '/down/a:b?.txt'],
    ['linux', '/down', '../../etc/passwd', '/down/.._.._etc_passwd'],
    ['linux', '/down/', '..\\up', '/down/..\\up'],
    ['darwin', '/down', 'a/b', '/down/a_b'],
    ['win32', 'D:\\', '..\\..\\a:b?.txt', 'D:\\.._.._a_b_.txt'],
    ['win32', 'C:\\down', 'con.txt', 'C:\\down\\con_.txt'],
    ['win32', 'C:\\down', 'name. ', 'C:\\down\\name__'],
  ])('keeps on %s in %s the item "%s" as %s', (platform, folder, name, path) => {
    expect(cloudPath(folder, name, platform)).toBe(path);
  });

  it.each<[NodeJS.Platform, string]>([
    ['linux', ''],
    ['linux', '.'],
    ['linux', '..'],
    ['win32', '..'],
    ['win32', ' . '],
  ])('refuses on %s the name "%s"', (platform, name) => {
    expect(() => cloudPath('/down', name, platform)).toThrow(CloudNameError);
  });

  it('leaves room for endings in names that are too long for a file', () => {
    // Each of the 100 characters takes three bytes in UTF-8, so the name has 300 bytes before its
    // ending.
    const path = cloudPath('/down', `${'长'.repeat(100)}.docx`, 'linux');
    expect(Buffer.byteLength(path)).toBeLessThan(245);
    expect(path.endsWith('长.docx')).toBe(true);
    // The cut name has room for "(12)", so the numbered name passes through again unchanged.
    const numbered = path.replace('.docx', '(12).docx');
    expect(cloudPath('/down', posix.basename(numbered), 'linux')).toBe(numbered);
  });
});
