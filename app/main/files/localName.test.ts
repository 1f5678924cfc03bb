import { describe, expect, it } from 'vitest';
import { CloudNameError, localName } from './localName';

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

  it('leaves room for endings in names that are too long for a file', () => {
    const kept = localName(`${'长'.repeat(100)}.docx`, 'linux');
    expect(Buffer.byteLength(kept)).toBeLessThan(240);
    expect(kept.endsWith('长.docx')).toBe(true);
    const numbered = kept.replace('.docx', '(12).docx');
    expect(localName(numbered, 'linux')).toBe(numbered);
  });
});
