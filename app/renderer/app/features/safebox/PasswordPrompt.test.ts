// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { store } from '@core/store';
import PasswordPrompt from './PasswordPrompt.vue';

it('takes the keyboard, but not from a dialog that is open over it', () => {
  const open = () =>
    mount(PasswordPrompt, {
      props: { desc: '' },
      global: { plugins: [store] },
      attachTo: document.body,
    });
  // Mounted into the document, since a detached input can't take the focus.
  const prompt = open();
  expect(document.activeElement).toBe(prompt.get('input').element);

  // An element with `aria-modal` is enough to play the open dialog. Its button holds the focus
  // when the second prompt mounts.
  document.body.insertAdjacentHTML('beforeend', '<div aria-modal="true"><button></button></div>');
  const button = document.querySelector<HTMLElement>('[aria-modal] button')!;
  button.focus();
  open();
  expect(document.activeElement).toBe(button);
});
