// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { namespace } from '@shared/requests/diskServices';
import type { ItemEntry } from '@views/recipe';
import { controlModule } from './control';
import { defineModule } from './defineModule';
import { emitter } from './emitter';
import { createWindowStore, store } from './store';

/** Never run: the compiler is the test. */
export function misspeltNames(): void {
  // @ts-expect-error no such module
  void store.state.dsik;
  // @ts-expect-error the view may never have been opened
  void store.state.disk.curNode;
  // @ts-expect-error no such view
  store.view('dsik');
  // @ts-expect-error no such getter
  void store.getters['userInfo/laoded'];
  // @ts-expect-error no such mutation
  store.commit('control/trigerSearching', { searching: true });
  // @ts-expect-error another payload
  store.commit('control/triggerSearching', true);
  // @ts-expect-error no such action
  void store.dispatch('userInfo/logotu');
  // @ts-expect-error no such event
  emitter.emit('operator:acton', 'remove');
  // @ts-expect-error no such operation
  emitter.emit('operator:action', 'remvoe');
  // @ts-expect-error no such kind of document
  emitter.emit('operator:action', 'createDocument', 'pdf');
  // @ts-expect-error no such operation behind a menu entry
  void ({ name: '删除', method: 'remvoe' } satisfies ItemEntry);
  // @ts-expect-error no such space
  namespace('PERSNO');
  defineModule({
    state: () => ({ count: 0 }),
    getters: { twice: (state) => state.count * 2 },
    mutations: { add: (state, step: number) => void (state.count += step) },
    actions: {
      async grow({ commit, getters }) {
        commit('add', getters.twice);
        // @ts-expect-error no such mutation
        commit('dad', 1);
        // @ts-expect-error no such action
        await this.dispatch('gorw');
      },
    },
  });
}

it('reaches a module that is there, and leaves alone one that is not', () => {
  const own = createWindowStore();
  own.commitIfLoaded('control/setRecentNeedUpdate', true);
  own.view(undefined).dispatch('refresh');
  own.registerModule('control', controlModule);
  expect(own.state.control.recentNeedUpdate).toBe(false);
  own.commitIfLoaded('control/setRecentNeedUpdate', true);
  expect(own.state.control.recentNeedUpdate).toBe(true);
});
