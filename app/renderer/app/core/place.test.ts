// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { zvToast } from '@shared/ui';
import { startLeading } from './place';
import { placeIn } from './testWindow';

it('leads to what was asked for last, and tells who has left what did not open', () => {
  const say = vi.spyOn(zvToast, 'info').mockImplementation(() => {});
  const startIn = (name: string, isThere: boolean) =>
    startLeading(placeIn('disk', { isCurrent: () => isThere }), name);
  const [first, second] = [startIn('a.pdf', true), startIn('b.pdf', true)];
  expect([first(), second(), first()]).toEqual([false, true, false]);
  expect(say).not.toHaveBeenCalled();
  expect(startIn('c.pdf', false)()).toBe(false);
  expect(say.mock.calls).toEqual([['您已离开，“c.pdf”未打开']]);
});

it('no longer awaits what Escape has given up, and says nothing of it', () => {
  const say = vi.spyOn(zvToast, 'info').mockClear();
  const field = document.body.appendChild(document.createElement('input'));
  const press = (key: string, target: Element = document.body) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  const start = () => startLeading(placeIn('disk'), 'a.pdf');
  const mayLead = start();
  press('a');
  // That one only gives up what is being written.
  press('Escape', field);
  expect(mayLead()).toBe(true);
  const isGivenUp = start();
  press('Escape');
  expect([isGivenUp(), start()()]).toEqual([false, true]);
  expect(say).not.toHaveBeenCalled();
});
