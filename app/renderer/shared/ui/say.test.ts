// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { say, zvConfirm } from './index';

it('tells the last of what comes together, inside an open dialog, and keeps nothing', () => {
  vi.useFakeTimers();
  const heard = () => document.querySelector('[role=status]')?.textContent;
  say('开始上传');
  say('传输已完成');
  // Nobody hears a text that comes with its place.
  expect(heard()).toBe('');
  vi.advanceTimersByTime(500);
  expect(heard()).toBe('传输已完成');
  // What it names may be hidden by now.
  say('保险箱已锁定');
  expect(heard()).toBe('');
  vi.advanceTimersByTime(1500);
  expect(heard()).toBe('');

  zvConfirm.info({ title: '问题' });
  vi.advanceTimersByTime(1000);
  say('保险箱已锁定');
  vi.advanceTimersByTime(500);
  expect(document.querySelector('[role=dialog] [role=status]')?.textContent).toBe('保险箱已锁定');
  vi.useRealTimers();
});
