// @vitest-environment happy-dom
import { DOMWrapper, mount } from '@vue/test-utils';
import { expect, it, onTestFinished, vi } from 'vitest';
import MomentPicker from './MomentPicker.vue';

it('takes the keyboard from the dialog only while the calendar is open', async () => {
  const dialog = document.body.appendChild(document.createElement('div'));
  dialog.className = 'zv-dialog-layer';
  const closeDialog = vi.fn();
  dialog.addEventListener('keydown', closeDialog);
  const picker = mount(MomentPicker, {
    attachTo: dialog,
    props: { label: '截止时间', modelValue: new Date() },
  });
  onTestFinished(() => {
    picker.unmount();
    dialog.remove();
  });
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
