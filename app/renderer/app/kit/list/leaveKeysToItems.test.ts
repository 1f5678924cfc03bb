// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { leaveKeysToItems } from './leaveKeysToItems';

// On the second click the button's own listener runs first and focuses the one outside `main`.
// When the event then bubbles to `main`, `leaveKeysToItems` finds the focus on a button that
// `main` doesn't contain and leaves it.
it('takes the keyboard from the pressed button, but not from a dialog that it opened', () => {
  document.body.innerHTML = '<main><button>删除</button></main><button>确定</button>';
  const [pressed, answer] = document.querySelectorAll('button');
  document.querySelector('main')!.addEventListener('click', leaveKeysToItems);
  const click = () => pressed!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  pressed!.focus();
  click();
  expect(document.activeElement).toBe(document.body);
  pressed!.addEventListener('click', () => answer!.focus());
  click();
  expect(document.activeElement).toBe(answer);
});
