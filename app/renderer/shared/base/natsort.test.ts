/*
 * Checks the order both ways round: first whole lines of names that must come out as written, then
 * pairs with their exact result.
 */
import { describe, expect, it } from 'vitest';
import { natsort } from './natsort';

describe('natsort', () => {
  it.each([
    ['file2 file10'],
    ['a a1 a1b'],
    ['x9 x10'],
    ['0 1 a'],
    ['a007 a07 a8'],
    ['zebra 报告 文档'],
    ['a-2.txt a-10.txt'],
    ['5 0x10 50'],
    ['2019-12-1 2020-1-2'],
    ['カナ 漢字'],
  ])('puts %s in this order, whatever it was', (line) => {
    const names = line.split(' ');
    // Each sort starts from the opposite order, so a comparison that answered 0 throughout would
    // fail.
    expect([...names].reverse().sort(natsort())).toEqual(names);
    expect([...names].sort(natsort({ desc: true }))).toEqual([...names].reverse());
  });

  it.each([
    ['  abc ', 'ABC', 0],
    ['IMG', 'img', 0],
    ['', '0', -1],
    ['', ' ', 0],
    ['007', '7', 0],
  ])('compares "%s" with "%s" as %i', (first, second, result) => {
    expect(natsort()(first, second)).toBe(result);
    // `toBe` tells -0 from 0, and negating a result of 0 gives -0, which `|| 0` turns back.
    expect(natsort({ desc: true })(first, second)).toBe(-result || 0);
  });

  it('puts capitals first when the case counts', () => {
    expect(['img', 'IMG'].sort(natsort({ caseSensitive: true }))).toEqual(['IMG', 'img']);
  });
});
