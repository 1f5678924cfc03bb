// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { navModule } from '@frame/navModule';
import ZvGlobalSearchBar from '@frame/ZvGlobalSearchBar.vue';
import { searchModule } from './searchModule';
import ZvSearchPanel from './ZvSearchPanel.vue';

it('searches once more for a keyword of the panel, and closes the panel over the hits', async () => {
  startTestWindow({
    loginInfo: { uin: '7' },
    'sdk.disk.fileSearchbyKeyWord': async () => ({ finish_flag: true }),
  });
  // The bar and the panel share these two modules, which is how a click in one reaches the other.
  store.registerModule('nav', navModule);
  store.registerModule('search', searchModule);
  // onSearch returns at once while the user info is not loaded.
  Object.assign(store.state.userInfo, { loaded: true });
  // Keeps the focus on the box from asking for search tips, which the test window does not answer.
  Object.assign(store.state.search!, { tagListLoaded: true });
  const global = { plugins: [store] };
  const box = mount(ZvGlobalSearchBar, { global, attachTo: document.body });
  const place = box.get<HTMLElement>('.lazy_person-search-pannel');
  const panel = mount(ZvSearchPanel, { global, attachTo: place.element });
  const field = box.get('input');

  await field.setValue('plan');
  await field.trigger('keydown', { key: 'Enter' });
  await flushPromises();
  await field.trigger('click');
  // Typed but not searched: the click on the panel's keyword has to replace it, so the field must
  // end with 'plan' and not 'pla'.
  await field.setValue('pla');
  expect(place.isVisible()).toBe(true);
  await panel.get('.search-line button').trigger('click');
  await flushPromises();
  expect([place.isVisible(), field.element.value]).toEqual([false, 'plan']);
});
