// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { zvProgress } from '@shared/ui';
import { zvProgressBox } from './index';

beforeEach(() => vi.useFakeTimers());
// The line and the dialog outlive a test, so both are hidden, and pending timers run out before
// the real clock returns.
afterEach(() => {
  zvProgress.hide();
  zvProgressBox.hide();
  vi.runAllTimers();
  vi.useRealTimers();
});

const lines = () =>
  [...document.querySelectorAll('.zv-progress')].map((line) => line.textContent?.trim());

it('keeps one line, which the next piece of work takes over at once', async () => {
  zvProgress.show('正在删除', 10);
  zvProgress.update(3);
  zvProgress.show('正在移动', 20);
  await nextTick();
  // The second `show` brings only its total of 20; the message and the count of 3 stay.
  expect(lines()).toEqual(['正在删除 3/20']);

  // The two waits add up to 3000 ms, longer than a hidden line lasts below, so the new `show` must
  // outlive the earlier `hide`.
  zvProgress.hide();
  vi.advanceTimersByTime(1500);
  zvProgress.show('正在复制', '%');
  zvProgress.update(150);
  vi.advanceTimersByTime(1500);
  await nextTick();
  expect(lines()).toEqual(['正在复制 100%']);

  zvProgress.hide();
  vi.advanceTimersByTime(2000);
  expect(lines()).toEqual([]);
  expect(() => zvProgress.update(1)).toThrow('zv-progress not inited');
});

it('leaves the dialog open until its work says so', async () => {
  const cancel = vi.fn();
  zvProgressBox.show({ title: '解压', msg: '正在解压', total: '%', cancel });
  zvProgressBox.update(45);
  await nextTick();
  const dialog = document.querySelector('[role=dialog]')!;
  expect(dialog.textContent).toContain('正在解压(45%)');
  // The click only calls `cancel`; closing is left to `hide`, which removes the dialog without
  // waiting for a tick.
  dialog.querySelector('button')!.click();
  expect(cancel).toHaveBeenCalledOnce();
  expect(zvProgressBox.isProgressing()).toBe(true);
  zvProgressBox.hide();
  expect(document.querySelector('[role=dialog]')).toBeNull();
});
