// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { ref } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { whenLoaded } from './whenLoaded';

it('leads nobody away who signs in again in place', async () => {
  startTestWindow({ loginInfo: { uin: '1' } });
  const run = vi.fn();
  const isDue = ref(true);
  const commit = async (mutation: 'setLoaded' | 'showLogin') => {
    store.commit(`userInfo/${mutation}`, true);
    // Vue runs the watcher inside `whenLoaded` in a microtask, so the helper gives up one turn
    // before the caller looks at `run`.
    await Promise.resolve();
  };
  whenLoaded(run, () => isDue.value);
  await commit('setLoaded');
  expect(run).toHaveBeenCalledOnce();
  await commit('showLogin');
  await commit('setLoaded');
  expect(run).toHaveBeenCalledOnce();
  // The false value has to last for one flush: if `isDue` went false and true within one turn, the
  // watcher would see no change and `run` would stay at one call.
  isDue.value = false;
  await Promise.resolve();
  isDue.value = true;
  await Promise.resolve();
  expect(run).toHaveBeenCalledTimes(2);
});
