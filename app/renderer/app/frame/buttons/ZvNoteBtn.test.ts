// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import ZvNoteBtn from './ZvNoteBtn.vue';

it('leaves no menu open behind it when another view comes by itself', async () => {
  startTestWindow();
  const page = mount(ZvNoteBtn, { props: { isShown: true }, global: { plugins: [store] } });
  const types = page.get('[aria-haspopup=menu]');
  await types.trigger('click');
  expect(types.attributes('aria-expanded')).toBe('true');
  await page.setProps({ isShown: false });
  expect(types.attributes('aria-expanded')).toBe('false');
});
