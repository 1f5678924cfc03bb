/*
 * Checks how drags reach the monitor and how its answers come back, with fake monitors that have
 * only some of the calls.
 */
import { expect, it, vi } from 'vitest';
import type { EventMonitor } from '@native/api/monitor';
import { ShellNotifier } from './shellNotifier';

it('tells where items were dropped on a Mac, and registers for it once', () => {
  const monitor = { registerDragCallback: vi.fn(), startDrag: vi.fn() } satisfies EventMonitor;
  const notifier = new ShellNotifier(monitor, () => 'window', 'darwin');
  const dropped = vi.fn();
  notifier.NotifyChangeTargetPath(dropped);
  notifier.NotifyChangeStart('a.url', 'png', 10, 20);
  notifier.NotifyChangeStart('b.url', 'png', 10, 20);
  expect(monitor.registerDragCallback).toHaveBeenCalledOnce();
  expect(monitor.startDrag).toHaveBeenLastCalledWith('window', 'b.url', 'png', 10, 20);
  // The first callback gets a percent-encoded file address, to be split into name and folder; the
  // fourth answers whether a drop is accepted, false until told otherwise.
  const [drop, , , accepts] = monitor.registerDragCallback.mock.calls[0];
  drop('file:///Users/mira/My%20Files/%E7%85%A7%E7%89%87/b.url');
  expect(dropped).toHaveBeenCalledWith('b.url', '/Users/mira/My Files/照片');
  expect(accepts(1, 2)).toBe(false);
  notifier.NotifyDragAcceptCallback(true);
  expect(accepts(1, 2)).toBe(true);
});

it('asks only for what the monitor offers elsewhere', () => {
  // It offers nothing for an end, and telling of one must not throw.
  const monitor = { notifyChangeStart: vi.fn() } satisfies EventMonitor;
  const notifier = new ShellNotifier(monitor, () => '', 'win32');
  notifier.NotifyChangeStart('a.url');
  notifier.NotifyChangeEnd('a.url');
  expect(monitor.notifyChangeStart).toHaveBeenCalledWith('a.url');
});
