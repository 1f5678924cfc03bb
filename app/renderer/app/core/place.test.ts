// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { zvToast } from '@shared/ui';
import { mayLead } from './place';
import { placeIn } from './testWindow';

it('tells who has left what did not open, but not who asked twice for what did', () => {
  const say = vi.spyOn(zvToast, 'info').mockImplementation(() => {});
  const lead = (name: string, since: number, isThere: boolean) =>
    mayLead(placeIn('disk', { since, isCurrent: () => isThere }), name);
  expect(lead('a.pdf', 0, true)).toBe(true);
  expect(lead('a.pdf', 0, false)).toBe(false);
  expect(say).not.toHaveBeenCalled();
  expect(lead('b.pdf', 0, false)).toBe(false);
  expect(lead('a.pdf', Infinity, false)).toBe(false);
  expect(say.mock.calls).toEqual([['您已离开，“b.pdf”未打开'], ['您已离开，“a.pdf”未打开']]);
});
