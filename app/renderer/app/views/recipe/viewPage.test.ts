// @vitest-environment happy-dom
import { flushPromises, shallowMount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ref } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import ViewPage from './ViewPage.vue';

function registerView(parts: object): void {
  store.registerModule('recent', { namespaced: true, ...parts } as never);
  onTestFinished(() => store.unregisterModule('recent'));
}

it('asks again for what failed when the user comes back, unless the view does so itself', async () => {
  startTestWindow();
  const isShown = ref(true);
  const retryLoad = vi.fn();
  registerView({ getters: { activated: () => isShown.value }, actions: { retryLoad } });
  const page = shallowMount(ViewPage, {
    props: {
      alias: 'recent',
      hasItems: false,
      hasLoadDone: false,
      hasFailed: true,
      focusItems: () => {},
    },
    global: { plugins: [store], directives: { dragdrop: () => {} } },
  });
  async function comeBack(hasFailed: boolean): Promise<void> {
    isShown.value = false;
    await flushPromises();
    isShown.value = true;
    await page.setProps({ hasFailed });
    await flushPromises();
  }

  await comeBack(true);
  expect(retryLoad).toHaveBeenCalledTimes(1);
  await comeBack(false);
  expect(retryLoad).toHaveBeenCalledTimes(1);
});

it.each(['remove', 'realRemove'])('answers the Delete key on the items by "%s"', async (method) => {
  startTestWindow();
  registerView({ getters: { activated: () => true } });
  const entry = { name: '删除', method };
  const page = shallowMount(ViewPage, {
    props: {
      alias: 'recent',
      toolbarItems: [{ name: '还原', method: 'restore' }, entry],
      hasItems: true,
      hasLoadDone: true,
      hasFailed: false,
      focusItems: () => {},
    },
    slots: { default: '<ul></ul>' },
    global: { plugins: [store], directives: { dragdrop: () => {} } },
  });
  await page.get('ul').trigger('keydown', { key: 'Delete' });
  expect(page.emitted('toolbarClick')).toEqual([[method, entry]]);
});
