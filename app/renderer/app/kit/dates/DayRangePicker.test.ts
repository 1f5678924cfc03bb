// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { topLayer } from '@shared/ui';
import DayRangePicker from './DayRangePicker.vue';

it('covers nothing: who clicks beside the open calendar has not left when it closes', async () => {
  const picker = mount(DayRangePicker, { attachTo: document.body });
  onTestFinished(() => picker.unmount());
  await picker.get('input').trigger('click');
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).not.toBeNull());
  expect(topLayer()).toBeUndefined();
});
