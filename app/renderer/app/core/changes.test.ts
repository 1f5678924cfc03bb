// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { driveSpace } from '@shared/spaces';
import { announce, showsItems } from './changes';
import { store } from './store';
import { startTestWindow } from './testWindow';

it('has the shown list follow when an upload pauses, and now and then while it goes on', () => {
  startTestWindow();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const catchUp = vi.fn();
  const parts = { getters: { activated: () => true }, actions: { catchUp } };
  store.registerModule('doc', { namespaced: true, ...parts } as never);
  showsItems('doc');

  const uploadFor = (seconds: number) => {
    for (let file = 0; file < seconds * 10; file += 1) {
      announce({ space: driveSpace, into: 'folder' });
      vi.advanceTimersByTime(100);
    }
  };
  uploadFor(4);
  expect(catchUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(500);
  expect(catchUp).toHaveBeenCalledTimes(1);
  uploadFor(11);
  expect(catchUp).toHaveBeenCalledTimes(3);
});
