/*
 * Feeds page events to `goOnLoading` through a fake session that keeps one listener for each event
 * name, and counts the reloads.
 */
import { expect, it, vi } from 'vitest';
import type { BrowserPage } from './browser';
import { goOnLoading } from './goOnLoading';

it('goes on as often as the user stops it, and leaves a page alone that is there', () => {
  const listeners = new Map<string, (event: unknown) => void>();
  const session = { on: (name: string, listener: never) => listeners.set(name, listener) };
  const reload = vi.fn();
  goOnLoading({ session, targetId: 'top' } as unknown as BrowserPage, reload);
  // Returns all reloads so far, not just those of this event. The event has both `frame.id` and
  // `frameId`, since the listeners differ in which they read.
  const tell = (name: string, frame = 'top') => {
    listeners.get(`Page.${name}`)!({ frame: { id: frame }, frameId: frame });
    return reload.mock.calls.length;
  };
  tell('frameNavigated');
  expect(tell('frameStoppedLoading', 'inner')).toBe(0);
  expect(tell('frameStoppedLoading')).toBe(1);
  // The reload is stopped before its page has come.
  expect(tell('frameStoppedLoading')).toBe(2);
  tell('frameNavigated');
  tell('loadEventFired');
  expect(tell('frameStoppedLoading')).toBe(2);
});
