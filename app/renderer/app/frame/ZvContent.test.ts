// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { nextTick } from 'vue';
import { createMemoryHistory, createRouter } from 'vue-router';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { zvContextmenu } from '@shared/ui';
import { navModule } from './navModule';
import ZvContent from './ZvContent.vue';

/**
 * Mounts the content at `/disk`, with a second route whose code comes from `loadDoc`, so that a
 * test decides when it arrives or whether it fails. The store outlives each test, so `nav` is
 * registered only if it is missing.
 */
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
  // The alias in the store and the route are set apart from each other. The tests use the time in
  // which they disagree.
  store.commit('nav/setCurModAlias', 'disk');
  return { content, router };
}

it('shows no view under the title of another whose code is still on its way', async () => {
  let arrive = () => {};
  // The executor runs at once, so `arrive` is the real one before anybody calls it.
  const code = new Promise<{ template: string }>((resolve) => {
    arrive = () => resolve({ template: '<p>文档</p>' });
  });
  const { content, router } = await openContent(() => code);
  // A hidden view stays in the document, so its text alone would not tell whether the user sees
  // it.
  const shownView = () => {
    const view = content.get('p').element;
    return getComputedStyle(view).visibility === 'hidden' ? '' : view.textContent;
  };
  expect(shownView()).toBe('全部');

  store.commit('nav/setCurModAlias', 'doc');
  expect(document.title).toBe('文档－MorvaneZyvo');
  // The push ends only when the code is there, so awaiting it before `arrive()` would hang.
  const opened = router.push('/disk/doc');
  await flushPromises();
  expect(shownView()).toBe('');
  arrive();
  await opened;
  await flushPromises();
  expect(shownView()).toBe('文档');
});

it('closes the menu of what is no longer shown, whoever has led away from it', async () => {
  await openContent(() => new Promise(() => {}));
  const open = (key: string) => ({ curNode: { getId: () => key } });
  store.registerModule('disk', { state: open('here') } as never);
  onTestFinished(() => store.unregisterModule('disk'));
  const closes: boolean[] = [];
  // The first replaces the node by another object with the same id, and the menu stays: the id
  // counts, not the object. Another id closes it, and so does another alias.
  for (const lead of [
    () => Object.assign(store.state.disk!, open('here')),
    () => Object.assign(store.state.disk!, open('elsewhere')),
    () => store.commit('nav/setCurModAlias', 'doc'),
  ]) {
    // Lets the watchers deal with the previous change first; otherwise they could close the menu
    // that is opened next.
    await nextTick();
    const hide = vi.fn();
    zvContextmenu.show({ items: [{ name: '重命名' }], position: { x: 0, y: 0 }, hide });
    lead();
    await nextTick();
    closes.push(hide.mock.calls.length > 0);
  }
  expect(closes).toEqual([false, true, true]);
});

it('says that the code of a view could not be loaded, and tries again', async () => {
  // Only the first load fails. What later ones give is set before the button is pressed.
  const loadDoc = vi.fn().mockRejectedValueOnce(new Error('gone'));
  const { content, router } = await openContent(loadDoc);
  store.commit('nav/setCurModAlias', 'doc');
  // The push may reject along with the loader; what matters is the message shown in place of the
  // view.
  await router.push('/disk/doc').catch(() => {});
  await flushPromises();
  expect(content.text()).toContain('加载失败');

  loadDoc.mockResolvedValue({ template: '<p>文档</p>' });
  await content.get('button').trigger('click');
  await flushPromises();
  // The whole text is compared, so the message has to be gone as well.
  expect(content.text()).toBe('文档');
});
