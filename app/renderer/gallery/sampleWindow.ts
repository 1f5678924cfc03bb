import { createRouter, createMemoryHistory, type Router } from 'vue-router';
import { createStore, type Store } from 'vuex';
import { controlModule } from '@core/control';
import type { RootState } from '@core/store';
import { userInfoModule } from '@core/user/userInfo';
import { layoutModule, navModule } from '@frame';
import SampleDrive from './SampleDrive.vue';

/** A signed-in window whose views all show the same folder. */
export function sampleStore(): Store<RootState> {
  const store = createStore<RootState>({
    modules: {
      nav: navModule,
      userInfo: userInfoModule,
      layout: layoutModule,
      control: controlModule,
    },
  });
  store.registerModule('manager', {
    namespaced: true,
    getters: { runningTaskCnt: () => '2', managerState: () => 'uploading' },
  });
  Object.assign(store.state.userInfo, {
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
