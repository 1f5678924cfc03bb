// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createStore, type ModuleTree } from 'vuex';
import { controlModule } from './control';
import type { RootState } from './store';

function makeStore() {
  const later = vi.fn();
  const modules = { control: controlModule, view: { namespaced: true, actions: { later } } };
  return {
    store: createStore<RootState>({ modules: modules as object as ModuleTree<RootState> }),
    later,
  };
}

it('dispatches the latest deferred action once, by its name', () => {
  const { store, later } = makeStore();
  const defer = (action: string) => store.commit('control/defer', { action, payload: 5 });
  defer('view/other');
  defer('view/later');
  store.commit('control/invoke', 'view/other');
  expect(later).not.toHaveBeenCalled();
  store.commit('control/invoke', 'view/later');
  store.commit('control/invoke', 'view/later');
  expect(later).toHaveBeenCalledOnce();
  expect(later.mock.calls[0]![1]).toBe(5);
  defer('view/later');
  store.commit('control/invoke');
  expect(store.state.control.deferAction).toBeNull();
});

it('marks the page at most once, so that a mark always ends', () => {
  const { store } = makeStore();
  document.body.className = 'own';
  store.commit('control/triggerNoteFullscreen', true);
  store.commit('control/triggerNoteFullscreen', true);
  store.commit('control/switchDiskMode', 'team');
  store.commit('control/switchDiskMode', 'team');
  expect(document.body.className).toBe('own fullscreen page-team');
  store.commit('control/triggerNoteFullscreen');
  store.commit('control/switchDiskMode', 'person');
  expect(document.body.className).toBe('own');
});

it('opens web addresses only', () => {
  const { store } = makeStore();
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  for (const address of ['https://a.test', 'javascript:alert(1)', 'file:///etc']) {
    store.commit('control/goLink', address);
  }
  expect(open.mock.calls).toEqual([['https://a.test']]);
});
