import { expect, it } from 'vitest';
import { selectFirst } from './paging';

it('selects the items that a sort would put first', () => {
  const compare = (left: number, right: number) => left - right;
  for (const length of [0, 1, 2, 3, 10, 257]) {
    const list = Array.from({ length }, (_, index) => (index * 7919) % 83);
    for (const [start, count] of [
      [0, 0],
      [0, 1],
      [1, 1],
      [3, 7],
      [100, 100],
      [0, 1000],
    ]) {
      const selected = selectFirst(start, count, list, compare).sort(compare);
      expect(selected).toEqual([...list].sort(compare).slice(0, start + count));
    }
  }
  expect(selectFirst(1, 1, [3, 2, 1])).toEqual([3, 2]);
});
