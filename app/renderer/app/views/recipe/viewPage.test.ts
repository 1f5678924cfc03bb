// @vitest-environment happy-dom
import { flushPromises, shallowMount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { ref } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import ViewPage from './ViewPage.vue';

it('asks again for what failed when the user comes back, unless the view does so itself', async () => {
  startTestWindow();
  const isShown = ref(true);
  const retryLoad = vi.fn();
  store.registerModule('recent', {
    namespaced: true,
    getters: { activated: () => isShown.value },
    actions: { retryLoad },
  } as never);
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
