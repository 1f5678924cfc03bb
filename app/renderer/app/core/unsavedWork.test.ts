// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestWindow } from './testWindow';
import { guardWork } from './unsavedWork';

it.each([true, false])('says what a quit waits for, and then how it ended (%s)', async (isDone) => {
  const emit = vi.fn();
  const on = vi.fn<(channel: string, listener: () => void) => void>();
  vi.stubGlobal('navigation', new EventTarget());
  // Only the first guarded work registers the quit listener, so each round needs a module whose
  // list is empty. The test window is imported after the reset too, to share the new store.
  vi.resetModules();
  const { startTestWindow: start } = await import('./testWindow');
  start({ on, emit });
  const { guardWork: guard } = await import('./unsavedWork');
  let finish = () => {};
  const batch = new Promise<boolean>((resolve) => (finish = () => resolve(isDone)));
  // Nothing counts as unsaved here, so the outcome depends on what save answers alone.
  guard({ isThere: () => false, save: () => batch });
  on.mock.calls[0]![1]();
  // The toast waits for PATIENCE, 1000 ms, so the poll needs a longer limit than that.
  await expect.poll(() => document.body.textContent, { timeout: 10_000 }).toContain('随后退出');
  expect(emit).not.toHaveBeenCalledWith('zv:workSaved', expect.anything());
  finish();
  await expect.poll(() => emit.mock.lastCall).toEqual(['zv:workSaved', isDone]);
});

it('tells the main process also of work that was there before its guard', () => {
  const emit = vi.fn();
  startTestWindow({ on: () => {}, emit });
  vi.stubGlobal('navigation', new EventTarget());
  guardWork({ isThere: () => true, save: () => Promise.resolve() });
  // The immediate watch reports at once, without any change of isThere.
  expect(emit.mock.calls).toEqual([['zv:unsavedWork', true]]);
});
