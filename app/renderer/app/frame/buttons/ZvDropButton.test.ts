// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { beforeEach, expect, it, vi } from 'vitest';
import { defineComponent, nextTick, ref } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { AccountStatus } from '@protocol/accountStatus';
import { navModule } from '../navModule';
import ZvCreateBtn from './ZvCreateBtn.vue';
import ZvDropButton from './ZvDropButton.vue';

const global = { plugins: [store] };
// The window is new for each test, but the store is shared, so the module is registered once and
// keeps its alias from test to test.
beforeEach(() => {
  startTestWindow();
  if (!store.hasModule('nav')) store.registerModule('nav', navModule);
});

// `detail` is the count of presses in a click: 0 when the keyboard caused it, 1 for a single press
// of the mouse. Only the first brings the focus back to the button.
it.each([
  ['has the keyboard again before a chosen entry acts', 0, 'BUTTON'],
  ['leaves the keyboard to the items after a press of the mouse', 1, 'BODY'],
])('%s', async (_, detail, holder) => {
  let focused: string | undefined;
  const owner = defineComponent({
    components: { ZvDropButton },
    setup() {
      const isOpen = ref(false);
      const choose = () => {
        isOpen.value = false;
        // Vue has not rendered the closed menu yet, so what is read here was settled before the
        // entry's own handler ran.
        focused = document.activeElement?.tagName;
      };
      return { isOpen, choose };
    },
    template: `<ZvDropButton v-model="isOpen" text="新建" icon="add">
      <button class="zv-menu-item" @click="choose">离线下载</button>
    </ZvDropButton>`,
  });
  const page = mount(owner, { attachTo: document.body, global });
  await page.get('button').trigger('click');
  const entry = page.get<HTMLElement>('.zv-menu-item');
  // `trigger` only sends the event and moves no focus, so the entry is focused by hand.
  entry.element.focus();
  await entry.trigger('click', { detail });
  expect(focused).toBe(holder);
  await nextTick();
  // The closing of the menu must not move the focus once more.
  expect(document.activeElement?.tagName).toBe(holder);
});

it('is opened by Down, stands on its first entry then, and is left by Tab', async () => {
  const props = { text: '新建', icon: 'add', modelValue: false };
  const slots = { default: '<button class="zv-menu-item">新建文件夹</button>' };
  const page = mount(ZvDropButton, { props, slots, attachTo: document.body, global });
  // Somewhere for the focus to go: a made-up Tab event doesn't move it, so the test does that
  // itself.
  const next = document.body.appendChild(document.createElement('button'));
  page.get('button').element.focus();
  await page.get('button').trigger('keydown', { key: 'ArrowDown' });
  // The component only asks to be opened. Its owner holds the state, a part that `setProps` plays
  // here.
  expect(page.emitted('update:modelValue')).toEqual([[true]]);
  await page.setProps({ modelValue: true });
  const entry = page.get('.zv-menu-item');
  expect(document.activeElement).toBe(entry.element);
  await entry.trigger('keydown', { key: 'Tab' });
  next.focus();
  // Polled, because the request to close may come a little after the focus has left.
  await expect.poll(() => page.emitted('update:modelValue')).toEqual([[true], [false]]);
});

it('closes by Escape also after a press on what is no entry, but first gives up a name in it', async () => {
  const props = { text: '新建', icon: 'add', modelValue: false };
  const slots = { default: '<input><button class="zv-menu-item">新建文件夹</button>' };
  const page = mount(ZvDropButton, { props, slots, attachTo: document.body, global });
  await page.setProps({ modelValue: true });
  // Counts the presses that get as far as the body, which are those the menu has not kept to
  // itself.
  const hear = vi.fn();
  document.body.addEventListener('keydown', hear);
  // Escape in the input belongs to the name being typed: the menu stays open and the event goes on
  // to the body.
  await page.get('input').trigger('keydown', { key: 'Escape' });
  expect([page.emitted('update:modelValue'), hear.mock.calls.length]).toEqual([undefined, 1]);
  // The first press closes the menu and is kept from the body; the second finds it closed and
  // passes. With the one from the input that makes two heard, and one request to close.
  for (const key of ['Escape', 'Escape']) {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    await page.setProps({ modelValue: false });
  }
  expect([page.emitted('update:modelValue'), hear.mock.calls.length]).toEqual([[[false]], 2]);
});

// In the second row the alias is the one already set, so only `isShown` can close the menu.
it.each([
  ['another view comes up', 'doc', true],
  ['its button is hidden', 'disk', false],
] as const)('closes when %s', async (_case, alias, isShown) => {
  const props = { text: '新建', icon: 'add', modelValue: true };
  // Set before mounting, since the alias may be left over from another test.
  store.commit('nav/setCurModAlias', 'disk');
  const page = mount(ZvDropButton, { props, global });
  store.commit('nav/setCurModAlias', alias);
  await page.setProps({ isShown });
  expect(page.emitted('update:modelValue')).toEqual([[false]]);
});

it('leaves no menu behind the notice that refuses its entry', async () => {
  // No request is ever answered, so the refusal has to rest on the status that is already in the
  // store.
  startTestWindow({ 'relq.invoke': () => new Promise(() => {}) });
  store.commit('nav/setCurModAlias', 'disk');
  store.state.userInfo.space_clean_info = { user_status: AccountStatus.cleanup };
  const page = mount(ZvCreateBtn, { props: { isShown: true }, global });
  await page.get('button').trigger('click');
  await page.findAll('[role=menuitem]')[1]!.trigger('click');
  // The entry is refused, but the menu must close just as it does for one that acts.
  expect(page.find('[role=menu]').exists()).toBe(false);
});
