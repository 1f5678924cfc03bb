// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { createMemoryHistory, createRouter } from 'vue-router';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { navModule } from './navModule';
import ZvContent from './ZvContent.vue';

async function openContent(loadDoc: () => Promise<{ template: string }>) {
  startTestWindow();
  if (!store.hasModule('nav')) store.registerModule('nav', navModule);
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { name: 'disk', path: '/disk', component: { template: '<p>全部</p>' } },
      { name: 'doc', path: '/disk/doc', component: loadDoc },
    ],
  });
  await router.push('/disk');
  const content = mount(ZvContent, {
    global: { plugins: [store, router], stubs: { ZvHeader: true } },
    attachTo: document.body,
  });
  store.commit('nav/setCurModAlias', 'disk');
  return { content, router };
}

it('shows no view under the title of another whose code is still on its way', async () => {
  let arrive = () => {};
  const code = new Promise<{ template: string }>((resolve) => {
    arrive = () => resolve({ template: '<p>文档</p>' });
  });
  const { content, router } = await openContent(() => code);
  const shownView = () => {
    const view = content.get('p').element;
    return getComputedStyle(view).visibility === 'hidden' ? '' : view.textContent;
  };
  expect(shownView()).toBe('全部');

  store.commit('nav/setCurModAlias', 'doc');
  expect(document.title).toBe('文档－MorvaneZyvo');
  const opened = router.push('/disk/doc');
  await flushPromises();
  expect(shownView()).toBe('');
  arrive();
  await opened;
  await flushPromises();
  expect(shownView()).toBe('文档');
});

it('says that the code of a view could not be loaded, and tries again', async () => {
  const loadDoc = vi.fn().mockRejectedValueOnce(new Error('gone'));
  const { content, router } = await openContent(loadDoc);
  store.commit('nav/setCurModAlias', 'doc');
  await router.push('/disk/doc').catch(() => {});
  await flushPromises();
  expect(content.text()).toContain('加载失败');

  loadDoc.mockResolvedValue({ template: '<p>文档</p>' });
  await content.get('button').trigger('click');
  await flushPromises();
  expect(content.text()).toBe('文档');
});
