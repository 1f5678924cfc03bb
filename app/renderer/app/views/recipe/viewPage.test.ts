// @vitest-environment happy-dom
import { flushPromises, shallowMount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ref } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { zvToast, type MenuEntry } from '@shared/ui';
import ViewPage from './ViewPage.vue';

/**
 * The store is shared by the tests of this file, so the module goes when its test ends and the
 * next one can register the same name.
 */
function registerView(parts: object): void {
  store.registerModule('recent', { namespaced: true, ...parts } as never);
  onTestFinished(() => store.unregisterModule('recent'));
}

it('catches up once when it comes up or gets empty, and whenever the user or the service is back', async () => {
  startTestWindow();
  store.commit('userInfo/setLoaded', true);
  const isShown = ref(true);
  const catchUp = vi.fn();
  registerView({ getters: { activated: () => isShown.value }, actions: { catchUp } });
  const props = { alias: 'recent', hasItems: false, hasLoadDone: false, failure: true } as const;
  const page = shallowMount(ViewPage, {
    props: { ...props, focusItems: () => {} },
    global: { plugins: [store], directives: { dragdrop: () => {} } },
  });
  // Sets whether the view is shown, fires the window event if one is given, and answers how many
  // calls came since the last time: `splice(0)` empties the record as it counts it.
  const caughtUp = async (shown: boolean, event?: string) => {
    isShown.value = shown;
    if (event) window.dispatchEvent(new Event(event));
    await flushPromises();
    return catchUp.mock.calls.splice(0).length;
  };

  // `isShown` was true already, so this call comes from mounting and not from a change.
  expect(await caughtUp(true)).toBe(1);
  // A hidden page doesn't react to the connection; it asks when it is shown again, as the next
  // line expects.
  expect(await caughtUp(false, 'online')).toBe(0);
  expect(await caughtUp(true)).toBe(1);
  // The view stays shown here, so only the event can have caused the call.
  expect(await caughtUp(true, 'online')).toBe(1);

  await page.setProps({ hasItems: true, hasLoadDone: true });
  // Getting items is no reason to ask; only the change back to none is.
  expect(await caughtUp(true)).toBe(0);
  // The last item was deleted, but others may have come.
  await page.setProps({ hasItems: false });
  expect(await caughtUp(true)).toBe(1);
  // The page goes while its module is still registered, since that is removed only after the test
  // has finished.
  page.unmount();
});

function showItems(entry: MenuEntry) {
  startTestWindow();
  registerView({ getters: { activated: () => true } });
  return shallowMount(ViewPage, {
    props: {
      alias: 'recent',
      toolbarItems: [{ name: '还原', method: 'restore' }, entry],
      hasItems: true,
      hasLoadDone: true,
      focusItems: () => {},
    },
    slots: { default: '<ul></ul>' },
    global: { plugins: [store], directives: { dragdrop: () => {} } },
  });
}

it.each(['remove', 'realRemove'])('answers the Delete key on the items by "%s"', async (method) => {
  const entry = { name: '删除', method };
  // The entry stands behind "还原" in the toolbar, so the key has to find it by its method and not
  // by its position.
  const page = showItems(entry);
  await page.get('ul').trigger('keydown', { key: 'Delete' });
  expect(page.emitted('toolbarClick')).toEqual([[method, entry]]);
});

it('says that items are copied elsewhere, and what leads there', async () => {
  const say = vi.spyOn(zvToast, 'info').mockReturnValue();
  const page = showItems({ name: '跳转到目录', method: 'location' });
  await page.get('ul').trigger('keydown', { key: 'c', ctrlKey: true });
  await flushPromises();
  // The message quotes the name of the toolbar's `location` entry, so the user knows which button
  // to look for.
  expect(say.mock.calls).toEqual([['此处不能用快捷键复制，请先“跳转到目录”']]);
});
