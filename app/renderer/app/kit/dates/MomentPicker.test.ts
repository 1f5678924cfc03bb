// @vitest-environment happy-dom
import { DOMWrapper, mount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import { zvToast } from '@shared/ui';
import MomentPicker from './MomentPicker.vue';

function openPicker(modelValue: Date | null, take = () => {}) {
  const dialog = document.body.appendChild(document.createElement('div'));
  dialog.className = 'zv-dialog-layer';
  const picker = mount(MomentPicker, {
    attachTo: dialog,
    props: { label: '截止时间', modelValue, 'onUpdate:modelValue': take },
  });
  onTestFinished(() => {
    picker.unmount();
    dialog.remove();
  });
  return { dialog, picker };
}

it.each([
  ['2101/03/04 10:00', new Date(2101, 2, 4, 10)],
  ['2101年3月4日', new Date(2101, 2, 4, 23, 59)],
  ['2001-03-04 10:00', expect.stringContaining('最早可以选择')],
  ['2101-02-30 10:00', expect.stringContaining('请输入日期和时间')],
  ['tomorrow', expect.stringContaining('请输入日期和时间')],
])('takes "%s", or says what is wrong with it, at Enter and when left', async (text, outcome) => {
  const hear = vi.fn();
  vi.spyOn(zvToast, 'error').mockImplementation(hear);
  const { picker } = openPicker(null, hear);
  const input = picker.get('input');
  await input.setValue(text);
  expect(hear).not.toHaveBeenCalled();
  await input.trigger('keydown', { key: 'Enter' });
  expect(hear.mock.calls).toEqual([[outcome]]);
  input.element.focus();
  await input.setValue(text);
  input.element.blur();
  expect(hear.mock.calls).toEqual([[outcome], [outcome]]);
});

it('takes what its calendar shows as chosen also when something else is pressed', async () => {
  const take = vi.fn();
  const { picker } = openPicker(null, take);
  await picker.get('input').trigger('click');
  const last = () => [...document.querySelectorAll<HTMLElement>('.dp--cell-inner')].at(-1);
  await vi.waitFor(() => expect(last()).toBeDefined());
  last()!.click();
  await vi.waitFor(() => expect(last()!.className).toContain('dp--active'));
  expect(take).not.toHaveBeenCalled();
  document.body.click();
  await vi.waitFor(() => expect(take).toHaveBeenCalledWith(expect.any(Date)));
});

it('takes the keyboard from the dialog only while the calendar is open', async () => {
  const { dialog, picker } = openPicker(new Date());
  const closeDialog = vi.fn();
  dialog.addEventListener('keydown', closeDialog);
  const calendar = () => document.querySelector('[role=dialog]');
  const input = picker.get('input');
  await input.trigger('click');
  await vi.waitFor(() => expect(calendar()).not.toBeNull());
  await input.trigger('keydown', { key: 'Escape' });
  await vi.waitFor(() => expect(calendar()).toBeNull());
  expect(closeDialog).not.toHaveBeenCalled();
  await input.trigger('keydown', { key: 'Escape' });
  expect(closeDialog).toHaveBeenCalledOnce();

  await input.trigger('click');
  await vi.waitFor(() => expect(calendar()).not.toBeNull());
  const buttons = [...calendar()!.querySelectorAll<HTMLElement>('button')];
  const choose = buttons.find((button) => button.textContent.trim() === '确定')!;
  choose.focus();
  choose.click();
  await vi.waitFor(() => expect(calendar()).toBeNull());
  expect(document.activeElement).toBe(input.element);

  await input.trigger('keydown', { key: 'ArrowDown' });
  await vi.waitFor(() => expect(calendar()?.contains(document.activeElement)).toBe(true));
  await new DOMWrapper(document.activeElement!).trigger('keydown', { key: 'Escape' });
  await vi.waitFor(() => expect(calendar()).toBeNull());
  const arrow = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true, cancelable: true });
  expect(document.body.dispatchEvent(arrow)).toBe(true);
});
