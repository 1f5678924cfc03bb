import { createRouter, createMemoryHistory, type Router } from 'vue-router';
import type { Store } from 'vuex';
import { controlModule } from '@core/control';
import { store, type WindowStore } from '@core/store';
import { adModule } from '@features/promotions/adModule';
import { teamModule } from '@features/team';
import { userInfoModule } from '@core/user/userInfo';
import { layoutModule, navModule } from '@frame';
import SampleDrive from './SampleDrive.vue';

/** A signed-in window whose views all show the same folder. */
export function sampleStore(): WindowStore {
  store.registerModule('nav', navModule);
  store.registerModule('userInfo', userInfoModule);
  store.registerModule('layout', layoutModule);
  store.registerModule('control', controlModule);
  store.registerModule('ad', adModule);
  store.registerModule('team', teamModule);
  (store as unknown as Store<unknown>).registerModule('manager', {
    namespaced: true,
    state: () => ({}),
    getters: { runningTaskCnt: () => '2' },
  });
  Object.assign(store.state.userInfo, {
    loaded: true,
    nick_name: '林一',
    used_space: 19.2 * 2 ** 30,
    total_space: 50 * 2 ** 30,
  });
  return store;
}

export function sampleRouter(): Router {
  return createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:rest(.*)*', name: 'disk', component: SampleDrive }],
  });
}
