// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { accessActions, accessMutations, accessState } from './access';
import RetrieveBox from './dialogs/RetrieveBox.vue';
import MethodList from './steps/MethodList.vue';

it('calls no way of recovery unset that could not be fetched, and fetches it again', async () => {
  let isAway = true;
  startTestWindow({
    'relq.invoke': async () => {
      // Has the `ret` that the failure handler of `loadStrategy` logs.
      if (isAway) throw { ret: -101, msg: '' };
      // An empty strategy is a real answer, that nothing is set, and differs from a failed fetch.
      return { safe_strategy: {} };
    },
  });
  const module = { state: accessState, mutations: accessMutations, actions: accessActions };
  store.registerModule('safebox', { namespaced: true, ...module } as never);
  // Doesn't reject although the request fails. No strategy came before, so `isMissing.strategy`
  // stays set and the box offers to load again.
  await store.dispatch('safebox/loadStrategy');
  const box = mount(RetrieveBox, { global: { plugins: [store] } });
  const ways = () => box.getComponent(MethodList).text();
  expect(ways()).not.toContain('未设置');
  isAway = false;
  await box.get('.load-failure button').trigger('click');
  // Lets the repeated request and the rendering after it finish before the texts are read.
  await flushPromises();
  expect(ways()).toContain('未设置');
  expect(box.find('.load-failure').exists()).toBe(false);
});
