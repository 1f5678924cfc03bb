// @vitest-environment happy-dom
import { shallowMount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { computed } from 'vue';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { keepListed } from './keepListed';

it('lists anew when an upload pauses, and now and then while it goes on', () => {
  startTestWindow();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const loadFiles = vi.fn();
  Object.assign(store.state.userInfo, { nick_name: 'mira', loaded: true });
  store.registerModule('doc', { namespaced: true, actions: { loadFiles } } as never);
  const setup = () => {
    keepListed({ alias: 'doc', activated: computed(() => true) });
    return () => null;
  };
  const view = shallowMount({ setup }, { global: { plugins: [store] } });
  // Mounting already lists once, as the view is active and the user loaded; the counts below start
  // after that.
  loadFiles.mockClear();

  // Ten changes a second, 100 ms apart: each comes before the 500 ms of quiet are over and puts
  // the listing off again.
  const uploadFor = (seconds: number) => {
    for (let file = 0; file < seconds * 10; file += 1) {
      emitter.emit('files:changed');
      vi.advanceTimersByTime(100);
    }
  };
  uploadFor(4);
  expect(loadFiles).not.toHaveBeenCalled();
  // The last change came at 3.9 s, so the quiet ends at 4.4 s, within these 500 ms.
  vi.advanceTimersByTime(500);
  expect(loadFiles).toHaveBeenCalledTimes(1);
  // Without a pause the longest wait decides: it lists 5 s and 10 s into this upload, which makes
  // three with the one before.
  uploadFor(11);
  expect(loadFiles).toHaveBeenCalledTimes(3);
  view.unmount();
});
