// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestWindow } from './testWindow';
import { guardWork } from './unsavedWork';

it('tells the main process also of work that was there before its guard', () => {
  const emit = vi.fn();
  startTestWindow({ on: () => {}, emit });
  vi.stubGlobal('navigation', new EventTarget());
  guardWork({ isThere: () => true, save: () => Promise.resolve() });
  expect(emit.mock.calls).toEqual([['zv:unsavedWork', true]]);
});
