// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createApp, defineComponent, h, inject, nextTick } from 'vue';
import { setGate } from '../../base/gate';
import { dialogsPlugin } from './mountAtPageEnd';
import { openDialog } from './openDialog';

/**
 * Gets its text through `inject`, which finds something only if the dialog has the app context
 * that `dialogsPlugin` keeps.
 */
const Question = defineComponent({
  emits: ['choose'],
  setup(_props, { emit }) {
    const text = inject<string>('text');
    return () => h('button', { onClick: () => emit('choose') }, text);
  },
});

it('shares what the window provides and its error handler, and answers once it is gone', async () => {
  const app = createApp({}).provide('text', 'of the window').use(dialogsPlugin);
  app.config.errorHandler = vi.fn();
  // No click or key is being handled here, so this dialog takes the way through `comeByItself`.
  const { answer } = openDialog(Question, (finish: (choice?: string) => void) => ({
    onChoose: vi
      .fn(() => finish('yes'))
      .mockImplementationOnce(() => {
        // Thrown on the first click alone: `finish` isn't reached, so the dialog stays and the
        // second click can still answer it.
        throw new Error('broken');
      }),
  }));
  const button = document.querySelector('button')!;
  expect(button.textContent).toBe('of the window');
  button.click();
  expect(app.config.errorHandler).toHaveBeenCalledOnce();
  button.click();
  expect(await answer).toBe('yes');
  // `finish` removes the dialog before it settles the answer, so whoever awaits that finds the
  // button gone.
  expect(button.isConnected).toBe(false);
});

it('waits until the user is in, unless it belongs to the sign-in', async () => {
  createApp({}).provide('text', '').use(dialogsPlugin);
  const ask = (precedence = {}) =>
    openDialog(
      Question,
      (finish: (choice?: string) => void) => ({ onChoose: () => finish('yes') }),
      precedence,
    );
  const shown = () => [...document.querySelectorAll('button')];
  setGate(false);
  const [withdrawn, waiting] = [ask(), ask()];
  // `beforeSignIn` makes it due at once, even with the gate closed, so it is the one button
  // counted below.
  const signIn = ask({ beforeSignIn: true });
  withdrawn.close();
  expect([await withdrawn.answer, shown().length]).toEqual([undefined, 1]);
  signIn.close();
  setGate(true);
  await nextTick();
  expect(shown()).toHaveLength(1);
  shown()[0]!.click();
  // The array is filled in order: `shown()` runs once the answer is there.
  expect([await waiting.answer, shown()]).toEqual(['yes', []]);
});
