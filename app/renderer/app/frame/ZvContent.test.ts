// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { createMemoryHistory, createRouter } from 'vue-router';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { navModule } from './navModule';
import ZvContent from './ZvContent.vue';

it('shows no view under the title of another whose code is still on its way', async () => {
  startTestWindow();
  store.registerModule('nav', navModule);
  let arrive = () => {};
  const code = new Promise<{ template: string }>((resolve) => {
    arrive = () => resolve({ template: '<p>文档</p>' });
  });
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { name: 'disk', path: '/disk', component: { template: '<p>全部</p>' } },
      { name: 'doc', path: '/disk/doc', component: () => code },
    ],
  });
  await router.push('/disk');
  const content = mount(ZvContent, {
    global: { plugins: [store, router], stubs: { ZvHeader: true } },
    attachTo: document.body,
  });
  const shownView = () => {
    const view = content.get('p').element;
    return getComputedStyle(view).visibility === 'hidden' ? '' : view.textContent;
  };
  expect(shownView()).toBe('全部');

  store.commit('nav/setCurModAlias', 'doc');
  const opened = router.push('/disk/doc');
  await flushPromises();
  expect(shownView()).toBe('');
  arrive();
  await opened;
  await flushPromises();
  expect(shownView()).toBe('文档');
});
