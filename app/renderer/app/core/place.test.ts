// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { showWhile, zvContextmenu, zvProgress, zvToast } from '@shared/ui';
import { startLeading } from './place';
import { placeIn } from './testWindow';

it('leads to what was asked for last, and tells who has left what did not open', () => {
  // startLeading reads zvToast.info when it is called, so the spy must be in place before the
  // first wish starts.
  const say = vi.spyOn(zvToast, 'info').mockImplementation(() => {});
  const startIn = (name: string, isThere: boolean) =>
    startLeading(placeIn('disk', { isCurrent: () => isThere }), name);
  const [first, second] = [startIn('a.pdf', true), startIn('b.pdf', true)];
  // The calls run from left to right. b.pdf was asked for last, so a.pdf is refused both before
  // and after it, and asking does not use up the right to lead. An outdated wish fails before its
  // place is asked, hence no notice.
  expect([first(), second(), first()]).toEqual([false, true, false]);
  expect(say).not.toHaveBeenCalled();
  expect(startIn('c.pdf', false)()).toBe(false);
  expect(say.mock.calls).toEqual([['您已离开，“c.pdf”未打开']]);
});

const press = (key: string, target: Element = document.body) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));

it('no longer awaits what Escape has given up, and says nothing of it', () => {
  const say = vi.spyOn(zvToast, 'info').mockClear();
  const field = document.body.appendChild(document.createElement('input'));
  const start = () => startLeading(placeIn('disk'), 'a.pdf');
  const mayLead = start();
  press('a');
  // That one only gives up what is being written.
  press('Escape', field);
  expect(mayLead()).toBe(true);
  const isGivenUp = start();
  press('Escape');
  // isGivenUp() has to run before start(): the newer wish would refuse it as well, and the false
  // would no longer prove the Escape. The new wish holds a fresh signal, so it may lead.
  expect([isGivenUp(), start()()]).toEqual([false, true]);
  expect(say).not.toHaveBeenCalled();
});

it('closes an open menu by Escape wherever the keyboard is, and gives up nothing with it', () => {
  const mayLead = startLeading(placeIn('disk'), 'a.pdf');
  const hide = vi.fn();
  for (const target of ['.zv-contextmenu', '.zv-menu-item', 'body']) {
    const items = [{ name: '刷新', method: 'refresh' }];
    zvContextmenu.show({ items, position: { x: 0, y: 0 }, hide });
    press('Escape', document.querySelector(target)!);
  }
  // Each round's Escape finds a menu as the top layer, so the listener in place.ts returns before
  // it aborts the wait.
  expect([hide.mock.calls.length, mayLead()]).toEqual([3, true]);
  press('Escape');
  expect(mayLead()).toBe(false);
});

it('shows what Escape has given up no longer, but what is still carried out', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const signs: boolean[] = [];
  const look = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds);
    signs.push(zvProgress.isProgressing());
  };
  const answer = () => new Promise((resolve) => setTimeout(resolve, 5000));
  startLeading(placeIn('disk'), 'a.pdf');
  void showWhile(answer());
  await look(1500);
  press('Escape');
  await look(10);
  void showWhile(answer());
  await look(1500);
  press('Escape');
  await look(10);
  await look(5000);
  // The looks fall at 1500, 1510, 3010, 3020 and 8020 ms. The first Escape ends the sign of the
  // first answer. The second answer began at 1510 without startLeading, so it outlasts the next
  // Escape and ends at 6510.
  expect(signs).toEqual([true, false, true, true, false]);
  vi.useRealTimers();
});
