// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { vFocus } from './focus';

it('takes the keyboard from nobody who presses a key elsewhere at that very moment', () => {
  // Attached to the body, because an element outside the document can't take focus and the last
  // expectation could not hold.
  const open = () =>
    mount(
      { directives: { focus: vFocus }, template: '<input v-focus />' },
      { attachTo: document.body },
    );
  const search = document.body.appendChild(document.createElement('input'));
  const press = (event: Event) => search.dispatchEvent(event);
  press(new MouseEvent('pointerdown', { bubbles: true }));
  // A synthetic pointerdown moves no focus by itself, so the field is focused by hand before the
  // key comes from it.
  search.focus();
  press(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  open();
  expect(document.activeElement).toBe(search);
  // A click asks for it.
  press(new MouseEvent('click', { bubbles: true }));
  const { element } = open();
  expect(document.activeElement).toBe(element);
});
